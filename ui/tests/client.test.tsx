import { act, fireEvent, render, renderHook, screen, waitFor } from '@testing-library/react';
import { StrictMode, useLayoutEffect, useState, type ReactNode } from 'react';
import { expect, test, vi } from 'vitest';
import { leadTo, makeWay, useLaterFocus } from '../src/base/focus';
import { answerLater } from '../src/base/presses';
import { useBusy } from '../src/client/busy';
import { readErrorMessage } from '../src/client/errors';
import { withWorkspaceEpoch } from '../src/client/invoke';
import { useWorkspaceAction, useWorkspaceInvoker, WorkspaceInvokerProvider } from '../src/client/workspace';

const bridge = vi.fn();
window.trevalon = { invoke: bridge, readTimeZone: vi.fn(), setClosingQuestion: vi.fn() };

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

test('while something is done to the open competition, nothing else is begun, though a panel offers it', async () => {
    const onBusyChange = vi.fn();
    const { result, unmount } = renderHook(
        () => ({ save: useWorkspaceAction(), saveElse: useWorkspaceAction(), busy: useBusy() }),
        {
            wrapper: ({ children }) => (
                <WorkspaceInvokerProvider epoch="now" onBusyChange={onBusyChange}>
                    {children}
                </WorkspaceInvokerProvider>
            ),
        },
    );
    const texts = { failure: '' };
    const forgetful = result.current.saveElse;
    const steps = vi.fn(async () => {});
    let finish = () => {};
    await act(
        async () => void result.current.save.run(texts, () => new Promise<void>((resolve) => (finish = resolve))),
    );
    expect(result.current.busy).toBe(true);
    await act(async () => expect(await forgetful.run(texts, steps)).toBe(false));
    expect(steps).not.toHaveBeenCalled();

    await act(async () => finish());
    expect(result.current.busy).toBe(false);
    await act(async () => expect(await forgetful.run(texts, steps)).toBe(true));

    onBusyChange.mockClear();
    await act(
        async () => void result.current.save.run(texts, () => new Promise<void>((resolve) => (finish = resolve))),
    );
    unmount(); // the competition was closed elsewhere, and the next one is free
    expect(onBusyChange.mock.calls).toEqual([[true], [false]]);
    finish();
});

test('the focus goes to what can have it only later, but never leaves whoever has pressed something else by then', async () => {
    const field = document.body.appendChild(document.createElement('input'));
    const later = document.body.appendChild(document.createElement('button'));
    const { result, rerender } = renderHook(useLaterFocus);
    for (const [pressed, isLed] of [
        [{ key: 'Shift' }, true],
        [{ key: 'Enter', repeat: true }, true],
        [{ key: '7' }, false],
    ] as const)
        for (const isAnswered of [true, false]) {
            field.focus();
            fireEvent.keyDown(field, { key: 'Enter' });
            later.disabled = true;
            let answer = () => {};
            const answered = answerLater(new Promise<void>((resolve) => (answer = resolve)));
            const lead = () => act(() => result.current(() => later));
            if (isAnswered) lead();
            fireEvent.keyDown(field, pressed);
            answer();
            await answered;
            if (!isAnswered) lead();
            later.disabled = false;
            rerender();
            expect(document.activeElement, `${JSON.stringify(pressed)} ${isAnswered}`).toBe(isLed ? later : field);

            const section = document.body.appendChild(document.createElement('section'));
            section.tabIndex = -1;
            leadTo(section);
            expect(document.activeElement === section).toBe(isLed);
        }
});

test('a message makes way for the field below it, but keeps its own button under the mouse', () => {
    vi.spyOn(Element.prototype, 'getBoundingClientRect').mockReturnValue(new DOMRect(0, 100, 100, 20));
    document.body.innerHTML = '<input><div><button>Показать</button></div>';
    const [field, message, button] = ['input', 'div', 'button'].map((tag) => document.querySelector<HTMLElement>(tag)!);
    makeWay(message!);
    button!.focus();
    expect(message!.style.bottom).toBe('');
    field!.focus();
    const bottom = message!.style.bottom;
    expect(bottom).not.toBe('');
    button!.focus();
    expect(message!.style.bottom).toBe(bottom);
    vi.restoreAllMocks();
});

test('a press between two renderings gives the focus to the form that it brings', async () => {
    const focused: string[] = [];
    let receive = () => {};
    function Forms() {
        const focusLater = useLaterFocus();
        const [form, setForm] = useState('earlier');
        const [received, setReceived] = useState(false);
        receive = () => setReceived(true);
        useLayoutEffect(() => {
            if (received) queueMicrotask(() => screen.getByText('Дальше').click()); // before the other effects
        }, [received]);
        const open = () => {
            setForm('next');
            focusLater(() => document.getElementById('form'));
        };
        return (
            <>
                <button onClick={open}>Дальше</button>
                <input key={form} id="form" onFocus={() => focused.push(form)} />
            </>
        );
    }
    render(<Forms />);
    vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', false); // or all effects would come at once
    receive();
    await waitFor(() => expect(focused).toEqual(['next']));
    vi.unstubAllGlobals();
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
