import { memo, useId, useState } from 'react';
import { useBusy } from '../client/busy';
import type { DrawList } from '../client/records';
import { MasterList } from './MasterList';
import { findMissingStarts } from './orderTexts';
import { StartList, type StartListProps } from './StartList';
import './lists.css';

interface Props extends Omit<StartListProps, 'list'> {
    list: DrawList | null;
    printTarget?: boolean;
}

// A start list as a document for the screen and for paper.
export const StartListDocument = memo(function StartListDocument(props: Props) {
    const { roster, program, rows, list, revision, mode = 'saved', printTarget = true, warning } = props;
    const [masterChosen, setMasterChosen] = useState(false);
    const titleId = useId();
    const busy = useBusy();
    if (mode !== 'saved' && !list) return null;

    const shown = masterChosen ? null : list;
    const isComplete = !shown || findMissingStarts(shown, rows).length === 0;
    const title = mode === 'confirmed' ? 'Подтверждённый стартовый лист' : shown ? 'Стартовый лист' : 'Мастер-лист';
    return (
        <section className="card roster-program draw-lists" aria-labelledby={titleId}>
            {mode === 'saved' && (
                <div className="draw-actions draw-list-controls">
                    <div className="draw-actions draw-list-switch" role="group" aria-label="Вид рабочего листа">
                        <button
                            type="button"
                            className="button-secondary"
                            aria-pressed={shown !== null}
                            disabled={!list}
                            onClick={() => setMasterChosen(false)}
                        >
                            Стартовый лист
                        </button>
                        <button
                            type="button"
                            className="button-secondary"
                            aria-pressed={shown === null}
                            onClick={() => setMasterChosen(true)}
                        >
                            Мастер-лист
                        </button>
                    </div>
                    <button
                        type="button"
                        className="button-secondary"
                        disabled={busy || !isComplete}
                        onClick={() => window.print()}
                    >
                        Печать
                    </button>
                </div>
            )}
            <div
                className="draw-list-document"
                data-printable={
                    mode === 'saved' && printTarget
                        ? `${title} — ${shown ? program.name : roster.competition.name}`
                        : undefined
                }
            >
                <h4 className="draw-list-title" id={titleId}>
                    {title}
                </h4>
                <p>{roster.competition.name}</p>
                {shown ? (
                    <StartList {...{ roster, program, rows, revision, mode, warning, titleId }} list={shown} />
                ) : (
                    <MasterList roster={roster} titleId={titleId} />
                )}
            </div>
        </section>
    );
});
