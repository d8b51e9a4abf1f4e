import { memo, type ComponentType } from 'react';
import { formatDay } from '../base/times';
import { Busy, useBusy } from '../client/busy';
import type { Roster } from '../client/records';
import { programsWithStarts } from '../competition/programs';
import type { AccessMode, EditorProps, OpenSection, ProgramSectionId } from '../competition/pages';
import type { ScoreDiscipline } from '../exchange/reconciliation';

export interface ProgramChoice {
    current?: string;
    opened: string[]; // in the order in which they were opened
}

const wordings = {
    draw: {
        choice: 'Программа стартов',
        nothing: 'Старты доступны для выездки и конкура с допущенными парами. Проверьте раздел «Состав».',
    },
    results: {
        choice: 'Программа результатов',
        nothing: 'Ввод результатов доступен для выездки и конкура с допущенными парами. Проверьте раздел «Состав».',
    },
};

interface Props {
    id: ProgramSectionId;
    Editor: ComponentType<EditorProps>;
    roster: Roster;
    mode: AccessMode;
    received: Record<ScoreDiscipline, number>; // another number: the organiser's site has sent results
    reconciling: boolean;
    visible: boolean;
    onOpen: OpenSection;
    choice: ProgramChoice;
    onChoose: (programId: string) => void;
}

// A section that works on one program at a time. The editors of the programs opened before stay as they were left.
export function ProgramSection(props: Props) {
    const { id, Editor, roster, mode, received, reconciling, visible, onOpen, choice, onChoose } = props;
    const busy = useBusy();
    const wording = wordings[id];
    const programs = programsWithStarts(roster);
    if (programs.length === 0) {
        return <p className="card">{wording.nothing}</p>;
    }
    return (
        <>
            <label className="desktop-event-program">
                {wording.choice}
                <select value={choice.current ?? ''} disabled={busy} onChange={(event) => onChoose(event.target.value)}>
                    <option value="" disabled>
                        Выберите программу
                    </option>
                    {programs.map((program) => (
                        <option key={program.id} value={program.id}>
                            {formatDay(program.day)} · {program.name}
                        </option>
                    ))}
                </select>
            </label>
            {choice.opened.map((id) => {
                const program = programs.find((program) => program.id === id);
                const shown = visible && id === choice.current;
                return (
                    program && (
                        <Busy key={id} value={shown && busy}>
                            <KeptEditor
                                Editor={Editor}
                                roster={roster}
                                program={program}
                                mode={mode}
                                cloudScoreRevision={
                                    received[program.discipline === 'dressage' ? 'dressage' : 'jumping']
                                }
                                reconciling={reconciling}
                                visible={shown}
                                onOpen={onOpen}
                            />
                        </Busy>
                    )
                );
            })}
        </>
    );
}

// Does not render for what happens on the page while it is hidden.
const KeptEditor = memo(function KeptEditor({
    Editor,
    ...props
}: EditorProps & { Editor: ComponentType<EditorProps> }) {
    return (
        <div className="desktop-event-editor" hidden={!props.visible}>
            <Editor {...props} />
        </div>
    );
});
