import { useState } from 'react';
import { readFileBytes } from '../client/files';
import { asksToReplaceOrders, readErrorMessage } from '../client/errors';
import type { DrawLanAccess, DrawLanChanges, SavedFileLocation } from '../client/records';
import { useWorkspaceInvoker } from '../client/workspace';
import type { Roles } from '../coordination/Office';
import type { Coordination } from '../coordination/useCoordination';

interface Surroundings {
    address: string; // of this computer, as far as it is known
    onLeave: () => void; // the coordinator known so far is none any more
    leadToCoordinator: () => void;
}

// What the steps have brought, to be carried to the other computer.
interface Brought {
    journal?: SavedFileLocation;
    request?: string;
    transfer?: SavedFileLocation;
    rearm?: SavedFileLocation;
}

export interface StepProps {
    roles: Roles;
    reserve: ReturnType<typeof useReserve>;
}

// Whether this computer can wait for the main one as its reserve.
export const mayRelay = ({ coordinator, failover: { reserve, retired } }: Roles) =>
    !coordinator && !retired && (reserve === 'prepared' || reserve === 'paired');

// The steps in which the coordinator's role goes to the reserve and comes back. The program says which are possible, and
// after each step, done or failed, it is asked how things stand.
export function useReserve({ run, change }: Coordination, surroundings: Surroundings) {
    const { address, onLeave, leadToCoordinator } = surroundings;
    const invoke = useWorkspaceInvoker();
    const [brought, setBrought] = useState<Brought>({});
    const bring = (news: Brought) => setBrought((known) => ({ ...known, ...news }));

    // The form of such a step goes, and the next step begins elsewhere.
    async function move(...step: Parameters<typeof change>) {
        const isDone = await change(...step);
        if (isDone) leadToCoordinator();
        return isDone;
    }

    return {
        address,
        brought,

        prepare: (file: File) =>
            move(['Загружаем копию координатора…', 'Не удалось загрузить копию координатора.'], async () => {
                await invoke('prepare_desktop_draw_lan_reserve', await readFileBytes(file));
            }),

        check: () =>
            change(['Проверяем состояние резерва…', 'Не удалось проверить состояние резерва.'], async () => {
                await invoke('get_desktop_draw_lan_failover_state');
            }),

        startRelay: () =>
            move(['Запускаем приём на резерве…', 'Не удалось запустить приём на резерве.'], async () => {
                await invoke('start_desktop_draw_lan_relay', { address });
            }),

        // Asks before orders go that the reserve lacks.
        startProtected: (reserve: DrawLanAccess, replaceOrders: boolean, onAsk: (changes?: DrawLanChanges) => void) =>
            move(
                [
                    'Подключаем основной компьютер к резерву…',
                    (rejection) => {
                        if (asksToReplaceOrders(rejection)) onAsk(rejection.changes);
                        return readErrorMessage(rejection, 'Не удалось подключить основной компьютер к резерву.');
                    },
                ],
                async () => {
                    const [reserveAddress, reserveCode] = [reserve.address, reserve.code];
                    const started = { address, reserveAddress, reserveCode, replaceOrders };
                    await invoke('start_desktop_draw_lan_protected', started);
                },
            ),

        promote: (isMain: boolean) =>
            move(
                [
                    'Переключаем координатор на этот компьютер…',
                    isMain
                        ? 'Не удалось запустить основной координатор.'
                        : 'Не удалось активировать резервный координатор.',
                ],
                async () => {
                    const started = { address, isolatedConfirmed: true };
                    await invoke('promote_desktop_draw_lan_reserve', started);
                },
            ),

        saveJournal: () =>
            run(['Сохраняем копию журнала резерва…', 'Не удалось сохранить копию журнала резерва.'], async () =>
                bring({ journal: await invoke('save_desktop_draw_lan_reserve_backup') }),
            ),

        openFolder: () =>
            run(['Открываем папку копий…', 'Не удалось открыть папку копий.'], async () => {
                await invoke('open_desktop_backup_folder');
            }),

        restoreJournal: (file: File) =>
            move(['Восстанавливаем журнал резерва…', 'Не удалось восстановить журнал резерва.'], async () => {
                const headers = { 'x-trevalon-isolated': 'yes' };
                const journal = await readFileBytes(file);
                const restored = await invoke('restore_desktop_draw_lan_reserve_backup', journal, { headers });
                onLeave();
                bring({ request: undefined, rearm: undefined });
                return restored.protectedPrimary
                    ? 'Журнал резерва восстановлен. Можно запустить основной координатор.'
                    : 'Журнал резерва восстановлен. Можно запустить резервный координатор.';
            }),

        requestReturn: () =>
            change(['Создаём запрос возврата…', 'Не удалось создать запрос возврата.'], async () =>
                bring({ request: await invoke('request_desktop_draw_lan_return') }),
            ),

        releaseReturn: (request: string) =>
            change(['Фиксируем журнал и сохраняем файл передачи…', 'Не удалось сохранить файл передачи.'], async () => {
                bring({ transfer: await invoke('release_desktop_draw_lan_return', { request, confirmed: true }) });
                onLeave();
            }),

        receiveReturn: (file: File) =>
            move(['Принимаем журнал координатора…', 'Не удалось принять журнал координатора.'], async () => {
                await invoke('receive_desktop_draw_lan_return', await readFileBytes(file));
                onLeave();
                bring({ request: undefined, rearm: undefined });
                return 'Роль возвращена. Можно запустить основной координатор или повторно подготовить резерв.';
            }),

        saveRearm: () =>
            change(
                ['Сохраняем файл повторной подготовки…', 'Не удалось сохранить файл повторной подготовки.'],
                async () => bring({ rearm: await invoke('save_desktop_draw_lan_rearm') }),
            ),

        receiveRearm: async (file: File) => {
            let retired = false;
            const received = await change(
                ['Готовим резерв к повторному подключению…', 'Не удалось повторно подготовить резерв.'],
                async () => {
                    ({ retired } = await invoke('receive_desktop_draw_lan_rearm', await readFileBytes(file)));
                    if (retired) {
                        return 'Этот файл относится к завершённой привязке. Загрузите новый файл с основного компьютера.';
                    }
                    onLeave();
                    bring({ journal: undefined, transfer: undefined });
                    return 'Резерв подготовлен. Укажите адрес этого компьютера и запустите приём.';
                },
            );
            if (received && !retired) leadToCoordinator();
        },
    };
}
