import { useRef, useState } from 'react';
import { codedError, readErrorCode } from '../client/errors';
import { prepareTimeZone } from '../client/invoke';
import type { WorkspaceSlotOpening, WorkspaceSlotSummary } from '../client/records';
import { withoutNews } from '../client/news';
import { closeWorkspace, listWorkspaceSlots } from '../client/slots';
import { useLoad } from '../client/useLoad';
import { mayClose } from '../controls/unsaved';

export type View = 'competitions' | 'account' | 'workspace';

// Which competitions the catalog shows: those of this computer, or those of the account.
export type Source = 'local' | 'account';

// The form that is open in the catalog.
export type Selection = { kind: 'open' | 'import' | 'restore'; slotId?: string } | null;

// Opens a competition by the given call. It rejects with the call's own failure, for the form that asked.
export type OpenCompetition = (call: () => Promise<WorkspaceSlotOpening>) => Promise<void>;

export type Competitions = ReturnType<typeof useCompetitions>;

// The competitions of this computer, and the one that is open: at most one at a time.
export function useCompetitions() {
    const slots = useLoad(listWorkspaceSlots, 'Не удалось открыть локальное хранилище.');
    const [workspace, setWorkspace] = useState<WorkspaceSlotOpening | null>(null);
    const [view, setView] = useState<View>('competitions');
    const [source, setSource] = useState<Source>('local');
    const [selection, setSelection] = useState<Selection>(null);
    const [notice, setNotice] = useState<string | null>(null);
    const [saving, setSaving] = useState(false);
    const [busy, setBusy] = useState(false);
    const running = useRef(false);

    // Opening, closing and restoring exclude each other, also when two presses come faster than the page renders.
    async function runLocalOperation(operation: () => Promise<void>) {
        if (running.current) throw codedError('workspace_busy', 'Локальная операция уже выполняется.');
        running.current = true;
        setBusy(true);
        try {
            await operation();
        } finally {
            running.current = false;
            setBusy(false);
        }
    }

    const open: OpenCompetition = (call) =>
        runLocalOperation(async () => {
            if (workspace) throw codedError('workspace_busy', 'Состав уже открыт.');
            const opened = await call().catch(async (rejection: unknown) => {
                // The copy may have turned out to be unavailable; the list must show it.
                await listWorkspaceSlots().then(slots.replace, () => undefined);
                throw rejection;
            });
            await prepareTimeZone(opened.roster.competition.timezone);
            slots.replace(withOpenedSlot(slots.value ?? [], opened.slotId));
            setNotice(null);
            setSelection(null);
            setWorkspace(opened);
            setSource('local');
            setView('workspace');
        });

    function leave() {
        setWorkspace(null);
        setSaving(false);
        setSource('local');
        setView('competitions');
    }

    async function close() {
        if (!workspace || running.current || saving || !mayClose()) return;
        setNotice(null);
        try {
            await runLocalOperation(async () => {
                await withoutNews(() => closeWorkspace(workspace.epoch));
                leave();
            });
        } catch (rejection) {
            const code = readErrorCode(rejection);
            if (code === 'workspace_changed') {
                leave();
                slots.reload();
            }
            setNotice(closeFailures[code ?? ''] ?? 'Не удалось закрыть состав. Повторите попытку.');
        }
    }

    const storage = slots.failure ? 'unavailable' : slots.loading ? 'loading' : 'ready';

    return {
        storage,
        slots,
        workspace,
        view,
        setView,
        source,
        setSource,
        selection,
        setSelection,
        notice,
        saving,
        setSaving,
        busy,
        open,
        close,
    };
}

const closeFailures: Record<string, string> = {
    workspace_busy: 'Дождитесь окончания обмена или сохранения и повторите закрытие. Текущий состав остаётся открыт.',
    workspace_changed: 'Рабочий состав уже изменился. Откройте нужное соревнование повторно.',
};

function withOpenedSlot(slots: WorkspaceSlotSummary[], id: string): WorkspaceSlotSummary[] {
    const others = slots.filter((slot) => slot.id !== id);
    const legacyFirst = (slot: WorkspaceSlotSummary) => (slot.id === 'legacy' ? 0 : 1);
    return [...others, { id, rosterImported: true }].sort(
        (a, b) => legacyFirst(a) - legacyFirst(b) || a.id.localeCompare(b.id),
    );
}
