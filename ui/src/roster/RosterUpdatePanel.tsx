import { useState, type FormEvent } from 'react';
import { isTransferCode } from '../base/codes';
import type { RosterUpdateBlocker, RosterUpdatePreview, SavedFileLocation } from '../client/records';
import { ActionProblem, useAction } from '../client/useAction';
import { useWorkspaceInvoker } from '../client/workspace';
import type { PageProps } from '../competition/sections';
import { CodeInput } from '../controls/CodeInput';
import { leadTo } from '../controls/focus';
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

interface Props extends Pick<PageProps, 'saving' | 'onSavingChange'> {
    previewOnly: boolean; // no copy can be saved
}

// Compares the open roster with another export and, where the work done so far fits it, saves a copy of the competition
// with that export.
export function RosterUpdatePanel({ previewOnly, saving, onSavingChange }: Props) {
    const invoke = useWorkspaceInvoker();
    const action = useAction({ onBusyChange: onSavingChange });
    const [compared, setCompared] = useState<{ packageText: string; preview: RosterUpdatePreview }>();
    const [saved, setSaved] = useState<SavedFileLocation>();

    function clear() {
        setCompared(undefined);
        setSaved(undefined);
        action.setProblem(null);
    }

    async function compare(packageText: string, transferCode: string) {
        const preview = await invoke('preview_desktop_roster_update', { packageText, transferCode });
        setCompared({ packageText, preview });
    }

    function save(event: FormEvent<HTMLFormElement>) {
        event.preventDefault();
        if (!compared || saving) return;
        const transferCode = String(new FormData(event.currentTarget).get('code')).trim();
        event.currentTarget.reset();
        setSaved(undefined);
        if (!isTransferCode(transferCode)) {
            return action.setProblem({ text: 'Укажите полный код свежей выгрузки.', field: 'update-code' });
        }
        const { packageText, preview } = compared;
        void action.run({ failure: 'Не удалось сохранить обновление. Сравните выгрузки заново.' }, async () =>
            setSaved(await invoke('export_desktop_roster_update', { packageText, transferCode, token: preview.token })),
        );
    }

    const preview = compared?.preview;
    const blockers = new Set(preview?.blockers.map(({ kind }) => kind));
    return (
        <>
            <RosterForm
                mode="compare"
                locked={saving}
                onCompare={compare}
                onClear={clear}
                onBusyChange={onSavingChange}
            />
            {preview && (
                <>
                    <p role="status" tabIndex={-1} ref={leadTo}>
                        {hasChanges(preview.comparison) ? 'В выгрузках есть различия.' : 'Состав совпадает.'}
                    </p>
                    <RosterComparisonCard comparison={preview.comparison}>
                        {blockers.size > 0 ? (
                            <section className="roster-update" aria-label="Проверка обновления">
                                <h3>Обновление недоступно</h3>
                                <ul>
                                    {[...blockers].map((kind) => (
                                        <li key={kind}>{blockerTexts[kind]}</li>
                                    ))}
                                </ul>
                            </section>
                        ) : previewOnly ? (
                            <section className="roster-update" aria-label="Проверка обновления">
                                <h3>Выгрузка совместима</h3>
                                <p>
                                    Новых заявок — {preview.addedEntries}, новых зачётов — {preview.addedClasses}. Здесь
                                    доступен предпросмотр изменений.
                                </p>
                            </section>
                        ) : (
                            <form className="roster-form roster-update" aria-labelledby="update-title" onSubmit={save}>
                                <h3 id="update-title">Подготовить обновлённый состав</h3>
                                <p>
                                    Будет сохранена отдельная зашифрованная копия. В неё войдут новые заявки и зачёты,
                                    прежние старты и сохранённые результаты. Откройте копию в пустом рабочем профиле с
                                    кодом свежей выгрузки.
                                </p>
                                <p>
                                    Новых заявок — {preview.addedEntries}, новых зачётов — {preview.addedClasses}.
                                </p>
                                <label htmlFor="update-code">Код свежей выгрузки</label>
                                <CodeInput {...action.field('update-code')} name="code" disabled={saving} />
                                <label className="roster-confirmation">
                                    <input type="checkbox" required disabled={saving} /> Сверил изменения состава.
                                </label>
                                <button type="submit" disabled={saving || saved !== undefined}>
                                    Сохранить обновлённую копию
                                </button>
                            </form>
                        )}
                        {saved && (
                            <p role="status" tabIndex={-1} ref={leadTo}>
                                Сохранена копия <strong>{saved.filename}</strong> в папке {saved.directory}.
                            </p>
                        )}
                    </RosterComparisonCard>
                </>
            )}
            <ActionProblem action={action} />
        </>
    );
}
