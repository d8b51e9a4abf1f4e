import { renderHook } from '@testing-library/react';
import { StrictMode, type ReactNode } from 'react';
import { expect, test, vi } from 'vitest';
import { readErrorMessage } from '../src/client/errors';
import { withWorkspaceEpoch } from '../src/client/invoke';
import { useWorkspaceInvoker, WorkspaceInvokerProvider } from '../src/client/workspace';

const bridge = vi.fn();
window.trevalon = { invoke: bridge, readTimeZone: vi.fn() };

test('a call for the open competition carries its epoch, whatever headers the caller gives', () => {
    const bytes = new Uint8Array([1]);
    const headers = { 'X-Trevalon-Workspace-Epoch': 'past', 'X-Other': 'a' };
    withWorkspaceEpoch('now')('restore_workspace_slot', bytes, { headers });
    expect(bridge).toHaveBeenLastCalledWith('restore_workspace_slot', bytes, {
        headers: { 'x-trevalon-workspace-epoch': 'now', 'x-other': 'a' },
    });
});

test('the way to the open competition stays the same until the epoch changes', () => {
    let epoch = 'first';
    const wrapper = ({ children }: { children: ReactNode }) => (
        <StrictMode>
            <WorkspaceInvokerProvider epoch={epoch}>{children}</WorkspaceInvokerProvider>
        </StrictMode>
    );
    const { result, rerender } = renderHook(useWorkspaceInvoker, { wrapper });
    const first = result.current;
    rerender();
    expect(result.current).toBe(first);
    epoch = 'second';
    rerender();
    expect(result.current).not.toBe(first);
    void result.current('get_desktop_draw', { programId: 'p' });
    expect(bridge).toHaveBeenLastCalledWith(
        'get_desktop_draw',
        { programId: 'p' },
        { headers: { 'x-trevalon-workspace-epoch': 'second' } },
    );
});

test.each([
    [{ code: 'draw_stale', message: 'Обновите страницу.' }, 'Обновите страницу.'],
    [{ code: 'draw_stale', message: '  ' }, 'Ошибка'],
    [new Error('TypeError: x is undefined'), 'Ошибка'],
    ['text', 'Ошибка'],
    [null, 'Ошибка'],
])('the user reads only messages of the program: %o', (rejection, shown) => {
    expect(readErrorMessage(rejection, 'Ошибка')).toBe(shown);
});
