import type { ResultProfile } from '../client/records';
import type { FieldOf } from '../protocols/protocolInput';

interface Props {
    profile: ResultProfile;
    field: FieldOf;
    corrects: boolean; // another revision, which takes a reason
}

// Who took over the paper decision, and that it was taken over whole.
export function PaperTransferFields({ profile, field, corrects }: Props) {
    const judge = profile.assignments.find(({ id }) => id === profile.decisionAssignmentId);
    const decisionMaker = profile.discipline === 'dressage' ? 'судьи C' : 'Гранд-Жюри';
    const transferred = field('transferred');
    return (
        <fieldset className="results-fields">
            <legend>Перенос бумажного решения</legend>
            {judge && (
                <p className="muted">
                    Ответственный · {judge.position} · {judge.judgeName}
                </p>
            )}
            <label>
                Имя оператора
                <input {...field('operatorName')} autoComplete="off" maxLength={120} />
            </label>
            {corrects && (
                <label>
                    Причина исправления
                    <input {...field('reason')} autoComplete="off" maxLength={500} />
                </label>
            )}
            <label className="results-check">
                <input {...transferred} type="checkbox" value="yes" checked={transferred.value === 'yes'} />
                Подтверждаю перенос бумажного решения {decisionMaker}
            </label>
            <p className="muted">Главный секретарь подтверждает перенос утверждённого решения на этом рабочем месте.</p>
        </fieldset>
    );
}
