interface Props {
    isOpen: boolean; // a competition
    hasSaved: boolean;
    onContinue: () => void;
}

// Beside the account: what can be done without it.
export const DeviceWorkCard = ({ isOpen, hasSaved, onContinue }: Props) => (
    <section className="card desktop-app-device" aria-labelledby="desktop-device-title">
        <h2 id="desktop-device-title">Работа на этом компьютере</h2>
        <p>
            {isOpen
                ? 'Состав открыт. Старты, результаты и копии доступны в рабочем соревновании.'
                : hasSaved
                  ? 'Откройте сохранённую копию в разделе «На компьютере».'
                  : 'Перейдите к соревнованиям, чтобы добавить файл состава или восстановить копию.'}
        </p>
        <button type="button" className="button-secondary" onClick={onContinue}>
            {isOpen ? 'Продолжить работу' : 'К соревнованиям'}
        </button>
    </section>
);
