import type { Competitions } from '../frame/useCompetitions';
import { LocalCompetitionList } from './LocalCompetitionList';
import './catalog.css';

interface Props {
    competitions: Competitions;
    onAccountCompetitions: () => void;
}

// The competitions saved on this computer, and the ways to add one.
export function CompetitionCatalog({ competitions, onAccountCompetitions }: Props) {
    const { storage, slots, notice } = competitions;
    return (
        <div className="desktop-account-local-content">
            {notice && (
                <p className="error" role="alert">
                    {notice}
                </p>
            )}
            {storage === 'loading' && <p role="status">Проверяем, какие данные сохранены на этом компьютере.</p>}
            {storage === 'unavailable' && (
                <div className="card">
                    <p className="error" role="alert">
                        Не удалось открыть локальное хранилище.
                    </p>
                    <button type="button" onClick={slots.reload}>
                        Повторить
                    </button>
                </div>
            )}
            {storage === 'ready' && (
                <LocalCompetitionList competitions={competitions} onAccountCompetitions={onAccountCompetitions} />
            )}
        </div>
    );
}
