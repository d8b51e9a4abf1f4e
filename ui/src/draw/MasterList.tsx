import { formatDay } from '../base/times';
import type { Roster } from '../client/records';

// Every admitted entry of the competition.
export function MasterList({ roster: { programs, entries }, titleId }: { roster: Roster; titleId: string }) {
    if (entries.length === 0) return <p>Допущенных заявок нет.</p>;
    const programsById = new Map(programs.map((program) => [program.id, program]));
    const classNames = new Map(programs.flatMap(({ classes }) => classes.map(({ id, name }) => [id, name])));
    return (
        <div className="draw-list-table-container" tabIndex={0}>
            <table className="draw-list-table" aria-labelledby={titleId}>
                <thead>
                    <tr>
                        <th scope="col">День</th>
                        <th scope="col">Программа</th>
                        <th scope="col">Всадник</th>
                        <th scope="col">Лошадь</th>
                        <th scope="col">Зачёт</th>
                        <th scope="col">Команда</th>
                    </tr>
                </thead>
                <tbody>
                    {entries.map((entry) => {
                        const program = programsById.get(entry.programId);
                        return (
                            <tr key={entry.id}>
                                <td className="draw-list-day">{program ? formatDay(program.day) : '—'}</td>
                                <td>{program?.name ?? '—'}</td>
                                <td>{entry.athleteName}</td>
                                <td>{entry.horseName}</td>
                                <td>{classNames.get(entry.classId) ?? '—'}</td>
                                <td>{entry.teamName ?? '—'}</td>
                            </tr>
                        );
                    })}
                </tbody>
            </table>
        </div>
    );
}
