// A program for the page to talk to: two saved competitions and the answers that a test gives.

import type { Answer, Arguments, CommandName } from '../../src/client/invoke';
import type {
    DrawLanConfirmed,
    DrawLanFailoverState,
    DrawList,
    DrawProposal,
    ErrorCode,
    ProgramDraw,
    Roster,
    RosterEntry,
    RosterProgram,
    ScoreLanStatus,
    WebExchangeStatus,
    WorkspaceSlotSummary,
    WorkspaceSummary,
} from '../../src/client/records';

type Program = {
    [Name in CommandName]: (
        args: Arguments<Name>,
        headers: Record<string, string>,
    ) => Answer<Name> | Promise<Answer<Name>>;
};

interface Call<Name extends CommandName> {
    name: Name;
    args: Arguments<Name>;
    headers: Record<string, string>;
}

export const transferCode = 'A'.repeat(42) + '1';

export const roster: Roster = {
    exportId: 'export',
    exportedAt: '2026-05-20T09:00:00Z',
    abiVersion: '1',
    coreVersion: '1',
    competition: {
        id: 'competition',
        name: 'Кубок Заречья по выездке и конкуру',
        timezone: 'Europe/Moscow',
        startsOn: '2026-05-30',
        endsOn: '2026-05-31',
        rosterVersion: '1',
    },
    programs: [
        makeProgram('jumping', 'Маршрут 110 см', 'show_jumping', { day: '2026-05-31', arena: 'Конкурное поле' }),
        makeProgram('dressage', 'Средний приз', 'dressage', {
            startsAt: '2026-05-30T06:30:00Z',
            draw: {
                id: 'imported',
                revision: 1,
                sourceVersion: '1',
                items: [
                    { performanceId: 'p2', position: 1, startNumber: '14', startsAt: '2026-05-30T06:30:00Z' },
                    { performanceId: 'p1', position: 2, startNumber: null, startsAt: null },
                ],
            },
        }),
        makeProgram('eventing', 'Троеборье, манежная езда', 'eventing'),
        makeProgram('empty', 'Предварительный приз', 'dressage'),
    ],
    entries: [
        makeEntry('dressage', 'p1', 'Семёнова Анна', 'Алмаз'),
        makeEntry('dressage', 'p2', 'Орлов Пётр', 'Буран', 'Заречье'),
        makeEntry('jumping', 'p3', 'Лебедева Ольга', 'Вихрь'),
        makeEntry('eventing', 'p4', 'Громов Илья', 'Гранит'),
    ],
};

function makeProgram(
    id: string,
    name: string,
    discipline: RosterProgram['discipline'],
    more: Partial<RosterProgram> = {},
): RosterProgram {
    const classes = [{ id: 'open', name: 'Общий зачёт', isTeam: false }];
    return {
        id,
        testId: id,
        name,
        discipline,
        day: '2026-05-30',
        arena: null,
        startsAt: null,
        orderInDay: null,
        regulationRevisionId: null,
        classes,
        profile: null,
        judging: null,
        draw: null,
        ...more,
    };
}

function makeEntry(
    programId: string,
    performanceId: string,
    athleteName: string,
    horseName: string,
    teamName: string | null = null,
): RosterEntry {
    return {
        id: performanceId,
        programId,
        classId: 'open',
        performanceId,
        athleteId: athleteName,
        athleteName,
        horseId: horseName,
        horseName,
        teamName,
    };
}

const status: WorkspaceSummary = { schemaVersion: 12, workspace: null, operationCount: 1, rosterImported: true };

export const stoppedLan: ScoreLanStatus = {
    mode: null,
    address: null,
    state: 'stopped',
    received: 0,
    revision: 0,
    lastSuccessfulAt: null,
    message: null,
};

export const noReserve: DrawLanFailoverState = {
    protectedPrimary: false,
    reserve: 'none',
    awaitingReturn: false,
    retired: false,
    returned: false,
    rearming: false,
};

export const stoppedWeb: WebExchangeStatus = {
    state: 'stopped',
    received: 0,
    revision: 0,
    lastSuccessfulAt: null,
    message: null,
};

export const emptyList: DrawList = {
    source: 'manual',
    items: [],
    importedRevision: null,
    seed: null,
    uniform: null,
    finishesAt: null,
    coreVersion: null,
};

export const firstDraw: DrawProposal = {
    expectedRevision: 0,
    minRiderGap: 0,
    minHorseGap: 0,
    schedule: null,
    order: null,
    seed: null,
};

export function startProgram(answers: Partial<Program> = {}) {
    const slots: WorkspaceSlotSummary[] = [
        { id: 'legacy', rosterImported: true },
        { id: '0c4f7a1e-2b3d-4c5e-8f90-a1b2c3d4e5f6', rosterImported: true },
    ];
    const calls: Call<CommandName>[] = [];
    let openings = 0;
    const opened = (slotId: string) => ({ slotId, epoch: `epoch ${++openings}`, status, roster });
    const draws = new Map<string, ProgramDraw>();
    const confirmed = new Map<string, DrawLanConfirmed>(); // by the coordinator, as the program has heard last
    const drawOf = (programId: string): ProgramDraw => {
        const own = roster.entries.filter((entry) => entry.programId === programId);
        const rows = own.map(({ id }) => ({ performanceId: id, entryIds: [id], startNumber: null }));
        const draw = draws.get(programId) ?? { revision: 0, rows, current: null, settings: null };
        const inForce = confirmed.get(programId);
        const overrulesSaved =
            draw.current !== null && JSON.stringify(draw.current.items) !== JSON.stringify(inForce?.list.items);
        return { ...draw, ...(inForce && { office: { inForce, overrulesSaved, hasCoordinated: false } }) };
    };
    // "Draws" the starts in the order of the roster, without times.
    const previewDraw = (programId: string, proposal: DrawProposal) => {
        const order = proposal.order ?? drawOf(programId).rows.map((row) => row.performanceId);
        const list = {
            source: proposal.order ? 'manual' : 'generated',
            items: order.map((performanceId, i) => ({
                performanceId,
                position: i + 1,
                startNumber: null,
                startsAt: null,
            })),
            importedRevision: null,
            seed: null,
            uniform: null,
            finishesAt: null,
            coreVersion: null,
        } as const;
        return { proposal, list, token: JSON.stringify(proposal) };
    };
    const saveDraw = (programId: string, changes: Partial<DrawProposal> = {}) => {
        const proposal = { ...firstDraw, ...changes };
        const draw = drawOf(programId);
        if (proposal.expectedRevision !== draw.revision) refuse('draw_stale', 'Предпросмотр устарел.');
        const current = { ...previewDraw(programId, proposal).list };
        const saved = { ...draw, revision: draw.revision + 1, current, settings: proposal };
        draws.set(programId, saved);
        return drawOf(programId);
    };
    const commands: Partial<Program> = {
        get_desktop_draw: ({ programId }) => drawOf(programId),
        preview_desktop_draw: ({ programId, proposal }) => previewDraw(programId, proposal),
        save_desktop_draw: ({ programId, proposal }) => saveDraw(programId, proposal),
        list_workspace_slots: () => slots,
        list_managed_workspaces: () => [],
        list_copy_dates: () => [],
        get_desktop_account: () => ({ kind: 'signedOut', logoutConfirmed: null }),
        find_workspace_slots_by_code: () =>
            slots.map(({ id }) => ({
                id,
                name: roster.competition.name,
                startsOn: '2026-05-30',
                endsOn: '2026-05-31',
            })),
        open_workspace_slot: ({ slotId }) => opened(slotId),
        import_workspace_slot: () => opened('f0000000-0000-4000-8000-000000000000'),
        restore_workspace_slot: () => opened('restored'),
        lock_desktop_roster: () => null,
        get_desktop_score_lan: () => stoppedLan,
        get_desktop_jumping_lan: () => stoppedLan,
        get_desktop_draw_lan_status: () => null,
        get_desktop_draw_lan_failover_state: () => noReserve,
        list_desktop_draw_lan_confirmed: () => [...confirmed.values()],
        get_desktop_draw_lan_coordinator: () => null,
        keep_desktop_draw_lan_coordinator: () => null,
        get_desktop_score_cloud: () => stoppedWeb,
        get_desktop_jumping_cloud: () => stoppedWeb,
        get_last_entry: () => null,
        get_desktop_readiness: () => ({
            appVersion: '0.1.0',
            schemaVersion: 12,
            programs: roster.programs.map(({ id, name, discipline }, i) => ({
                programId: id,
                name,
                admittedCount: roster.entries.filter((entry) => entry.programId === id).length,
                hasStartList: id === 'dressage',
                judgingReady: i % 2 === 1,
                timingReady: discipline === 'eventing' ? null : id === 'dressage',
                savedResultCount: i,
            })),
        }),
        ...answers,
    };
    async function answer<Name extends CommandName>({ name, args, headers }: Call<Name>) {
        const command = commands[name];
        if (!command) throw new Error(`no such command: ${name}`);
        const answer = await command(args, headers);
        if (name === 'list_desktop_draw_lan_confirmed') {
            confirmed.clear();
            for (const order of answer as DrawLanConfirmed[]) confirmed.set(order.programId, order);
        }
        if (name === 'poll_desktop_draw_lan_confirmed') {
            const { programId } = args as { programId: string };
            confirmed.delete(programId);
            if (answer) confirmed.set(programId, answer as DrawLanConfirmed);
        }
        return answer;
    }
    window.trevalon = {
        invoke(name, args, options) {
            const call = { name, args, headers: options?.headers ?? {} } as Call<CommandName>;
            calls.push(call);
            return answer(call);
        },
        readTimeZone: async () => [],
        setClosingQuestion: async () => {},
    };
    const named = <Name extends CommandName>(name: Name) =>
        calls.filter((call): call is Call<Name> => call.name === name);
    return { calls, commands, named, saveDraw };
}

export function refuse(code: ErrorCode, message = ''): never {
    throw { code, message };
}
