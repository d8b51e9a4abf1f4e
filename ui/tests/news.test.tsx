import { act, render } from '@testing-library/react';
import type { Dispatch, ReactNode, SetStateAction } from 'react';
import { afterEach, expect, test, vi } from 'vitest';
import type { DrawList } from '../src/client/records';
import { WorkspaceInvokerProvider } from '../src/client/workspace';
import { useAccessWatch } from '../src/competition/useAccessWatch';
import { OfficeProvider } from '../src/coordination/Office';
import { useOfficeRole } from '../src/coordination/useOfficeRole';
import { ScoreExchange } from '../src/exchange/ScoreExchange';
import { firstDraw, refuse, roster, startProgram, stoppedLan, stoppedWeb } from './support/program';

// Hears of every update of a state, also of those for which React renders nothing.
const updated = vi.hoisted(() => vi.fn());
vi.mock('react', async (importActual) => {
    const react = await importActual<typeof import('react')>();
    const heard = new WeakMap<object, Dispatch<SetStateAction<unknown>>>();
    function useState(initial: unknown) {
        const [state, setState] = react.useState(initial);
        if (!heard.has(setState)) heard.set(setState, (next) => (updated(next), setState(next)));
        return [state, heard.get(setState)];
    }
    return { ...react, useState };
});

const access = { address: '10.0.0.1:47652', code: 'abcdefghijklmnopqrst_-' };
const list: DrawList = {
    source: 'manual',
    items: [{ performanceId: 'p1', position: 1, startNumber: '7', startsAt: null }],
    importedRevision: null,
    seed: null,
    uniform: null,
    finishesAt: null,
    coreVersion: null,
};

const ignore = () => {};

function Office() {
    const { role } = useOfficeRole('local', false);
    return (
        <OfficeProvider roster={roster} role={role}>
            <ScoreExchange roster={roster} enabled summarized onOpen={ignore}>
                {null}
            </ScoreExchange>
        </OfficeProvider>
    );
}

const ended = { epoch: 'now', access: { mode: 'working', checkedAt: 0, expiresAt: 0 } } as const;
function EndedLoan() {
    useAccessWatch(ended, false, ignore);
    return null;
}

afterEach(() => void vi.useRealTimers());

test.each<[string, ReactNode, Parameters<typeof startProgram>[0], string[]]>([
    [
        'a station',
        <Office />,
        { get_desktop_draw_lan_coordinator: () => access },
        ['get_desktop_score_lan', 'get_desktop_score_cloud', 'poll_desktop_draw_lan_confirmed'],
    ],
    [
        'a coordinator',
        <Office />,
        { get_desktop_draw_lan_status: () => ({ ...access, mode: 'normal' }) },
        ['get_desktop_draw_lan_status', 'poll_desktop_draw_lan_confirmed'],
    ],
    [
        'a station without its coordinator',
        <Office />,
        {
            get_desktop_draw_lan_coordinator: () => access,
            poll_desktop_draw_lan_confirmed: () => refuse('draw_unavailable', 'Координатор не отвечает.'),
        },
        ['poll_desktop_draw_lan_confirmed'],
    ],
    ['a copy on loan whose time is over', <EndedLoan />, {}, ['refresh_managed_workspace']],
])('%s that nobody touches asks on, and React hears only of what is new', async (_, watching, answers, asked) => {
    vi.useFakeTimers();
    const pass = (time: number) => act(() => vi.advanceTimersByTimeAsync(time));
    const program = startProgram({
        get_desktop_score_lan: () => ({ ...stoppedLan, mode: 'peer', state: 'waiting' }),
        get_desktop_score_cloud: () => ({ ...stoppedWeb, state: 'unavailable' }),
        poll_desktop_draw_lan_confirmed: ({ programId }) =>
            programId === 'dressage' ? { programId, revision: 1, list: { ...list }, settings: firstDraw } : null,
        refresh_managed_workspace: () => refuse('managed_access_unavailable'),
        ...answers,
    });
    render(<WorkspaceInvokerProvider epoch="now">{watching}</WorkspaceInvokerProvider>);
    for (let i = 0; i < 3; i++) await pass(10_000); // what is found out first is rendered between them
    expect(updated).toHaveBeenCalled();

    updated.mockClear();
    program.calls.length = 0;
    await pass(60_000);
    for (const name of asked)
        expect(program.calls.filter((call) => call.name === name).length, name).toBeGreaterThan(15);
    expect(updated).not.toHaveBeenCalled();
});
