import { memo, useCallback } from 'react';
import { Busy, useBusy } from '../client/busy';
import { useLoad } from '../client/useLoad';
import { useWorkspaceInvoker } from '../client/workspace';
import { ScoreReview } from '../protocols/ScoreReview';
import { ScoreFiles } from './ScoreFiles';

interface Props {
    revision?: number; // another one: marks have arrived
    isManaged?: boolean; // a copy on loan has no files
    performanceId?: string; // whose marks the operator came to compare
}

// This computer's journal of marks: carried by files, and compared with the judges' sheets. It stays as it is while only the
// connection changes.
export const ScoreJournal = memo(function ScoreJournal({ revision, isManaged, performanceId }: Props) {
    const invoke = useWorkspaceInvoker();
    const read = useCallback(() => invoke('desktop_score_sync_status'), [invoke, revision]);
    const journal = useLoad(read, 'Не удалось прочитать журнал.');
    return (
        <Busy value={useBusy() || (!journal.value && journal.loading)}>
            {!isManaged && <ScoreFiles journal={journal} />}
            <ScoreReview journal={journal} performanceId={performanceId} />
        </Busy>
    );
});
