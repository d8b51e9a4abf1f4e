import { useRef, useState } from 'react';
import { codedError, readErrorCode } from '../client/errors';
import { invokeCommand, prepareTimeZone, withWorkspaceEpoch } from '../client/invoke';
import type {
    ManagedAccessStatus,
    ManagedOperatorCodeStatus,
    WorkspaceSlotOpening,
    WorkspaceSlotSummary,
} from '../client/records';
import { withoutNews } from '../client/news';
import { useLoad, useReloadWhenShown } from '../client/useLoad';
import { describeLoss, mayClose } from '../controls/unsaved';
import type { AccessState } from './useAccessWatch';

export type View = 'competitions' | 'account' | 'workspace';

// Which competitions the catalog shows: those of this computer, or those of the account.
type Source = 'local' | 'account';

// The form that is open in the catalog.
export type Selection = {
    kind: 'open' | 'import' | 'restore' | 'managedOpen' | 'managedRenew' | 'managedResume' | 'managedRestore';
    slotId?: string;
} | null;

// An open competition. A copy that the account prepared says what its operator may do.
type OpenedCompetition = WorkspaceSlotOpening & { access?: ManagedAccessStatus };

// Opens a competition by the given call. It rejects with the call's own failure, for the form that asked.
export type OpenCompetition = (call: () => Promise<OpenedCompetition>) => Promise<void>;

export type Competitions = ReturnType<typeof useCompetitions>;

const listSlots = () => invokeCommand('list_workspace_slots');
const listManaged = () => invokeCommand('list_managed_workspaces');
const listDates = () => invokeCommand('list_copy_dates');
const closeWorkspace = (epoch: string) => withWorkspaceEpoch(epoch)('lock_desktop_roster');

// The competitions of this computer, and the one that is open: at most one at a time.
export function useCompetitions() {
    const slots = useLoad(listSlots, 'Не удалось открыть локальное хранилище.');
    const managed = useLoad(listManaged, 'Не удалось прочитать список копий, подготовленных по аккаунту.');
    const dates = useLoad(listDates, '');
    const [workspace, setWorkspace] = useState<OpenedCompetition | null>(null);
    const [receipt, setReceipt] = useState<ManagedOperatorCodeStatus | null>(null);
    const [view, setView] = useState<View>('competitions');
    const [source, setSource] = useState<Source>('local');
    const [selection, setSelection] = useState<Selection>(null);
    const [notice, setNotice] = useState<string | null>(null);
    const [isWorkspaceBusy, setWorkspaceBusy] = useState(false); // something is done to the open one
    const [busy, setBusy] = useState(false); // opening, closing or restoring
    const running = useRef(false);
    // What is open now, also for steps that began before it changed.
    const current = useRef<OpenedCompetition | null>(null);

    function reloadLists() {
        slots.reload();
        managed.reload();
        dates.reload();
    }

    function show(opened: OpenedCompetition | null) {
        current.current = opened;
        setWorkspace(opened);
    }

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
                await listSlots().then(slots.replace, () => undefined);
                throw rejection;
            });
            await prepareTimeZone(opened.roster.competition.timezone);
            if (!opened.access) slots.replace(withOpenedSlot(slots.value ?? [], opened.slotId));
            setNotice(null);
            setSelection(null);
            show(opened);
            setSource('local');
            setView('workspace');
        });

    function leave() {
        show(null);
        setSource('local');
        setView('competitions');
    }

    // `next` is the copy that is to be opened then.
    async function close(next?: string) {
        if (!workspace || running.current || isWorkspaceBusy || !mayClose()) return;
        setNotice(null);
        try {
            await runLocalOperation(async () => {
                await withoutNews(() => closeWorkspace(current.current?.epoch ?? workspace.epoch));
                leave();
                if (next) setSelection({ kind: 'managedOpen', slotId: next });
            });
        } catch (rejection) {
            const code = readErrorCode(rejection);
            if (code === 'workspace_changed') {
                leave();
                reloadLists();
            }
            setNotice(closeFailures[code ?? ''] ?? 'Не удалось закрыть состав. Повторите попытку.');
        }
    }

    // `from` is the copy that the new one takes the place of.
    function addManaged(id: string, from = id) {
        const others = (managed.value ?? []).filter((copy) => copy.id !== id && copy.id !== from);
        managed.replace([...others, { id, unavailable: false }]);
        setNotice(null);
    }

    // Runs what gives an operator access to a copy, and shows until when.
    const receiveAccess = (call: () => Promise<ManagedOperatorCodeStatus>) =>
        runLocalOperation(async () => {
            const received = await call();
            addManaged(received.slotId);
            setReceipt(received);
        });

    function finishReceipt() {
        setSelection({ kind: 'managedOpen', slotId: receipt!.slotId });
        setReceipt(null);
        leave();
    }

    function replaceManaged(from: string, id: string) {
        addManaged(id, from);
        setSelection({ kind: 'managedOpen', slotId: id });
        reloadLists();
    }

    // Hands the open copy to the operator who is signed in.
    async function acceptHandoff(operatorCode: string) {
        if (workspace?.access?.mode !== 'handoff' || isWorkspaceBusy) return;
        await receiveAccess(async () => {
            let received: ManagedOperatorCodeStatus;
            await withoutNews(async () => {
                const invoke = withWorkspaceEpoch(current.current?.epoch ?? workspace.epoch);
                received = await invoke('accept_managed_workspace_handoff', { operatorCode });
            });
            leave();
            return received!;
        });
    }

    // Takes over what is heard of the access to the copy opened under `epoch`.
    async function updateAccess(epoch: string, state: AccessState) {
        const opened = current.current;
        if (opened?.epoch !== epoch) return;
        // Nobody can be asked: the copy would stay open until the answer.
        const loss = describeLoss();
        if (state.kind === 'active') {
            if (state.epoch !== epoch && loss) setNotice(loss);
            show({ ...opened, epoch: state.epoch, access: state.access });
            return;
        }
        show(null);
        setSource('local');
        setView((shown) => (shown === 'workspace' ? 'competitions' : shown));
        if (state.kind === 'userChanged') {
            setNotice(null);
        } else {
            setNotice(
                `Автономный доступ завершён. Чтобы работать дальше, обновите доступ к этой копии. ${loss}`.trim(),
            );
            setSelection({ kind: 'managedRenew', slotId: opened.slotId });
        }
        // The program may still hold the copy, and would then open no other.
        if (state.kind !== 'closed') await withoutNews(() => closeWorkspace(epoch)).catch(() => undefined);
    }

    useReloadWhenShown(view === 'competitions' && source === 'local' && !receipt, dates.reload);
    const storage = slots.failure ? 'unavailable' : slots.loading ? 'loading' : 'ready';

    return {
        storage,
        slots,
        managed,
        dates: dates.value,
        reloadLists,
        workspace,
        receipt,
        view,
        setView,
        source,
        setSource,
        selection,
        setSelection,
        notice,
        isWorkspaceBusy,
        setWorkspaceBusy,
        busy,
        open,
        close,
        runLocalOperation,
        addManaged,
        receiveAccess,
        finishReceipt,
        replaceManaged,
        acceptHandoff,
        updateAccess,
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
