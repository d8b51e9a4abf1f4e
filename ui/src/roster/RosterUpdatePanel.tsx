import { useState, type ReactNode } from 'react';
import { isOperatorCode, isTransferCode, normalizeOperatorCode } from '../base/codes';
import { leadTo } from '../base/focus';
import { useBusy } from '../client/busy';
import { readErrorCode, readErrorMessage } from '../client/errors';
import type { RosterUpdateBlocker, RosterUpdatePreview, SavedFileLocation } from '../client/records';
import { ActionProblem, type Action } from '../client/useAction';
import { useWorkspaceAction, useWorkspaceInvoker } from '../client/workspace';
import type { PageProps } from '../competition/pages';
import { programsWithStarts } from '../competition/programs';
import { CodeInput } from '../controls/CodeInput';
import { useOffice } from '../coordination/Office';
import { BeforeTheCopy, OfficeAdvice, WhoStaysBehind } from './OfficeAdvice';
import { hasChanges, RosterComparisonCard } from './RosterComparisonCard';
import { RosterForm } from './RosterForm';
import './roster.css';

const blockerTexts: Record<RosterUpdateBlocker['kind'], string> = {
    competition: 'Изменились реквизиты или параметры соревнования.',
    older_export: 'Для применения нужна более свежая выгрузка.',
    core_version: 'У выгрузки другая версия расчётного ядра.',
    programs: 'Изменился состав программ.',
    program: 'Изменились параметры программы.',
    judging: 'Изменилась редакция судейства.',
    classes: 'Изменились существующие зачёты.',
    entry: 'Есть снятые или изменённые заявки.',
    existing_performance: 'Изменились связи уже подготовленных выступлений.',
    incoming_start: 'В новой выгрузке изменены старты.',
    imported_starts: 'Сначала сохраните стартовый список программы локально или согласуйте обновление стартов.',
    pending_scores: 'Сначала завершите сверку полученных оценок выездки.',
    pending_jumping: 'Сначала завершите сверку полученных протоколов конкура.',
    lan_draw: 'В рабочем составе сохранено состояние LAN-координатора.',
    no_additions: 'В выгрузке нет новых заявок или зачётов для переноса.',
};

// The office can do away with these.
const passing = new Set<RosterUpdateBlocker['kind']>([
    'imported_starts',
    'pending_scores',
    'pending_jumping',
    'lan_draw',
]);
// The export has nothing that the office needs.
const needless = new Set<RosterUpdateBlocker['kind']>(['older_export', 'no_additions']);

interface Props extends Pick<PageProps, 'roster' | 'onClose' | 'onManagedUpdated'> {
    isManaged: boolean; // a copy on loan gets its newer roster from the site; a file is only compared with it
}

interface Compared {
    preview: RosterUpdatePreview;
    packageText?: string; // of the chosen file; none when the export came from the site
    isForOffice?: boolean; // which shares its starts
}

// Compares the open roster with another export and, where the work done so far fits it, saves a copy of the competition
// with that export.
export function RosterUpdatePanel(props: Props) {
    const { roster, isManaged, onClose, onManagedUpdated } = props;
    const { connection, ownAddress } = useOffice();
    const busy = useBusy();
    const invoke = useWorkspaceInvoker();
    const action = useWorkspaceAction();
    const [compared, setCompared] = useState<Compared>();
    const [saved, setSaved] = useState<SavedFileLocation>();
    const [successor, setSuccessor] = useState<string>(); // the copy on loan with the newer roster

    function clear() {
        setCompared(undefined);
        setSaved(undefined);
        action.setProblem(null);
    }

    async function compare(packageText: string, transferCode: string) {
        const preview = await invoke('preview_desktop_roster_update', { packageText, transferCode });
        setCompared({ packageText, preview, isForOffice: await isInOffice() });
    }

    function checkSite() {
        clear();
        const texts = {
            status: 'Проверяем обновление…',
            failure: 'Не удалось получить состав. Проверьте подключение и вход в кабинет.',
        };
        void action.run(texts, async () => {
            const preview = await invoke('prepare_managed_roster_update');
            const permit = await invoke('get_managed_lan_state').catch(() => undefined);
            setCompared({ preview, isForOffice: permit?.ready || permit?.canRefresh });
        });
    }

    // What was compared is out of date once the roster or anything that was entered is another.
    const explain = (failure: string, whenOutdated: string) => (rejection: unknown) => {
        if (readErrorCode(rejection) !== 'roster_conflict') return readErrorMessage(rejection, failure);
        setCompared(undefined);
        return `Состав или результаты изменились. ${whenOutdated}`;
    };

    function apply(token: string, typedCode: string) {
        const operatorCode = normalizeOperatorCode(typedCode);
        if (!isOperatorCode(operatorCode)) {
            const text = 'Вставьте личный код оператора целиком, с дефисами или без них.';
            return action.setProblem({ text, field: 'update-code' });
        }
        const failure = explain('Не удалось сохранить обновлённый состав.', 'Проверьте обновление на сайте ещё раз.');
        void action.run({ status: 'Сохраняем новую копию…', failure }, async () => {
            const { slotId } = await invoke('apply_managed_roster_update', { token, operatorCode });
            onManagedUpdated(slotId);
            setSuccessor(slotId);
        });
    }

    function save(packageText: string, token: string, typedCode: string) {
        const transferCode = typedCode.trim();
        setSaved(undefined);
        if (!isTransferCode(transferCode)) {
            return action.setProblem({ text: 'Укажите полный код свежей выгрузки.', field: 'update-code' });
        }
        const failure = explain(
            'Не удалось сохранить обновление. Сравните выгрузки заново.',
            'Сравните выгрузки заново.',
        );
        void action.run({ failure }, async () =>
            setSaved(await invoke('export_desktop_roster_update', { packageText, transferCode, token })),
        );
    }

    // Whether this computer shares its starts with others, or has done so when the competition was last open.
    async function isInOffice() {
        if (connection || ownAddress !== '') return true;
        const [program] = programsWithStarts(roster);
        const draw = program && (await invoke('get_desktop_draw', { programId: program.id }).catch(() => undefined));
        return draw?.office !== undefined;
    }

    function renderNextStep({ preview, packageText, isForOffice }: Compared) {
        const { addedEntries, addedClasses, token } = preview;
        const blockers = new Set(preview.blockers.map(({ kind }) => kind));
        const lasting = [...blockers].filter((kind) => !passing.has(kind));
        const differs = lasting.some((kind) => !needless.has(kind));
        const isOlder = blockers.has('older_export');
        const added = `Новых заявок — ${addedEntries}, новых зачётов — ${addedClasses}.`;
        if (blockers.size > 0) {
            return (
                <section className="roster-update" aria-label="Проверка обновления">
                    <h3>Обновление недоступно</h3>
                    <ul>
                        {[...blockers].map((kind) => (
                            <li key={kind}>{blockerTexts[kind]}</li>
                        ))}
                    </ul>
                    {blockers.has('lan_draw') && lasting.length === 0 && (
                        <OfficeAdvice programs={roster.programs} isManaged={isManaged} />
                    )}
                    {differs && isOlder && (
                        <p>Выбранная выгрузка не новее исходной. Пока нет более свежей, менять ничего не нужно.</p>
                    )}
                    {differs && !isOlder && (
                        <>
                            <p>Соревнование можно продолжить с прежним составом: всё введённое остаётся на месте.</p>
                            <p>
                                Или начните с новым составом на компьютере, где этого соревнования ещё нет. Там не будет
                                ни стартов, ни результатов, и с прежним составом он ничем не обменивается. Поэтому на
                                новый состав переходят либо все компьютеры, либо ни один.
                            </p>
                        </>
                    )}
                </section>
            );
        }
        if (packageText === undefined && !successor) {
            return (
                <UpdateForm
                    title="Применить обновлённый состав"
                    codeLabel="Личный код оператора"
                    submitLabel={action.status ?? 'Применить обновление'}
                    action={action}
                    onSubmit={(code) => apply(token, code)}
                >
                    <p>
                        {added} Сохранённые старты, оценки, протоколы и их история будут перенесены. Исходная копия
                        сохранится.
                    </p>
                    {isForOffice && <WhoStaysBehind />}
                </UpdateForm>
            );
        }
        if (packageText === undefined || isManaged) {
            return (
                <section className="roster-update" aria-label="Проверка обновления">
                    <h3>Выгрузка совместима</h3>
                    <p>{added} Здесь доступен предпросмотр изменений.</p>
                </section>
            );
        }
        return (
            <UpdateForm
                title="Подготовить обновлённый состав"
                codeLabel="Код свежей выгрузки"
                submitLabel="Сохранить обновлённую копию"
                action={action}
                done={saved !== undefined}
                onSubmit={(code) => save(packageText, token, code)}
            >
                <p>
                    Будет сохранена отдельная зашифрованная копия. В неё войдут новые заявки и зачёты, прежние старты и
                    сохранённые результаты. Восстановите её как новое соревнование с кодом свежей выгрузки.
                </p>
                {isForOffice && (
                    <BeforeTheCopy>
                        <p>
                            Если порядки стартов здесь не последние подтверждённые, сравните выгрузки на компьютере, где
                            последние.
                        </p>
                    </BeforeTheCopy>
                )}
                <p>{added}</p>
            </UpdateForm>
        );
    }

    return (
        <>
            {isManaged && (
                <section className="card" aria-label="Обновление с сайта">
                    <button type="button" disabled={busy || successor !== undefined} onClick={checkSite}>
                        {!compared && action.status ? action.status : 'Проверить обновление на сайте'}
                    </button>
                </section>
            )}
            <RosterForm mode="compare" disabled={successor !== undefined} onCompare={compare} onClear={clear} />
            {compared && (
                <>
                    <p role="status" tabIndex={-1} ref={leadTo}>
                        {hasChanges(compared.preview.comparison) ? 'В выгрузках есть различия.' : 'Состав совпадает.'}
                    </p>
                    <RosterComparisonCard comparison={compared.preview.comparison}>
                        {renderNextStep(compared)}
                        {saved && (
                            <p role="status" tabIndex={-1} ref={leadTo}>
                                Сохранена копия <strong>{saved.filename}</strong> в папке {saved.directory}.
                                {compared.isForOffice &&
                                    ' Восстановите её на всех компьютерах. Затем на одном запустите координатор и подключите к нему остальные.'}
                            </p>
                        )}
                    </RosterComparisonCard>
                </>
            )}
            <ActionProblem action={action} />
            {successor && (
                <section className="card" tabIndex={-1} ref={leadTo}>
                    <p role="status">Обновлённый состав сохранён на этом компьютере.</p>
                    <button type="button" disabled={busy} onClick={() => onClose(successor)}>
                        Закрыть текущий состав и перейти к новой копии
                    </button>
                </section>
            )}
        </>
    );
}

interface UpdateFormProps {
    title: string;
    codeLabel: string;
    submitLabel: string;
    action: Action;
    done?: boolean;
    onSubmit: (code: string) => void;
    children: ReactNode;
}

// The code under which the update is saved, and the word of whoever has looked at the changes. Neither stays in the form.
function UpdateForm(props: UpdateFormProps) {
    const { title, codeLabel, submitLabel, action, done = false, onSubmit, children } = props;
    const busy = useBusy();
    return (
        <form
            className="roster-form roster-update"
            aria-labelledby="update-title"
            onSubmit={(event) => {
                event.preventDefault();
                if (busy) return;
                const code = String(new FormData(event.currentTarget).get('code'));
                event.currentTarget.reset();
                onSubmit(code);
            }}
        >
            <h3 id="update-title">{title}</h3>
            {children}
            <label htmlFor="update-code">{codeLabel}</label>
            <CodeInput {...action.field('update-code')} name="code" disabled={busy} />
            <label className="roster-confirmation">
                <input type="checkbox" required disabled={busy} /> Сверил изменения состава.
            </label>
            <button type="submit" disabled={busy || done}>
                {submitLabel}
            </button>
        </form>
    );
}
