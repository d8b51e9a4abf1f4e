import { memo, type CSSProperties } from 'react';
import { formatDay, formatDays } from '../base/times';
import type { Roster } from '../client/records';
import { ListTable } from './ListTable';

const columns = ['День', 'Программа', 'Всадник', 'Лошадь', 'Зачёт', 'Команда'];

// The engine lays out a part of the list when it comes near the window, so thousands of pairs cost little. A column is then
// as wide as its longest word, and not as what is in sight.
const partSize = 50;

// Every admitted entry of the competition.
export const MasterList = memo(function MasterList({ roster, titleId }: { roster: Roster; titleId: string }) {
    const { competition, programs, entries } = roster;
    if (entries.length === 0) return <p>Допущенных заявок нет.</p>;
    const programsById = new Map(programs.map((program) => [program.id, program]));
    const classNames = new Map(programs.flatMap(({ classes }) => classes.map(({ id, name }) => [id, name])));
    const rows = entries.map((entry) => {
        const program = programsById.get(entry.programId);
        return [
            program ? formatDay(program.day) : '—',
            program?.name ?? '—',
            entry.athleteName,
            entry.horseName,
            classNames.get(entry.classId) ?? '—',
            entry.teamName ?? '—',
        ];
    });
    // The letters of a heading are broader.
    const widths = columns.map((heading, i) =>
        Math.max(2 + heading.length, ...rows.map((row) => 1 + longestWord(row[i]!))),
    );
    const style = {
        '--columns': widths.map((width) => `minmax(calc(${width}ch + 0.5rem), ${width}fr)`).join(' '),
        '--width': `calc(${widths.reduce((sum, width) => sum + width)}ch + ${0.5 * widths.length}rem)`,
    };
    const parts = Array.from({ length: Math.ceil(rows.length / partSize) }, (_, i) => i * partSize);
    return (
        <ListTable
            aria-labelledby={titleId}
            className="draw-master-list"
            style={style as CSSProperties}
            columns={columns}
            sheetHeading={`Мастер-лист · ${competition.name} · ${formatDays(competition.startsOn, competition.endsOn)}`}
            rowCount={rows.length}
        >
            {parts.map((begin) => {
                const part = rows.slice(begin, begin + partSize);
                return (
                    <tbody key={begin} style={{ containIntrinsicSize: `auto ${part.length * 4}rem` }}>
                        {part.map((cells, i) => (
                            <tr key={i}>
                                {cells.map((cell, i) => (
                                    <td key={i} className={i === 0 ? 'draw-list-day' : undefined}>
                                        {cell}
                                    </td>
                                ))}
                            </tr>
                        ))}
                    </tbody>
                );
            })}
        </ListTable>
    );
});

// Double names are parted at their hyphen.
const longestWord = (text: string) => Math.max(...text.split(/[ -]/).map((word) => word.length));
