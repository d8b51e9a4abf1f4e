import { useRef, useState, type FormEvent } from 'react';
import { isTransferCode, wrongTransferCode } from '../base/codes';
import { formatDays } from '../base/times';
import { leadTo } from '../base/focus';
import { useBusy } from '../client/busy';
import { readErrorCode } from '../client/errors';
import type { CopyDates, WorkspaceSlotMatch } from '../client/records';
import { invokeCommand } from '../client/invoke';
import { ActionProblem, ActionStatus, useAction } from '../client/useAction';
import type { OpenCompetition } from '../competition/useCompetitions';
import { CodeInput } from '../controls/CodeInput';
import { copyLabel, describeDates } from './copies';

interface Props {
    dates?: CopyDates[];
    onOpen: OpenCompetition;
}

// Finds the saved competitions that a transfer code opens, and opens the only one at once.
export function SavedRosterSearch({ dates, onOpen }: Props) {
    const action = useAction({ problemId: 'workspace-find-error' });
    const busy = useBusy() || action.busy;
    const [found, setFound] = useState<{ code: string; slots: WorkspaceSlotMatch[] } | null>(null);
    const input = useRef<HTMLInputElement>(null);
    const choices = found && found.slots.length > 1 ? found.slots : null;

    function clear() {
        setFound(null);
        action.setProblem(null);
    }

    async function search(event: FormEvent) {
        event.preventDefault();
        if (busy) return;
        const code = input.current!.value.trim();
        input.current!.value = '';
        clear();
        if (!isTransferCode(code)) {
            action.setProblem({ text: wrongTransferCode, field: 'workspace-find-code' });
            return;
        }
        let slots: WorkspaceSlotMatch[] = [];
        const searched = await action.run(
            {
                status: 'Ищем сохранённые составы…',
                failure: explain('Не удалось открыть состав по этому коду. Можно выбрать копию из списка.'),
            },
            async () => {
                slots = await invokeCommand('find_workspace_slots_by_code', { transferCode: code });
            },
        );
        if (!searched || !input.current) return; // the search was left meanwhile
        setFound({ code, slots });
        if (slots.length === 1) await open(slots[0]!, code);
    }

    const open = (slot: WorkspaceSlotMatch, code: string) =>
        action.run(
            {
                status: 'Открываем состав…',
                failure: explain(
                    'Не удалось открыть выбранную копию. Проверьте код или попробуйте открыть её из списка.',
                ),
            },
            () => onOpen(() => invokeCommand('open_workspace_slot', { slotId: slot.id, transferCode: code })),
        );

    return (
        <section className="card desktop-app-find" aria-labelledby="workspace-find-title">
            <h3 id="workspace-find-title">Поиск сохранённого состава</h3>
            <form className="desktop-app-find-form" noValidate aria-busy={action.busy} onSubmit={search}>
                <label htmlFor="workspace-find-code">Код переноса сохранённого состава</label>
                <CodeInput {...action.field('workspace-find-code')} ref={input} disabled={busy} onChange={clear} />
                <button type="submit" disabled={busy}>
                    Найти по коду
                </button>
            </form>
            <ActionStatus action={action} />
            <ActionProblem action={action} />
            {found?.slots.length === 0 && <p role="status">С таким кодом сохранённых составов нет.</p>}
            {choices && (
                <section className="desktop-app-found" aria-labelledby="workspace-found-title">
                    <div className="desktop-app-local-row">
                        <h4 id="workspace-found-title" ref={leadTo} tabIndex={-1}>
                            Найденные соревнования
                        </h4>
                        <button
                            type="button"
                            className="button-secondary"
                            disabled={busy}
                            onClick={() => {
                                clear();
                                input.current?.focus();
                            }}
                        >
                            Очистить поиск
                        </button>
                    </div>
                    <ul>
                        {choices.map((slot) => (
                            <li key={slot.id}>
                                <div>
                                    <h5>{slot.name}</h5>
                                    <p className="muted">
                                        {formatDays(slot.startsOn, slot.endsOn)} · {copyLabel(slot.id)}
                                    </p>
                                    <p className="muted">{describeDates(dates, slot.id)}</p>
                                </div>
                                <button
                                    type="button"
                                    className="button-secondary"
                                    aria-label={`Открыть состав ${slot.name} (${copyLabel(slot.id)})`}
                                    disabled={busy}
                                    onClick={() => open(slot, found!.code)}
                                >
                                    Открыть состав
                                </button>
                            </li>
                        ))}
                    </ul>
                </section>
            )}
        </section>
    );
}

const explain = (otherwise: string) => (rejection: unknown) =>
    readErrorCode(rejection) === 'workspace_busy' ? 'Дождитесь окончания текущей операции и повторите.' : otherwise;
