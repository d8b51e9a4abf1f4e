import { formatDecimal } from '../base/decimals';
import type { ResultProfile } from '../client/records';
import { Choice } from '../controls/Choice';
import { dressageDecisions, dressageReasons, markField, type FieldOf } from '../protocols/protocolInput';
import { CountInput, DecimalInput } from './NumberInputs';

interface Props {
    profile: ResultProfile;
    field: FieldOf;
}

// The judges' marks and their joint decision.
export function DressageProtocolFields({ profile, field }: Props) {
    const disposition = field('disposition');
    return (
        <>
            <MarksTable profile={profile} field={field} />
            <fieldset className="results-fields results-decision">
                <legend>Общий судейский акт</legend>
                <Choice
                    {...disposition}
                    label="Решение по выступлению"
                    empty="Ещё не внесено"
                    options={dressageDecisions}
                />
                {disposition.value !== '' && (
                    <>
                        <label>
                            Ошибки схемы
                            <CountInput {...field('schemeErrors')} />
                        </label>
                        <label>
                            Технические ошибки
                            <CountInput {...field('technicalErrors')} />
                        </label>
                    </>
                )}
                {disposition.value !== '' && disposition.value !== 'score' && (
                    <Choice
                        {...field('decisionReason')}
                        label="Основание решения"
                        empty="Выберите основание"
                        options={dressageReasons}
                    />
                )}
            </fieldset>
        </>
    );
}

const MarksTable = ({ profile, field }: Props) => (
    <div className="roster-table-container">
        <table className="results-marks" aria-label="Оценки судей">
            <thead>
                <tr>
                    <th scope="col">Упражнение</th>
                    <th scope="col">Максимум, шаг и коэффициент</th>
                    {profile.assignments.map((judge) => (
                        <th key={judge.id} scope="col">
                            {judge.position} · {withSoftHyphens(judge.judgeName)}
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
                        {profile.assignments.map((judge) => (
                            <td key={judge.id} data-judge={judge.position}>
                                <DecimalInput
                                    {...field(markField(judge.id, element.id))}
                                    aria-label={`Оценка ${judge.position}, ${element.sourceNumber} · ${element.label}`}
                                />
                            </td>
                        ))}
                    </tr>
                ))}
            </tbody>
        </table>
    </div>
);

// The columns are narrower than many names. The engine itself knows no Russian syllables.
const withSoftHyphens = (name: string) =>
    name.replace(
        /(?<=[а-яё][аеёиоуыэюя][бвгджзйклмнпрстфхцчшщ]?)(?=[бвгджзйклмнпрстфхцчшщ][аеёиоуыэюя][а-яё])/gi,
        '\u00ad',
    );
