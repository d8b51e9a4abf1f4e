import { useRef, type ReactNode } from 'react';
import { formatTimezone } from '../base/times';
import { useLaterFocus } from '../base/focus';
import { useBusy } from '../client/busy';
import type { DrawList, DrawRow, Roster, RosterProgram } from '../client/records';
import { addBreak, beginManualOrder, type BreakTexts, type OrderTexts } from '../lists/orderTexts';
import { ManualOrder } from './ManualOrder';

interface Props {
    roster: Roster;
    program: RosterProgram;
    rows: DrawRow[];
    texts: OrderTexts;
    onType: (changed: Partial<OrderTexts>) => void;
    gapsFixed: boolean; // by the saved order
    manualOrder: string[] | null; // null: the program draws
    onManualOrderChange: (order: string[] | null) => void;
    knownList: DrawList | null; // where an order set by hand begins
    submitId: string;
    status?: string; // of the preview that is being made
    onSubmit: () => void;
    children: ReactNode; // stands above the buttons
}

// Prepares a start order: drawn by the program under the given gaps, or set by hand.
export function OrderForm(props: Props) {
    const { roster, program, rows, texts, onType, gapsFixed, manualOrder, onManualOrderChange } = props;
    const { knownList, submitId, status, onSubmit, children } = props;
    const disabled = useBusy() || rows.length === 0;
    const form = useRef<HTMLFormElement>(null);
    const focusLater = useLaterFocus();
    const focusFirst = (selector: string) => focusLater(() => form.current?.querySelector(selector));
    const changeBreak = (id: number, changed: Partial<BreakTexts>) =>
        onType({ breaks: texts.breaks.map((pause) => (pause.id === id ? { ...pause, ...changed } : pause)) });

    return (
        <form
            ref={form}
            className="card roster-program draw-controls"
            onSubmit={(event) => {
                event.preventDefault();
                onSubmit();
            }}
        >
            <h4>Подготовка порядка стартов</h4>
            <fieldset className="draw-fields" disabled={disabled}>
                <legend>Минимум других стартов между выходами</legend>
                <NumberField
                    label="Для одного всадника"
                    range={[0, 65535]}
                    readOnly={gapsFixed}
                    value={texts.riderGap}
                    onChange={(riderGap) => onType({ riderGap })}
                />
                <NumberField
                    label="Для одной лошади"
                    range={[0, 65535]}
                    readOnly={gapsFixed}
                    value={texts.horseGap}
                    onChange={(horseGap) => onType({ horseGap })}
                />
                <p className="muted">
                    {gapsFixed
                        ? 'При ручной правке действуют интервалы сохранённой редакции.'
                        : 'Ноль означает отсутствие ограничения.'}
                </p>
            </fieldset>
            {program.discipline === 'dressage' && (
                <fieldset className="draw-fields" disabled={disabled}>
                    <legend>Расписание · {formatTimezone(roster.competition.timezone)}</legend>
                    <label>
                        Время первого старта
                        <input
                            type="time"
                            step={1}
                            required
                            value={texts.startTime}
                            onChange={(event) => onType({ startTime: event.target.value })}
                        />
                    </label>
                    <NumberField
                        label={'Длительность одного выступления, с'}
                        range={[1, 86400]}
                        value={texts.durationSeconds}
                        onChange={(durationSeconds) => onType({ durationSeconds })}
                    />
                    {rows.length > 1 && (
                        <div className="draw-breaks">
                            {texts.breaks.map(({ id, afterPosition, durationSeconds }, i) => (
                                <div key={id} className="draw-break">
                                    <NumberField
                                        label={`Перерыв ${i + 1} после старта`}
                                        range={[1, rows.length - 1]}
                                        value={afterPosition}
                                        onChange={(afterPosition) => changeBreak(id, { afterPosition })}
                                    />
                                    <NumberField
                                        label={`Длительность перерыва ${i + 1}, с`}
                                        range={[1, 86400]}
                                        value={durationSeconds}
                                        onChange={(durationSeconds) => changeBreak(id, { durationSeconds })}
                                    />
                                    <button
                                        type="button"
                                        className="button-secondary"
                                        aria-label={`Убрать перерыв ${i + 1}`}
                                        onClick={() => {
                                            onType({ breaks: texts.breaks.filter((pause) => pause.id !== id) });
                                            focusFirst('.draw-breaks > button');
                                        }}
                                    >
                                        Убрать
                                    </button>
                                </div>
                            ))}
                            <button
                                type="button"
                                className="button-secondary"
                                disabled={texts.breaks.length >= rows.length - 1}
                                onClick={() => {
                                    onType({ breaks: addBreak(texts.breaks) });
                                    focusFirst('.draw-break:nth-last-child(2) input');
                                }}
                            >
                                Добавить перерыв
                            </button>
                        </div>
                    )}
                </fieldset>
            )}
            {manualOrder && (
                <ManualOrder order={manualOrder} onChange={onManualOrderChange} rows={rows} entries={roster.entries} />
            )}
            {children}
            <div className="draw-actions">
                <button id={submitId} disabled={disabled}>
                    {status ?? (manualOrder ? 'Проверить ручной порядок' : 'Предпросмотр жеребьёвки')}
                </button>
                {(manualOrder || knownList) && (
                    <button
                        type="button"
                        className="button-secondary"
                        disabled={disabled}
                        onClick={() => {
                            onManualOrderChange(manualOrder ? null : beginManualOrder(knownList!, rows));
                            if (!manualOrder) focusFirst('.draw-reorder input');
                        }}
                    >
                        {manualOrder ? 'Вернуться к жеребьёвке' : 'Ручная перестановка'}
                    </button>
                )}
            </div>
        </form>
    );
}

interface NumberFieldProps {
    label: string;
    range: [number, number];
    readOnly?: boolean;
    value: string;
    onChange: (value: string) => void;
}

const NumberField = ({ label, range: [min, max], onChange, ...input }: NumberFieldProps) => (
    <label>
        {label}
        <input
            type="number"
            min={min}
            max={max}
            step={1}
            required
            {...input}
            onChange={(event) => onChange(event.target.value)}
        />
    </label>
);
