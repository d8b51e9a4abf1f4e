import type { ResultProfile, SavedResult } from '../client/records';

interface Props {
    profile: ResultProfile;
    stored: SavedResult | null; // what the fields begin with
    corrects: boolean; // another revision, which takes a reason
    transferred: boolean;
    onTransferredChange: (transferred: boolean) => void;
    disabled: boolean;
}

// Who took over the paper decision, and that it was taken over whole.
export function PaperTransferFields(props: Props) {
    const { profile, stored, corrects, transferred, onTransferredChange, disabled } = props;
    const judge = profile.assignments.find(({ id }) => id === profile.decisionAssignmentId);
    const decisionMaker = profile.discipline === 'dressage' ? 'судьи C' : 'Гранд-Жюри';
    return (
        <fieldset className="results-fields" disabled={disabled}>
            <legend>Перенос бумажного решения</legend>
            {judge && (
                <p className="muted">
                    Ответственный · {judge.position} · {judge.judgeName}
                </p>
            )}
            <label>
                Имя оператора
                <input
                    name="operatorName"
                    autoComplete="off"
                    maxLength={120}
                    defaultValue={stored?.operatorName ?? ''}
                />
            </label>
            {corrects && (
                <label>
                    Причина исправления
                    <input name="reason" autoComplete="off" maxLength={500} />
                </label>
            )}
            <label className="results-check">
                <input
                    type="checkbox"
                    name="transferred"
                    checked={transferred}
                    onChange={(event) => onTransferredChange(event.target.checked)}
                />
                Подтверждаю перенос бумажного решения {decisionMaker}
            </label>
            <p className="muted">Главный секретарь подтверждает перенос утверждённого решения на этом рабочем месте.</p>
        </fieldset>
    );
}
