import { formatDecimal } from '../base/decimals';
import type { ResultsView } from '../client/records';
import { Choice } from '../controls/Choice';
import { countPhases, jumpingDecisions, phaseCounts, type FieldOf } from '../protocols/protocolInput';
import { CountInput, DecimalInput } from './NumberInputs';

interface Props {
    state: ResultsView;
    field: FieldOf;
}

// What was measured and counted in each phase of the route, and the decision of the ground jury.
export function JumpingProtocolFields({ state: { profile, jumpingSetup }, field }: Props) {
    const disposition = field('disposition');
    return (
        <>
            {countPhases(profile.phaseCount).map((phase) => (
                <fieldset key={phase} className="results-fields">
                    <legend>{profile.phaseCount === 1 ? 'Прохождение маршрута' : `Фаза ${phase + 1}`}</legend>
                    <p className="muted">
                        Норма {formatDecimal(jumpingSetup?.timeAllowed[phase])} с · Предельное время{' '}
                        {formatDecimal(jumpingSetup?.timeLimits[phase])} с · Точность{' '}
                        {formatDecimal(jumpingSetup?.elapsedStep)} с
                    </p>
                    <label>
                        Установленное время, с
                        <DecimalInput {...field(`elapsed:${phase}`)} />
                    </label>
                    {Object.entries(phaseCounts).map(([key, label]) => (
                        <label key={key}>
                            {label}
                            <CountInput {...field(`${key}:${phase}`)} />
                        </label>
                    ))}
                    <Choice
                        {...field(`fallen:${phase}`)}
                        label="Падение"
                        empty="Не указано"
                        options={{ false: 'Нет', true: 'Да' }}
                    />
                </fieldset>
            ))}
            <fieldset className="results-fields results-decision">
                <legend>Решение Гранд-Жюри</legend>
                <Choice
                    {...disposition}
                    label="Решение по выступлению"
                    empty="Ещё не внесено"
                    options={jumpingDecisions}
                />
                {disposition.value === 'eliminated' && (
                    <label>
                        Основание исключения
                        <input {...field('decisionReason')} autoComplete="off" maxLength={1000} />
                    </label>
                )}
            </fieldset>
        </>
    );
}
