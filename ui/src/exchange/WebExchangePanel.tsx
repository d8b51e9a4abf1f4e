import { useState, type FormEvent } from 'react';
import { siteOf } from '../base/addresses';
import { useBusy } from '../client/busy';
import { CodeInput } from '../controls/CodeInput';
import { ExchangePanel } from './ExchangePanel';
import type { WebExchange } from './useWebExchange';

interface Props {
    web: WebExchange;
    exportId: string;
    timezone: string;
}

// Joins this computer to others that it can't reach, through the organiser's web service.
export function WebExchangePanel({ web, exportId, timezone }: Props) {
    const [origin, setOrigin] = useState('');
    const [token, setToken] = useState('');
    const disabled = useBusy() || !web.status;

    function connect(event: FormEvent, start: (step: () => Promise<void>) => void) {
        event.preventDefault();
        const connection = { origin: siteOf(origin.trim()), token: token.trim() };
        if (!connection.origin || !connection.token) return;
        setToken(''); // a secret, which works only once here
        start(() => web.start(connection));
    }

    return (
        <ExchangePanel
            exchange={web}
            hint={
                'Получите временный код в веб-кабинете соревнования. ' +
                'Обмен продолжится автоматически при восстановлении интернета.'
            }
            timezone={timezone}
            stop={{
                label: 'Остановить обмен с вебом',
                failure: () => 'Не удалось остановить обмен. Повторите попытку.',
                step: web.stop,
            }}
        >
            {(_, start) => (
                <>
                    <ExportId exportId={exportId} />
                    <form
                        className="draw-controls"
                        onSubmit={(event) =>
                            connect(event, (step) =>
                                start(
                                    () => 'Не удалось включить обмен. Проверьте адрес HTTPS и код подключения.',
                                    step,
                                ),
                            )
                        }
                    >
                        <label>
                            Адрес веб-кабинета HTTPS
                            <input
                                type="url"
                                placeholder="https://trevalon.invalid"
                                autoComplete="off"
                                spellCheck={false}
                                required
                                disabled={disabled}
                                value={origin}
                                onChange={(event) => setOrigin(event.target.value)}
                            />
                        </label>
                        <label>
                            Код подключения из веб-кабинета
                            <CodeInput
                                maxLength={51}
                                disabled={disabled}
                                value={token}
                                onChange={(event) => setToken(event.target.value)}
                            />
                        </label>
                        <button disabled={disabled}>Подключить веб-обмен</button>
                    </form>
                </>
            )}
        </ExchangePanel>
    );
}

// By which the web service knows the roster.
function ExportId({ exportId }: { exportId: string }) {
    const [outcome, setOutcome] = useState<string>();

    async function copy() {
        try {
            await navigator.clipboard.writeText(exportId);
            setOutcome('Идентификатор скопирован.');
        } catch {
            setOutcome('Выделите идентификатор и скопируйте вручную.');
        }
    }

    return (
        <>
            <p>
                Идентификатор выгрузки для веб-кабинета · <code>{exportId}</code>
            </p>
            <button type="button" className="button-secondary" onClick={copy}>
                Скопировать идентификатор выгрузки
            </button>
            {outcome && <p role="status">{outcome}</p>}
        </>
    );
}
