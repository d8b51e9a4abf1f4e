import type { ResultsView, RosterProgram } from '../client/records';

interface Props {
    state: ResultsView;
    program: RosterProgram;
    entryLabel: (entryId: string) => string;
}

export const ClassPlacesPanel = ({ state, program, entryLabel }: Props) => (
    <section className="card roster-program" aria-labelledby={`places-${program.id}`}>
        <h3 id={`places-${program.id}`}>Результаты по зачётам</h3>
        {program.classes.map((competitionClass) => {
            const places = state.places.filter(({ classId }) => classId === competitionClass.id);
            return (
                <section key={competitionClass.id} className="results-places" aria-label={competitionClass.name}>
                    <h4>{competitionClass.name}</h4>
                    {competitionClass.isTeam && (
                        <p className="muted">
                            Индивидуальные результаты внутри зачёта. Командная сумма не рассчитывается.
                        </p>
                    )}
                    {places.length === 0 ? (
                        <p>Места ещё не рассчитаны.</p>
                    ) : (
                        <table aria-label={`Места · ${competitionClass.name}`}>
                            <thead>
                                <tr>
                                    <th scope="col">Место</th>
                                    <th scope="col">Пара</th>
                                </tr>
                            </thead>
                            <tbody>
                                {places.map(({ entryId, place, shared }) => (
                                    <tr key={entryId}>
                                        <td>
                                            {place ?? '—'}
                                            {shared && ' (разделено)'}
                                        </td>
                                        <td>{entryLabel(entryId)}</td>
                                    </tr>
                                ))}
                            </tbody>
                        </table>
                    )}
                </section>
            );
        })}
    </section>
);
