import { useEffect, useId, useState } from 'react';
import { isInvitationCode } from '../base/codes';
import { Alert } from '../base/Alert';
import { intoView } from '../base/focus';
import { useBusy } from '../client/busy';
import { codedError } from '../client/errors';
import { askPatiently } from '../client/patience';
import type { ManagedLanInviteCode } from '../client/records';
import { ActionProblem } from '../client/useAction';
import { useWorkspaceAction, useWorkspaceInvoker } from '../client/workspace';
import { useCopying } from '../controls/useCopying';
import type { LanAccess } from '../coordination/useOfficeRole';
import { Moment } from './ManagedAccess';

interface Props {
    access: LanAccess;
    visible: boolean;
}

// The permit with which a copy on loan takes part in the start order of the office, and the invitation for a second computer.
export function LanAccessPanel({ access, visible }: Props) {
    const invoke = useWorkspaceInvoker();
    const action = useWorkspaceAction();
    const [invitation, setInvitation] = useState<ManagedLanInviteCode | null>(null);
    const [justRenewed, setJustRenewed] = useState(false);
    const titleId = useId();

    // Nobody reads the code over the operator's shoulder once another section was shown.
    useEffect(() => {
        if (!visible) setInvitation(null);
    }, [visible]);

    function run(status: string, failure: string, steps: () => Promise<void>) {
        setInvitation(null);
        setJustRenewed(false);
        void action.run({ status, failure }, steps);
    }

    const invite = () =>
        run(
            'Подготавливаем приглашение…',
            'Не удалось подготовить приглашение. Проверьте подключение и вход в кабинет.',
            async () => {
                const created = await invoke('create_managed_lan_invite');
                if (!isInvitationCode(created.code) || !Number.isFinite(created.expiresAt))
                    throw codedError('unexpected_answer');
                setInvitation(created);
                access.replace(await askPatiently('workspace_busy', () => invoke('get_managed_lan_state')));
            },
        );

    const renew = () =>
        run(
            'Обновляем допуск…',
            'Не удалось обновить допуск. Проверьте интернет и подтвердите второй фактор в своём веб-кабинете.',
            async () => {
                const permit = await invoke('refresh_managed_lan_permit');
                access.replace(permit);
                setJustRenewed(permit.ready);
            },
        );

    const permit = access.failure ? null : access.value;
    const mayInvite = permit && !permit.canRefresh && (!permit.ready || permit.canCoordinate);
    const busy = useBusy();
    return (
        <section className="card roster-program draw-controls" aria-labelledby={titleId}>
            <h3 id={titleId}>Допуск к локальному обмену</h3>
            {permit?.ready && (
                <p role="status">
                    {justRenewed && 'Допуск обновлён. '}
                    {permit.canCoordinate
                        ? 'Этот компьютер готов к обмену стартами по локальной сети.'
                        : 'Этот компьютер подключён к обмену по приглашению координатора.'}
                </p>
            )}
            {mayInvite && (
                <>
                    <p>
                        Передайте приглашение оператору второго компьютера. Оно даёт доступ к той же выгрузке через его
                        учётную запись.
                    </p>
                    <button type="button" className="button-secondary" disabled={busy} onClick={invite}>
                        {action.status ?? 'Создать приглашение для локальной сети'}
                    </button>
                </>
            )}
            {permit?.canRefresh && (
                <>
                    <p>
                        После продления автономного доступа или смены оператора обновите допуск в этой же копии. Для
                        этого нужны интернет и вход в свой веб-кабинет с подтверждённым вторым фактором.
                    </p>
                    <button type="button" className="button-secondary" disabled={busy} onClick={renew}>
                        {action.status ?? 'Обновить допуск к локальному обмену'}
                    </button>
                </>
            )}
            {(action.problem || access.failure) && (
                <button
                    type="button"
                    className="button-secondary"
                    disabled={busy}
                    onClick={() => {
                        action.setProblem(null);
                        access.reload();
                    }}
                >
                    Проверить готовность
                </button>
            )}
            {mayInvite && invitation && <Invitation key={invitation.code} invitation={invitation} />}
            <ActionProblem action={action} />
            {!action.problem && access.failure && <Alert>{access.failure.text}</Alert>}
        </section>
    );
}

function Invitation({ invitation }: { invitation: ManagedLanInviteCode }) {
    const { input, notice, copy } = useCopying('Код приглашения скопирован.');
    return (
        <div className="draw-controls" ref={intoView}>
            <label>
                Код приглашения
                <input
                    ref={input}
                    readOnly
                    autoComplete="off"
                    spellCheck={false}
                    value={invitation.code}
                    onFocus={(event) => event.target.select()}
                />
            </label>
            <p>
                Приглашение действует до <Moment seconds={invitation.expiresAt} />.
            </p>
            <button type="button" className="button-secondary" disabled={useBusy()} onClick={copy}>
                Скопировать код приглашения
            </button>
            {notice && <p role="status">{notice}</p>}
        </div>
    );
}
