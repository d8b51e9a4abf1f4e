import { useState } from 'react';
import { ConnectionForm } from './ConnectionForm';
import { useOffice } from './Office';

// Connects this computer to the coordinator, whose confirmed start lists it then shows.
export function ReceivingPanel() {
    const { own, connection } = useOffice();
    const [openAtFirst] = useState(connection !== null);
    return (
        <details className="card roster-program" open={openAtFirst}>
            <summary>Получение подтверждённых стартов</summary>
            {own ? (
                <p role="status">Координатор стартов работает на этом компьютере.</p>
            ) : (
                <div className="draw-controls">
                    <p className="muted">
                        Введите адрес и код координатора. При обрыве связи приложение продолжит показывать последний
                        полученный лист. После перезапуска координатора введите новый код.
                    </p>
                    <ConnectionForm />
                </div>
            )}
        </details>
    );
}
