import { useEffect, useId, useState, type FormEvent } from 'react';
import { asTyped, formatDecimal, toThousandths } from '../base/decimals';
import { Alert } from '../base/Alert';
import { useBusy } from '../client/busy';
import { readErrorCode, readErrorMessage } from '../client/errors';
import type { JumpingSetup, ResultsView } from '../client/records';
import { ActionProblem, ActionStatus } from '../client/useAction';
import { useWorkspaceAction } from '../client/workspace';
import { Choice } from '../controls/Choice';
import { countPhases, readDecimal, WrongValue } from '../protocols/protocolInput';
import { DecimalInput } from './NumberInputs';
import type { FormTexts, Texts } from './useFormTexts';

interface Props {
    state: ResultsView;
    norms: FormTexts<JumpingSetup>;
    fixed: boolean; // by the first result that was saved
    // Replaces the norms of this revision, and answers the new ones.
    configure: (
        revision: number,
        timing: JumpingSetup['timing'],
        timeAllowed: string[],
    ) => Promise<JumpingSetup | null>;
    refresh: () => Promise<void>;
}

// The time norms of a show-jumping program. They open the entry of results, and the first result fixes them.
export function JumpingTimeNormsForm({ state, norms, fixed, configure, refresh }: Props) {
    const busy = useBusy();
    const { profile, jumpingSetup: setup } = state;
    const id = useId();
    const action = useWorkspaceAction();
    const [outdated, setOutdated] = useState(false);
    const texts = fixed ? showNorms(setup) : norms.texts;
    const fieldOf = (name: string) => ({
        ...action.field(id + name),
        name,
        value: texts.get(name) ?? '',
        onChange: ({ target }: { target: { value: string } }) => {
            norms.type(name, target.value);
            action.setProblem(null);
        },
    });

    // From then on the fields show the norms that hold, and no longer what was wrong.
    useEffect(() => {
        if (fixed) action.setProblem(null);
    }, [fixed]);

    function explain(rejection: unknown) {
        const code = readErrorCode(rejection);
        setOutdated(code === 'results_stale' || code === 'results_setup_locked');
        return readErrorMessage(rejection, 'Не удалось сохранить нормы времени.');
    }

    function submit(event: FormEvent<HTMLFormElement>) {
        event.preventDefault();
        if (busy || outdated || fixed) return;
        try {
            const { timing, timeAllowed } = readNorms(texts, profile.phaseCount);
            void action.run({ status: 'Сохраняем нормы времени…', failure: explain }, async () =>
                norms.settle(await configure(norms.base?.revision ?? 0, timing, timeAllowed), texts),
            );
        } catch (wrong) {
            const { field, message } = wrong as WrongValue;
            action.setProblem({ text: message, field: id + field });
        }
    }

    function load() {
        const texts = { status: 'Загружаем нормы времени…', failure: () => 'Не удалось обновить нормы времени.' };
        void action.run(texts, async () => {
            await refresh();
            norms.drop();
            setOutdated(false);
        });
    }

    return (
        <form className="card results-form" noValidate aria-labelledby={`${id}title`} onSubmit={submit}>
            <h3 id={`${id}title`}>Нормы времени конкура</h3>
            {!setup && (
                <p>Введите способ хронометража и нормы по измеренному маршруту, чтобы открыть ввод результатов.</p>
            )}
            {fixed && <p>Нормы закреплены первой сохранённой редакцией протокола.</p>}
            {fixed && norms.isTyped && <OverruledNorms norms={norms} />}
            <fieldset className="results-fields" disabled={busy || outdated || fixed}>
                <legend>Настройки маршрута</legend>
                <Choice
                    {...fieldOf('timing')}
                    label="Способ хронометража"
                    empty="Выберите способ"
                    options={{ electronic: 'Электронный', hand: 'Ручной' }}
                    required
                />
                {countPhases(profile.phaseCount).map((phase) => (
                    <label key={phase}>
                        {profile.phaseCount === 1 ? 'Норма времени маршрута, с' : `Норма времени фазы ${phase + 1}, с`}
                        <DecimalInput {...fieldOf(`norm:${phase}`)} required />
                    </label>
                ))}
            </fieldset>
            {setup && (
                <p className="muted">Предельное время по фазам · {setup.timeLimits.map(formatDecimal).join(' / ')} с</p>
            )}
            <ActionProblem action={action} />
            <ActionStatus action={action} />
            {!fixed &&
                (outdated ? (
                    <button type="button" name="norms" disabled={busy} onClick={load}>
                        Загрузить актуальные нормы
                    </button>
                ) : (
                    <button type="submit" name="norms" disabled={busy}>
                        Сохранить нормы
                    </button>
                ))}
        </form>
    );
}

// Another protocol was saved before the norms that are typed here.
export const OverruledNorms = ({ norms }: Pick<Props, 'norms'>) => (
    <div className="draw-controls">
        <Alert>Введённые вами нормы времени не сохранены. Действуют нормы, закреплённые первым протоколом.</Alert>
        <button type="button" className="button-secondary" onClick={norms.drop}>
            Понятно
        </button>
    </div>
);

// The first protocol would fix the norms that were saved before.
export const UnsavedNorms = ({ onShow }: { onShow: () => void }) => (
    <div className="draw-controls">
        <Alert>Введённые нормы времени не сохранены. Сохраните их до первого протокола.</Alert>
        <button type="button" className="button-secondary" onClick={onShow}>
            Перейти к нормам времени
        </button>
    </div>
);

export const showNorms = (setup: JumpingSetup | null) =>
    new Map([
        ['timing', setup?.timing ?? ''],
        ...(setup?.timeAllowed ?? []).map((norm, phase) => [`norm:${phase}`, asTyped(norm)!] as const),
    ]);

function readNorms(values: Texts, phaseCount: number) {
    const timing = values.get('timing');
    if (timing !== 'electronic' && timing !== 'hand') throw new WrongValue('timing', 'Выберите способ хронометража.');
    const timeAllowed = countPhases(phaseCount).map((phase) => {
        const field = `norm:${phase}`;
        const label = `Норма фазы ${phase + 1}`;
        const norm = readDecimal(values, field, label);
        if (!norm) throw new WrongValue(field, 'Введите измеренную норму времени каждой фазы.');
        if (toThousandths(norm) === 0)
            throw new WrongValue(field, `${label}. Норма времени должна быть положительной.`);
        return norm;
    });
    return { timing, timeAllowed } as const;
}
