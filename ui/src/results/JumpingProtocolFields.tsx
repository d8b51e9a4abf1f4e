import { useState } from 'react';
import { formatDecimal } from '../base/decimals';
import type { ResultsView } from '../client/records';
import type { JumpingInput } from '../client/results';
import { Choice } from '../controls/Choice';
import { CountInput, DecimalInput } from './NumberInputs';
import { countPhases, jumpingDecisions, phaseCounts } from './protocolInput';

interface Props {
    state: ResultsView;
    input?: JumpingInput; // the stored one
    disabled: boolean;
}

// What was measured and counted in each phase of the route, and the decision of the ground jury.
export function JumpingProtocolFields({ state: { profile, jumpingSetup }, input, disabled }: Props) {
    // Follows its field. Were it to lead it, the form, which may render at an `input`, would undo a choice before `change`.
    const [decision, setDecision] = useState<string>(input?.decision?.disposition ?? '');
    return (
        <>
            {countPhases(profile.phaseCount).map((phase) => {
                const stored = input?.phases[phase];
                return (
                    <fieldset key={phase} className="results-fields" disabled={disabled}>
                        <legend>{profile.phaseCount === 1 ? 'Прохождение маршрута' : `Фаза ${phase + 1}`}</legend>
                        <p className="muted">
                            Норма {formatDecimal(jumpingSetup?.timeAllowed[phase])} с · Предельное время{' '}
                            {formatDecimal(jumpingSetup?.timeLimits[phase])} с · Точность{' '}
                            {formatDecimal(jumpingSetup?.elapsedStep)} с
                        </p>
                        <label>
                            Установленное время, с
                            <DecimalInput name={`elapsed:${phase}`} stored={stored?.elapsed} />
                        </label>
                        {Object.entries(phaseCounts).map(([key, label]) => (
                            <label key={key}>
                                {label}
                                <CountInput
                                    name={`${key}:${phase}`}
                                    stored={stored?.[key as keyof typeof phaseCounts]}
                                />
                            </label>
                        ))}
                        <Choice
                            label="Падение"
                            name={`fallen:${phase}`}
                            empty="Не указано"
                            options={{ false: 'Нет', true: 'Да' }}
                            defaultValue={String(stored?.fallen ?? '')}
                        />
                    </fieldset>
                );
            })}
            <fieldset className="results-fields" disabled={disabled}>
                <legend>Решение Гранд-Жюри</legend>
                <Choice
                    label="Решение по выступлению"
                    name="disposition"
                    empty="Ещё не внесено"
                    options={jumpingDecisions}
                    defaultValue={input?.decision?.disposition ?? ''}
                    onChange={(event) => setDecision(event.target.value)}
                />
                {decision === 'eliminated' && (
                    <label>
                        Основание исключения
                        <input
                            name="decisionReason"
                            autoComplete="off"
                            maxLength={1000}
                            defaultValue={input?.decision?.reason ?? ''}
                        />
                    </label>
                )}
            </fieldset>
        </>
    );
}
