import { act, render, screen } from '@testing-library/react';
import { useState } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { WorkspaceInvokerProvider } from '../src/client/workspace';
import { OfficeProvider } from '../src/coordination/Office';
import { ManagedExchangePage } from '../src/exchange/ManagedExchangePage';
import type { ScoreDiscipline } from '../src/exchange/reconciliation';
import { refuse, roster, startProgram } from './support/program';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const completed = (received: number) => ({ received, completedAt: Date.parse('2026-05-31T09:05:00Z') });
const wait = (seconds: number) => act(() => vi.advanceTimersByTimeAsync(seconds * 1000));
const press = (name: string) =>
    act(async () => {
        screen.getByRole('button', { name }).click();
        await vi.advanceTimersByTimeAsync(0);
    });

function show(commands: Parameters<typeof startProgram>[0]) {
    const program = startProgram({ desktop_score_sync_status: () => ({ operationCount: 0, cells: [] }), ...commands });
    const onReceived = vi.fn();
    function Page() {
        const [pending, setPending] = useState<ScoreDiscipline | null>(null);
        return (
            <ManagedExchangePage
                roster={roster}
                access={{
                    value: null,
                    loading: false,
                    failure: null,
                    reload: () => {},
                    refresh: async () => null,
                    replace: () => {},
                }}
                visible
                deferred={false}
                pending={pending}
                onPendingChange={setPending}
                onReceived={onReceived}
            />
        );
    }
    render(
        <WorkspaceInvokerProvider epoch="now">
            <OfficeProvider roster={roster} role={null}>
                <Page />
            </OfficeProvider>
        </WorkspaceInvokerProvider>,
    );
    return {
        program,
        onReceived,
        disciplines: () =>
            program
                .named('exchange_managed_scores_automatically')
                .map(({ args }) => args.discipline[0])
                .join(''),
    };
}

test('a copy exchanges by itself, more seldom without the service, until something is wrong', async () => {
    const { program, onReceived, disciplines } = show({
        exchange_managed_scores_automatically: ({ discipline }) => completed(discipline === 'jumping' ? 2 : 0),
    });
    await press('Включить автоматическую сверку');
    expect(disciplines()).toBe('dj');
    expect(onReceived.mock.calls).toEqual([['jumping']]);
    expect(screen.getByText(/^Сверка включена\. Последняя успешная сверка: 31\.05\.2026, \d\d:05\.$/)).toBeTruthy();
    await wait(29);
    expect(disciplines()).toBe('dj');

    program.commands.exchange_managed_scores_automatically = () => refuse('managed_access_unavailable');
    await wait(1);
    for (const [seconds, count] of [
        [30, 4],
        [60, 5],
        [120, 6],
        [119, 6],
        [1, 7],
    ] as const) {
        await wait(seconds);
        expect(disciplines()).toHaveLength(count);
    }
    await wait(40);
    await act(async () => void window.dispatchEvent(new Event('online')));
    await wait(0);
    expect(disciplines()).toHaveLength(8);

    program.commands.exchange_managed_scores_automatically = () => refuse('managed_grant_expired');
    await wait(120);
    expect(screen.getByRole('alert').textContent).toBe(
        'Автоматическая сверка остановлена. Срок автономного доступа истёк. Обновите разрешение для этой копии.',
    );
    await wait(600);
    expect(disciplines()).toHaveLength(9);
});

test('a stop outlived by its request says so, and a new start waits for that request', async () => {
    const answers: ((result: ReturnType<typeof completed>) => void)[] = [];
    const { disciplines } = show({
        exchange_managed_scores_automatically: () => new Promise((resolve) => answers.push(resolve)),
    });
    await press('Включить автоматическую сверку');
    await press('Остановить автоматическую сверку');
    expect(screen.getByText('Сверка остановлена. Начатый запрос ещё может завершиться.')).toBeTruthy();
    await press('Включить автоматическую сверку');
    await wait(60);
    expect(disciplines()).toBe('d');
    await act(async () => answers[0]!(completed(0)));
    await wait(0);
    expect(disciplines()).toBe('dd');
});

test('one discipline is exchanged by hand while the others wait', async () => {
    let finish = (_: ReturnType<typeof completed>) => {};
    const { program, onReceived, disciplines } = show({
        exchange_managed_dressage_scores: () => new Promise((resolve) => (finish = resolve)),
        exchange_managed_jumping_scores: () => refuse('jumping_sync_stale'),
    });
    await press('Сверить оценки с сайтом');
    await press('Сверить оценки с сайтом');
    await press('Включить автоматическую сверку');
    expect(disciplines()).toBe('');
    expect(program.named('exchange_managed_dressage_scores')).toHaveLength(1);
    const other = screen.getByRole<HTMLButtonElement>('button', { name: 'Сверить протоколы конкура с сайтом' });
    expect(other.disabled).toBe(true);
    await act(async () => finish(completed(0)));
    expect(
        screen.getByText(/^Оценки сверены\. Новых операций с сайта нет\. Последняя сверка: 31\.05\.2026/),
    ).toBeTruthy();
    expect(onReceived.mock.calls).toEqual([['dressage']]);
    await press('Сверить протоколы конкура с сайтом');
    expect(screen.getByRole('alert').textContent).toMatch(/^Сайт ведёт обмен по другой версии/);
});
