import { formatDecimal } from '../base/decimals';
import type { ResultInput, ResultProfile } from '../client/records';
import {
    dressageDecisions,
    dressageReasons,
    jumpingDecisions,
    type DressageInput,
    type JumpingInput,
} from './protocolInput';

interface Props {
    input: ResultInput;
    profile: ResultProfile;
    other?: ResultInput; // values that differ from it are marked
}

// A protocol to be read: the decision, and a line for each judge or phase.
export function ProtocolInputSummary({ input, profile, other }: Props) {
    const lines = describe(input, profile);
    const otherLines = other && describe(other, profile);
    const [decision, ...rest] = lines.map((line, i) =>
        line.map(({ text, value }, j) => {
            const differs = otherLines && otherLines[i]?.[j]?.value !== value;
            return (
                <span key={j}>
                    {text}
                    {differs ? <mark>{value}</mark> : value}
                </span>
            );
        }),
    );
    return (
        <div className="protocol-summary">
            <p>{decision}</p>
            <ul>
                {rest.map((line, i) => (
                    <li key={i}>{line}</li>
                ))}
            </ul>
        </div>
    );
}

// A value after the text that leads to it. The same value of two protocols has the same place in its line.
interface Item {
    text: string;
    value: string;
}

const describe = (input: ResultInput, profile: ResultProfile): Item[][] =>
    input.discipline === 'dressage' ? describeDressage(input, profile) : describeJumping(input);

function describeDressage({ sheets, officialRecord }: DressageInput, { assignments, elements }: ResultProfile) {
    const decision = [{ text: '', value: officialRecord ? dressageDecisions[officialRecord.disposition] : noDecision }];
    if (officialRecord) {
        const { reason, schemeErrors, technicalErrors } = officialRecord;
        decision.push(
            reasonItem(reason && dressageReasons[reason]),
            { text: ' · Ошибки схемы ', value: String(schemeErrors) },
            { text: ' · Технические ошибки ', value: String(technicalErrors) },
        );
    }
    const judges = sheets.map((sheet) => {
        const judge = assignments.find(({ id }) => id === sheet.assignmentId);
        const marks = new Map(sheet.marks.map(({ elementId, mark }) => [elementId, mark]));
        return elements.map(({ id, sourceNumber }, i) => ({
            text: `${i === 0 ? `Судья ${judge?.position ?? '—'} · ` : '; '}${sourceNumber} — `,
            value: formatDecimal(marks.get(id)),
        }));
    });
    return [decision, ...judges];
}

function describeJumping({ phases, decision }: JumpingInput) {
    const count = (value: number | null) => String(value ?? '—');
    return [
        [
            { text: '', value: decision ? jumpingDecisions[decision.disposition] : noDecision },
            reasonItem(decision?.reason),
        ],
        ...phases.map(({ elapsed, knockdowns, waterFaults, disobediences, fallen }, i) => [
            { text: `Фаза ${i + 1} · Время `, value: formatDecimal(elapsed) },
            { text: ' · Повалы ', value: count(knockdowns) },
            { text: ' · Вода ', value: count(waterFaults) },
            { text: ' · Неповиновения ', value: count(disobediences) },
            { text: ' · Падение ', value: fallen === null ? '—' : fallen ? 'да' : 'нет' },
        ]),
    ];
}

const noDecision = 'Без решения';
const reasonItem = (reason: string | null | undefined) => ({ text: reason ? ' · ' : '', value: reason ?? '' });
