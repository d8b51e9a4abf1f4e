import { useRef, useState, type KeyboardEvent } from 'react';
import { formatDecimal } from '../base/decimals';
import type { ResultProfile } from '../client/records';
import type { DressageInput } from '../client/results';
import { Choice } from '../controls/Choice';
import { takeFocus } from '../controls/focus';
import { CountInput, DecimalInput } from './NumberInputs';
import { dressageDecisions, dressageReasons, markField } from './protocolInput';

interface Props {
    profile: ResultProfile;
    input?: DressageInput; // the stored one
    disabled: boolean;
}

// The judges' marks and their joint decision.
export function DressageProtocolFields({ profile, input, disabled }: Props) {
    const record = input?.officialRecord;
    // Follows its field. Were it to lead it, the form, which may render at an `input`, would undo a choice before `change`.
    const [decision, setDecision] = useState<string>(record?.disposition ?? '');
    return (
        <>
            <MarksTable profile={profile} input={input} disabled={disabled} />
            <fieldset className="results-fields" disabled={disabled}>
                <legend>Общий судейский акт</legend>
                <Choice
                    label="Решение по выступлению"
                    name="disposition"
                    empty="Ещё не внесено"
                    options={dressageDecisions}
                    defaultValue={record?.disposition ?? ''}
                    onChange={(event) => setDecision(event.target.value)}
                />
                {decision !== '' && (
                    <>
                        <label>
                            Ошибки схемы
                            <CountInput name="schemeErrors" stored={record?.schemeErrors} />
                        </label>
                        <label>
                            Технические ошибки
                            <CountInput name="technicalErrors" stored={record?.technicalErrors} />
                        </label>
                    </>
                )}
                {decision !== '' && decision !== 'score' && (
                    <Choice
                        label="Основание решения"
                        name="decisionReason"
                        empty="Выберите основание"
                        options={dressageReasons}
                        defaultValue={record?.reason ?? ''}
                    />
                )}
            </fieldset>
        </>
    );
}

function MarksTable({ profile, input, disabled }: Props) {
    const table = useRef<HTMLTableElement>(null);
    const stored = new Map(
        input?.sheets.flatMap((sheet) =>
            sheet.marks.map(({ elementId, mark }) => [markField(sheet.assignmentId, elementId), mark]),
        ),
    );

    // Each judge's marks come on a sheet of their own, so the keys lead down that sheet and on to the next one.
    function moveAlongSheet(event: KeyboardEvent) {
        const { key, shiftKey, ctrlKey, altKey, metaKey } = event;
        const step =
            key === 'ArrowDown' || (key === 'Tab' && !shiftKey) ? 1 : key === 'ArrowUp' || key === 'Tab' ? -1 : 0;
        if (!step || ctrlKey || altKey || metaKey) return;
        const rows = [...table.current!.tBodies[0]!.rows].map((row) => [...row.querySelectorAll('input')]);
        const sheets = profile.assignments.flatMap((_, judge) => rows.map((marks) => marks[judge]!));
        const next = sheets[sheets.indexOf(event.target as HTMLInputElement) + step];
        if (!next) return; // Tab leaves the table at its ends
        event.preventDefault();
        takeFocus(next);
    }

    return (
        <div className="roster-table-container">
            <table className="results-marks" aria-label="Оценки судей" ref={table} onKeyDown={moveAlongSheet}>
                <thead>
                    <tr>
                        <th scope="col">Упражнение</th>
                        <th scope="col">Максимум, шаг и коэффициент</th>
                        {profile.assignments.map((judge) => (
                            <th key={judge.id} scope="col">
                                {judge.position} · {judge.judgeName}
                            </th>
                        ))}
                    </tr>
                </thead>
                <tbody>
                    {profile.elements.map((element) => (
                        <tr key={element.id}>
                            <th scope="row">
                                {element.sourceNumber} · {element.label}
                            </th>
                            <td>
                                {formatDecimal(element.maxMark)} · {formatDecimal(element.markStep)} · ×
                                {formatDecimal(element.coefficient)}
                            </td>
                            {profile.assignments.map((judge) => {
                                const name = markField(judge.id, element.id);
                                return (
                                    <td key={judge.id}>
                                        <DecimalInput
                                            name={name}
                                            aria-label={`Оценка ${judge.position}, ${element.sourceNumber} · ${element.label}`}
                                            stored={stored.get(name)}
                                            disabled={disabled}
                                        />
                                    </td>
                                );
                            })}
                        </tr>
                    ))}
                </tbody>
            </table>
        </div>
    );
}
