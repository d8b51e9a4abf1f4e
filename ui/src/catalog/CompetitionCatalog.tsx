import type { Channel } from '../account/useAccount';
import { Alert } from '../base/Alert';
import { Busy, useBusy } from '../client/busy';
import { invokeCommand } from '../client/invoke';
import type { Competitions } from '../competition/useCompetitions';
import { InviteRedemptionPanel } from '../managed/InviteRedemptionPanel';
import { LocalCompetitionList } from './LocalCompetitionList';
import './catalog.css';

interface Props {
    competitions: Competitions;
    onAccountCompetitions: () => void;
    concealed: boolean; // the open competition may not be seen now
    channel: Channel | null; // of whoever is signed in, with the second factor passed
    accountBusy: boolean;
    onLogin: () => void;
}

// The competitions saved on this computer, and the ways to add one.
export function CompetitionCatalog(props: Props) {
    const { competitions, channel, accountBusy, onLogin } = props;
    const { storage, managed, workspace, notice, reloadLists } = competitions;
    const busy = useBusy();
    return (
        <div className="desktop-account-local-content">
            {notice && <Alert>{notice}</Alert>}
            {storage === 'loading' && <p role="status">Проверяем, какие данные сохранены на этом компьютере.</p>}
            {storage === 'unavailable' && (
                <div className="card">
                    <Alert>Не удалось открыть локальное хранилище.</Alert>
                    <button type="button" onClick={reloadLists}>
                        Повторить
                    </button>
                </div>
            )}
            {storage === 'ready' && <LocalCompetitionList {...props} mayRenew={channel !== null} />}
            {storage === 'ready' && !workspace && (
                <Busy value={busy || accountBusy}>
                    <InviteRedemptionPanel
                        key={channel}
                        authorized={channel !== null}
                        onLogin={onLogin}
                        onRedeem={(code, operatorCode) =>
                            competitions.receiveAccess(() =>
                                invokeCommand('redeem_managed_lan_invite', { channel: channel!, code, operatorCode }),
                            )
                        }
                    />
                </Busy>
            )}
            {storage === 'ready' && managed.failure && (
                <div className="card">
                    <Alert>Не удалось прочитать список копий, подготовленных по аккаунту.</Alert>
                    <button type="button" className="button-secondary" disabled={busy} onClick={reloadLists}>
                        Обновить список копий
                    </button>
                </div>
            )}
        </div>
    );
}
