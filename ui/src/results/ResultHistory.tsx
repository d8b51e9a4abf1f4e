import { useState } from 'react';
import type { ResultProfile, SavedResult } from '../client/records';
import { ActionProblem, ActionStatus, useAction } from '../client/useAction';
import { ProtocolInputSummary } from '../protocols/ProtocolInputSummary';
import { SavedResultSummary } from './SavedResultSummary';

interface Props {
    profile: ResultProfile;
    load: () => Promise<SavedResult[]>;
}

// All saved revisions of a result. In each, the values that it changed are marked.
export function ResultHistory({ profile, load }: Props) {
    const action = useAction();
    const [records, setRecords] = useState<SavedResult[] | null>(null);

    function toggle() {
        if (records) return setRecords(null);
        const texts = { status: 'Открываем историю редакций…', failure: 'Не удалось открыть историю редакций.' };
        void action.run(texts, async () => setRecords(await load()));
    }

    return (
        <section className="results-history" aria-label="История редакций">
            <button
                type="button"
                className="button-secondary"
                aria-expanded={records !== null}
                disabled={action.busy}
                onClick={toggle}
            >
                История редакций
            </button>
            <ActionStatus action={action} />
            <ActionProblem action={action} />
            {records?.map((record, i) => (
                <details key={record.revision}>
                    <summary>
                        Редакция {record.revision} · {record.paperConfirmed ? 'Бумажное решение' : 'Черновик'}
                    </summary>
                    <SavedResultSummary record={record} />
                    <ProtocolInputSummary input={record.input} profile={profile} other={records[i - 1]?.input} />
                </details>
            ))}
        </section>
    );
}
