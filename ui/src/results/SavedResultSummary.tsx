import { formatDecimal } from '../base/decimals';
import type { SavedResult } from '../client/records';

// A performance's result in a few words.
export function resultStatusLabel(record: SavedResult | null): string {
    if (!record) return 'Оценки ещё не внесены';
    if (!record.summary) return 'Черновик';
    const { status, finalPercentage, totalFaults } = record.summary;
    if (status === 'eliminated') return 'Исключён';
    if (status === 'withdrawn') return 'Снят';
    if (finalPercentage !== null) return `${formatDecimal(finalPercentage)} %`;
    if (totalFaults !== null) return `${formatDecimal(totalFaults)} штрафных балла`;
    return 'Рассчитан';
}

export function SavedResultSummary({ record }: { record: SavedResult }) {
    const { summary, operatorName, reason, paperConfirmed } = record;
    return (
        <div className="saved-result-summary">
            <p>
                <strong>{resultStatusLabel(record)}</strong> · Редакция {record.revision}
            </p>
            {summary?.meanScore && (
                <p>
                    Средний балл {formatDecimal(summary.meanScore)} из {formatDecimal(summary.maxMeanScore)}
                </p>
            )}
            {summary?.medianPercentage && <p>Серединный результат {formatDecimal(summary.medianPercentage)} %</p>}
            {summary?.rankingTime && <p>Время для определения места {formatDecimal(summary.rankingTime)} с</p>}
            {operatorName && (
                <p>
                    {paperConfirmed ? 'Перенос бумажного решения отметил' : 'Оператор'} {operatorName}
                </p>
            )}
            {reason && <p>Причина исправления · {reason}</p>}
        </div>
    );
}
