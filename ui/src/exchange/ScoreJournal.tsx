import { memo, useCallback } from 'react';
import { useLoad } from '../client/useLoad';
import { useWorkspaceInvoker } from '../client/workspace';
import { ScoreFiles } from './ScoreFiles';
import { ScoreReview } from './ScoreReview';

interface Props {
    revision?: number; // another one: marks have arrived
    isManaged?: boolean; // a copy on loan has no files
    saving: boolean;
}

// This computer's journal of marks: carried by files, and compared with the judges' sheets. It stays as it is while only the
// connection changes.
export const ScoreJournal = memo(function ScoreJournal({ revision, isManaged, saving }: Props) {
    const invoke = useWorkspaceInvoker();
    const read = useCallback(() => invoke('desktop_score_sync_status'), [invoke, revision]);
    const journal = useLoad(read, 'Не удалось прочитать журнал.');
    const disabled = saving || (!journal.value && journal.loading);
    return (
        <>
            {!isManaged && <ScoreFiles journal={journal} disabled={disabled} />}
            <ScoreReview journal={journal} disabled={disabled} />
        </>
    );
});
