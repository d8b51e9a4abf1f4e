import { useBusy } from '../client/busy';
import { invokeCommand } from '../client/invoke';
import type { Competitions, Selection } from '../competition/useCompetitions';
import { ManagedRestoreForm } from '../managed/ManagedRestoreForm';
import { OperatorCodeForm } from '../managed/OperatorCodeForm';
import { describeDates, operatorCopyLabel } from './copies';
import { enter, isSame } from './selection';

interface Props {
    competitions: Competitions;
    mayRenew: boolean; // somebody is signed in, with the second factor passed
    onLogin: () => void;
    onToggle: (form: Selection) => void;
}

const options = [
    ['managedRenew', 'Обновить доступ'],
    ['managedResume', 'Возобновить приём'],
    ['managedRestore', 'Восстановить управляемую копию'],
] as const;

// The copies that the account prepared on this computer, other than the open one.
export function ManagedCopies({ competitions, mayRenew, onLogin, onToggle }: Props) {
    const { managed, dates, workspace, selection } = competitions;
    const busy = useBusy();
    const closed = (managed.value ?? []).filter(({ id }) => id !== workspace?.slotId);
    if (closed.length === 0) return null;
    return (
        <ul className="desktop-app-local-list" aria-label="Соревнования, подготовленные по аккаунту">
            {closed.map(({ id, unavailable }) => {
                const isShown = (kind: NonNullable<Selection>['kind']) =>
                    !workspace && isSame({ kind, slotId: id }, selection);
                const offered = options.filter(([kind]) => !unavailable || kind === 'managedRestore');
                const form = !workspace && selection?.slotId === id ? selection.kind : null;
                return (
                    <li key={id} className="desktop-app-event">
                        <div className="desktop-app-local-row">
                            <div>
                                <h3>{operatorCopyLabel(id)}</h3>
                                <p>{unavailable ? 'Копия недоступна' : 'Подготовлено по аккаунту'}</p>
                                {!unavailable && <p>{describeDates(dates, id)}</p>}
                            </div>
                            <button
                                type="button"
                                className="button-secondary"
                                aria-expanded={isShown('managedOpen')}
                                disabled={busy || workspace !== null || unavailable}
                                onClick={() => onToggle({ kind: 'managedOpen', slotId: id })}
                            >
                                {isShown('managedOpen') ? 'Скрыть ввод кода' : 'Открыть по коду оператора'}
                            </button>
                        </div>
                        {!workspace && (
                            <details
                                className="desktop-app-copy-options"
                                open={options.some(([kind]) => isShown(kind)) || undefined}
                            >
                                <summary>Ещё</summary>
                                <div className="desktop-app-add-actions">
                                    {offered.map(([kind, label]) => (
                                        <button
                                            key={kind}
                                            type="button"
                                            className="button-secondary"
                                            aria-expanded={isShown(kind)}
                                            disabled={busy}
                                            onClick={() => onToggle({ kind, slotId: id })}
                                        >
                                            {label}
                                        </button>
                                    ))}
                                </div>
                            </details>
                        )}
                        {form && (
                            <div key={form} className="desktop-app-copy-form" ref={enter}>
                                <CopyForm {...{ form, id, competitions, mayRenew, onLogin }} />
                            </div>
                        )}
                    </li>
                );
            })}
        </ul>
    );
}

type FormProps = Omit<Props, 'onToggle'> & { form: NonNullable<Selection>['kind']; id: string };

function CopyForm({ form, id, competitions, mayRenew, onLogin }: FormProps) {
    const busy = useBusy();
    if (form === 'managedOpen') {
        return (
            <OperatorCodeForm
                label="Открыть состав"
                fallback="Не удалось открыть копию. Проверьте личный код оператора или обновите доступ через кабинет."
                onSubmit={(operatorCode) =>
                    competitions.open(() => invokeCommand('open_managed_workspace', { slotId: id, operatorCode }))
                }
            />
        );
    }
    if (form === 'managedRestore') {
        return (
            <ManagedRestoreForm
                slotId={id}
                runOperation={competitions.runLocalOperation}
                onRestored={(receipt) => competitions.replaceManaged(id, receipt.slotId)}
                onCancel={() => competitions.setSelection(null)}
            />
        );
    }
    if (!mayRenew) {
        return (
            <>
                <p>
                    {form === 'managedRenew'
                        ? 'Войдите в кабинет, подтвердите второй фактор и вернитесь к этой копии, чтобы обновить доступ.'
                        : 'Преемнику нужно войти в кабинет и подтвердить второй фактор.'}
                </p>
                <button type="button" disabled={busy} onClick={onLogin}>
                    Открыть кабинет
                </button>
            </>
        );
    }
    if (form === 'managedRenew') {
        return (
            <OperatorCodeForm
                label="Проверить и обновить доступ"
                failures={{
                    managed_grant_expired:
                        'Новое разрешение уже истекло. Проверьте дату и время на этом компьютере и повторите.',
                }}
                fallback="Не удалось обновить разрешение. Проверьте подключение и право на соревнование."
                onSubmit={(operatorCode) =>
                    competitions.receiveAccess(() =>
                        invokeCommand('renew_managed_workspace', { slotId: id, operatorCode }),
                    )
                }
            />
        );
    }
    return (
        <OperatorCodeForm
            allowNew
            previousCode
            label="Возобновить передачу"
            hint="Если связь оборвалась при передаче, войдите под аккаунтом преемника и введите код прежнего оператора этой копии."
            failures={{
                managed_operator_code_invalid: 'Не удалось подтвердить коды. Проверьте код прежнего оператора и свой.',
            }}
            fallback="Не удалось завершить передачу. Проверьте прежний код, подключение и право аккаунта преемника."
            onSubmit={(operatorCode, previousOperatorCode) =>
                competitions.receiveAccess(() =>
                    invokeCommand('resume_managed_workspace_handoff', {
                        slotId: id,
                        previousOperatorCode: previousOperatorCode!,
                        operatorCode,
                    }),
                )
            }
        />
    );
}
