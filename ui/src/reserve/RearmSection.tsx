import { useBusy } from '../client/busy';
import { FileStep } from './FileStep';
import { SavedCopy } from './SavedCopy';
import type { StepProps } from './useReserve';

// After the role has come back, the former reserve is called to service again.
export function RearmSection({ roles: { failover }, reserve }: StepProps) {
    const busy = useBusy();
    const { returned, rearming, retired } = failover;
    const { rearm } = reserve.brought;
    if (!returned && !rearming && !retired) return null;
    return (
        <fieldset className="draw-controls" disabled={busy}>
            <legend>Повторная подготовка резерва</legend>
            {returned || rearming ? (
                <>
                    <p className="muted">
                        {returned
                            ? 'Для работы с прежним резервом создайте зашифрованный файл с текущим журналом. После этого основной координатор запустится только с подготовленным резервом.'
                            : 'Для запуска укажите адрес и код приёма на резерве. Если резерв ещё не подготовлен, загрузите на нём файл повторной подготовки и запустите приём.'}
                    </p>
                    <button type="button" className="button-secondary" onClick={reserve.saveRearm}>
                        {rearming ? 'Сохранить файл подготовки повторно' : 'Создать файл повторной подготовки'}
                    </button>
                    {rearm && (
                        <SavedCopy
                            notice={`Сохранён файл повторной подготовки ${rearm.filename}.`}
                            file={rearm}
                            onOpenFolder={reserve.openFolder}
                        />
                    )}
                </>
            ) : (
                <FileStep
                    label="Файл с основного компьютера"
                    extension=".trevalon-lan-rearm"
                    button="Подготовить резерв повторно"
                    onSubmit={reserve.receiveRearm}
                />
            )}
        </fieldset>
    );
}
