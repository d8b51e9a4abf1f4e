// What the start orders of an office mean for the people at this computer: what is said of them, how urgent that is, and which
// button stands with it. Every page that speaks of it asks here.

import type { DrawLanEndpoint, ProgramDraw, RosterProgram } from '../client/records';
import type { Office, Roles } from './Office';

export const steps = {
    send: 'Отправить остальным',
    propose: 'Предложить координатору',
    connect: 'Подключиться к координатору',
    checkConnection: 'Проверить подключение',
    checkReserve: 'Проверить резерв',
    coordinate: 'Перейти к запуску координатора',
};

export type Step = keyof typeof steps;

export interface Saying {
    text?: string; // else there is only the button
    isUrgent?: boolean;
    mayBeOld?: boolean; // since another computer may coordinate: whoever prints by the order has to know as well
    step?: Step;
}

export interface OrderState {
    situation: Situation;
    inForce?: Saying; // of the order that holds
    saved?: Saying; // of the one that is saved here
}

type Standing = Pick<
    Office,
    'role' | 'roles' | 'failed' | 'own' | 'stopped' | 'connection' | 'link' | 'reason' | 'replaceOrders'
>;

// `known` is what the program says of the order; `hasSaved`: one is saved here that could go to the others.
export function describeOrder(known: ProgramDraw['office'], hasSaved: boolean, standing: Standing): OrderState {
    const revision = known?.inForce?.revision;
    const hasAnother = hasSaved && (known?.overrulesSaved ?? false);
    const situation = findSituation(known, standing);
    return { situation, ...sayings[situation]({ ...standing, revision, hasSaved, hasAnother }) };
}

type Situation =
    'alone' | 'rests' | 'isRestored' | 'coordinates' | 'lacksReserve' | 'reserves' | 'follows' | 'isCutOff';

function findSituation(known: ProgramDraw['office'], standing: Standing): Situation {
    const { role, roles, failed, own, stopped, connection, link } = standing;
    if (!role) return 'alone'; // the competition may only be looked at
    const isBroken = link !== 'off' && link !== 'connecting' && link !== 'online';
    if (own) return own.mode === 'protected' && isBroken ? 'lacksReserve' : 'coordinates';
    if (isBroken) return 'isCutOff';
    if (connection) return 'follows';
    if (role.mayCoordinate && !roles && !failed) return 'alone'; // until it is known
    if (stopped || known?.inForce) return 'isCutOff';
    if (roles?.coordinator) return 'reserves';
    if (known?.isRestored) return 'isRestored';
    return known?.hasCoordinated ? 'rests' : 'alone';
}

interface Facts extends Standing {
    revision?: number; // of the confirmed order that holds, if there is one
    hasSaved: boolean;
    hasAnother: boolean; // saved here than the confirmed one
}

const mayHaveChanged = 'Возможно, уже действует другой порядок.';
const isOnlyHere = 'Порядок ниже сохранён только на этом компьютере.';
// A copy on loan, whose permit ends with each renewal of its right.
const renewal = 'Обновите допуск этого компьютера к локальному обмену: раздел «Обмен».';
const mayTakePart = (role: Office['role']) => role?.mayFollow || role?.mayCoordinate;
const followAnother = 'Если старты координирует другой компьютер, подключитесь к нему.';

const sayings: Record<Situation, (facts: Facts) => Omit<OrderState, 'situation'>> = {
    // It has neither received an order nor coordinates.
    alone: () => ({}),

    // It has coordinated without the help of others, and doesn't now.
    rests: ({ role }) => {
        if (!mayTakePart(role)) return { inForce: { text: renewal } };
        if (!role?.mayCoordinate) return {};
        const text = 'Другие компьютеры получают порядок отсюда, только пока здесь запущен координатор.';
        if (!role.mayFollow) return { inForce: { text, step: 'coordinate' } };
        return { inForce: { text: `${text} ${followAnother}`, mayBeOld: true, step: 'coordinate' } };
    },

    // Its backup comes from a computer that may still coordinate.
    isRestored: ({ role }) => {
        const text = `Соревнование восстановлено из резервной копии. ${followAnother}`;
        return role?.mayFollow ? { inForce: { text, mayBeOld: true, step: 'connect' } } : {};
    },

    coordinates: ({ own, revision, hasSaved, hasAnother }) => {
        if (revision === undefined) {
            const text = 'Остальные компьютеры этот порядок ещё не получили.';
            return hasSaved ? { saved: { text, isUrgent: true, step: 'send' } } : {};
        }
        // Without a reserve, a confirmed order becomes the next revision here, and is shown once. With one, the two are counted apart,
        // and the saved order may be an old one.
        const isCountedAsSaved = own?.mode === 'normal';
        const silence = own?.isUnused ? describeSilence(own) : undefined;
        if (isCountedAsSaved && !hasAnother)
            return { saved: { text: silence ?? 'Этот порядок получают подключённые компьютеры.' } };
        const inForce = { text: silence ?? 'Порядок ниже получают подключённые компьютеры.' };
        if (!hasAnother) return { inForce };
        if (!isCountedAsSaved)
            return { inForce, saved: { text: `${isOnlyHere} Действует подтверждённый.`, step: 'propose' } };
        const text = `Остальные компьютеры этот порядок ещё не получили. Подтверждён прежний, редакция ${revision}.`;
        return { inForce, saved: { text, isUrgent: true, step: 'send' } };
    },

    // It coordinates with a reserve that doesn't answer.
    lacksReserve: ({ reason, hasAnother }) => ({
        inForce: {
            text: `${mayHaveChanged} ${reason ?? 'Резервный компьютер не отвечает.'}`,
            isUrgent: true,
            step: 'checkReserve',
        },
        saved: hasAnother ? { text: isOnlyHere } : undefined,
    }),

    // It waits as the reserve, and isn't connected to the coordinator as the others are.
    reserves: () => ({
        inForce: {
            text: 'Чтобы видеть подтверждённые старты и предлагать свои, подключите этот компьютер к координатору.',
            step: 'connect',
        },
    }),

    follows: ({ link, revision, hasSaved, hasAnother }) => {
        if (revision !== undefined) {
            const text =
                link === 'online'
                    ? 'Порядок ниже подтверждён координатором и обновляется сам.'
                    : 'Порядок ниже подтверждён координатором.';
            return {
                inForce: { text },
                saved: hasAnother ? { text: `${isOnlyHere} Действует подтверждённый.`, step: 'propose' } : undefined,
            };
        }
        if (link !== 'online') return {};
        const text = 'Координатор ещё не подтвердил порядок этой программы.';
        return hasSaved
            ? { saved: { text: `${text} Порядок ниже — пока предложение.`, step: 'propose' } }
            : { inForce: { text: `${text} Он появится здесь сам.` } };
    },

    // It has received orders, and hears nothing more.
    isCutOff: (facts) => {
        const { role, stopped, connection, replaceOrders, revision, hasAnother } = facts;
        const step = stopped ? 'coordinate' : connection ? 'checkConnection' : 'connect';
        return {
            inForce: {
                text:
                    revision === undefined || replaceOrders
                        ? describeBreak(facts)
                        : `${mayHaveChanged} ${describeBreak(facts)}`,
                isUrgent: true,
                step: mayTakePart(role) ? step : undefined,
            },
            saved: hasAnother ? { text: isOnlyHere } : undefined,
        };
    },
};

// After a break in the network, the others may have another coordinator. The reserve must not be taken for that: it has to go on.
function describeSilence({ mode }: DrawLanEndpoint): string {
    const partners =
        mode === 'protected'
            ? 'К этому координатору подключён только резерв.'
            : 'К этому координатору никто не подключён.';
    return `${partners} Если запущен и другой, оставьте только один и подключите к нему остальные компьютеры.`;
}

// Why nothing is heard any more.
function describeBreak({ role, stopped, connection, link, reason, replaceOrders }: Facts): string {
    if (!mayTakePart(role)) return renewal;
    if (stopped === 'main')
        return 'Этот компьютер координировал старты вместе с резервом. Сейчас координатор на нём не запущен. Если роль принял резерв, подключитесь к нему или верните роль.';
    if (stopped) {
        const part =
            stopped === 'reserve'
                ? 'Этот компьютер назначен резервным координатором.'
                : 'Этот компьютер назначен основным координатором.';
        return `${part} Сейчас координатор на нём не запущен. ${followAnother}`;
    }
    if (link === 'denied') return 'Нет доступа к координатору.';
    if (!connection) return 'Этот компьютер не подключён к координатору.';
    if (replaceOrders) return `На этом компьютере порядки прежнего координатора, а не ${connection.address}.`;
    return reason ?? `Нет связи с координатором ${connection.address}.`;
}

// Whether this main computer can go on with a copy of its lost reserve's journal. One that waits for its role, or has armed another
// reserve, takes none: then another computer has to.
export const takesJournal = ({ failover: { awaitingReturn, rearming } }: Roles) => !awaitingReturn && !rearming;

// Who can take the place of a coordinator that is broken, for whoever has followed it. Nothing until the roles are known.
export function describeSuccession(roles: Office['roles']): string | undefined {
    if (!roles) return;
    const { protectedPrimary, reserve, retired, ordersAtStake } = roles.failover;
    // Its own role would cost the orders of the coordinator that it has followed.
    if (!ordersAtStake) {
        if (protectedPrimary && reserve === 'promoted') return; // it has the role itself
        if (!retired && (reserve === 'paired' || reserve === 'promoted'))
            return 'Если основной компьютер сломан, примите его роль: «Старты», раздел «Резервный компьютер».';
        if (protectedPrimary) {
            const restoring = takesJournal(roles)
                ? 'Если сломан резерв, принявший роль, восстановите копию его журнала.'
                : 'Если сломан резерв, принявший роль, восстановите копию его журнала на другом компьютере.';
            return `${restoring} Если её нет, сделайте координатором компьютер, который получал старты.`;
        }
        if (reserve === 'none')
            return 'Если компьютер координатора сломан, его заменит резервный. Если резерва нет — любой, который получал старты: подтверждённые порядки сохранятся.';
    }
    const another = 'Если компьютер координатора сломан, его заменит любой другой, который получал старты.';
    if (protectedPrimary) return another;
    return `${another} Этот сможет только в новой копии: создайте резервную копию, восстановите её и запустите координатор там.`;
}

export const namePrograms = (programs: RosterProgram[], isNamed: (id: string) => boolean) =>
    programs
        .filter(({ id }) => isNamed(id))
        .map(({ name }) => `«${name}»`)
        .join(', ');

// What the steps of this computer's role may cost. Nothing where they cost no order.
export function describeStakes({ failover }: Roles, programs: RosterProgram[]): string | undefined {
    const { protectedPrimary, ordersAtStake } = failover;
    if (!ordersAtStake) return;
    const names = namePrograms(programs, (id) => ordersAtStake.includes(id));
    const wayOut = protectedPrimary
        ? 'Чтобы они остались, пусть координатором будет другой компьютер, у которого они есть. Если такого нет, сначала выгрузите листы здесь.'
        : 'Чтобы они остались, пусть координатором будет другой компьютер, у которого они есть, или этот в новой копии: создайте резервную копию, восстановите её и запустите координатор там.';
    return `Здесь действуют порядки другого координатора. Шаги ниже могут их сменить: ${names}. ${wayOut}`;
}

// What the user reads before the orders of one coordinator give way to those of another. Of the changed programs, `vanishing` have none
// then.
export function describeChanges(programs: RosterProgram[], changed: string[], vanishing: string[] = []) {
    const replaced = namePrograms(programs, (id) => changed.includes(id) && !vanishing.includes(id));
    const gone = namePrograms(programs, (id) => vanishing.includes(id));
    const changes = [replaced && `Сменится порядок: ${replaced}.`, gone && `Исчезнет порядок: ${gone}.`];
    return changes.filter(Boolean).join(' ') || 'На этом компьютере порядок стартов не изменится.';
}
