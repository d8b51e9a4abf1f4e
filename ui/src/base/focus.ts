// Where the user looks and types next.

import { useEffect, useRef, useState, type FocusEvent } from 'react';
import { letGo } from './pointer';
import { currentPress, isLastPress, type Press } from './presses';

// How much of the window its header covers.
const coveredHeight = () => parseFloat(getComputedStyle(document.documentElement).scrollPaddingTop);

// For the `ref` of what an action brings, such as the name of a saved file: the user sees it without scrolling.
export function intoView(element: HTMLElement | null) {
    if (!element) return;
    const { top, bottom } = element.getBoundingClientRect();
    const isSeen = top >= coveredHeight() && bottom <= window.innerHeight;
    if (!isSeen) element.scrollIntoView({ block: 'nearest' });
}

export function glideTo(element: HTMLElement) {
    letGo();
    element.scrollIntoView({ behavior: 'smooth' });
}

// For the `ref` of a section that an action brings: leads the user on to it, unless he has pressed something else since then. It
// needs a `tabIndex` of -1.
export function leadTo(section: HTMLElement | null, asked = currentPress()) {
    if (!section || !isLastPress(asked)) return;
    glideTo(section);
    section.focus({ preventScroll: true });
}

const known = new WeakSet<object>();

// For the `ref` of what a piece of news brings, with `intoView` or `leadTo`: it may go and come back, as when somebody closes
// and opens the part of the page that has it, but leads there only once.
export const once = (news: object, lead: (element: HTMLElement | null) => void) => (element: HTMLElement | null) => {
    if (!element || known.has(news)) return;
    known.add(news);
    lead(element);
};

// For the `ref` of a message that floats at the lower edge of the window: it makes way for the field that has the focus, but
// not for its own button, which would run away from the mouse. One that stays says why nothing can be typed there.
export function makeWay(message: HTMLElement | null, stays = false) {
    if (!message) return;
    if (stays) {
        message.style.bottom = '';
        return;
    }
    function place() {
        if (message!.matches(':focus-within') || message!.querySelector('button:hover')) return;
        message!.style.bottom = '';
        const field = document.activeElement!;
        const [covered, covering] = [field, message!].map((element) => element.getBoundingClientRect());
        const isCovered =
            field.matches('input, select, textarea, button') &&
            covered!.top < covering!.bottom &&
            covered!.bottom > covering!.top &&
            covered!.right > covering!.left;
        if (isCovered) message!.style.bottom = `${window.innerHeight - covered!.top + 8}px`;
    }
    place();
    document.addEventListener('focusin', place);
    window.addEventListener('scroll', place);
    return () => {
        document.removeEventListener('focusin', place);
        window.removeEventListener('scroll', place);
    };
}

// Gives the focus as the Tab key does: what is typed next replaces the field's text.
export function takeFocus(element: HTMLElement, options?: FocusOptions) {
    element.focus(options);
    if (element instanceof HTMLInputElement) element.select();
}

// For an element that may have lost the focus. Effects also run while the focus moves from one field to the next, when nothing has it:
// it is lost only if nothing has it after that.
export function giveBackFocus(element: HTMLElement) {
    setTimeout(() => {
        if (document.activeElement === document.body) takeFocus(element, { preventScroll: true });
    });
}

// For the `onFocus` of what may be taller than the window: whoever comes to it by the keys reads it from the top.
export function showTop({ target, currentTarget }: FocusEvent<HTMLElement>) {
    if (target !== currentTarget || !target.matches(':focus-visible')) return;
    requestAnimationFrame(() => {
        if (target.getBoundingClientRect().top < coveredHeight()) target.scrollIntoView();
    });
}

type Find = () => Element | null | undefined;

// Gives the focus to an element that is not there yet, or is disabled while an action runs. The component looks for it
// whenever it has rendered, beginning with what has changed together with the wish: an earlier rendering, whose effects may
// come late, would find an element that is about to go. A newer wish ends this one, and so does the next press after the one
// that it answers, however late the wish is made.
export function useLaterFocus(): (find: Find) => void {
    const [wish, setWish] = useState<{ find: Find; press: Press }>();
    const fulfilled = useRef(wish);
    useEffect(() => {
        if (!wish || wish === fulfilled.current || !isLastPress(wish.press)) return;
        const element = wish.find();
        if (!(element instanceof HTMLElement) || element.matches(':disabled')) return;
        fulfilled.current = wish;
        takeFocus(element);
    });
    return (find) => setWish({ find, press: currentPress() });
}

const isShown = (element: Element) => element.getClientRects().length > 0;
const isBlocked = (element: Element) => element.matches(':disabled') || element.closest('[inert]') !== null;

// Keeps whoever works with the keys on the page. What has the focus may be disabled for a while, and then has it again.
// When it goes for good, the nearest section around it that remains takes the focus, unless a component gives it elsewhere.
export function watchFocus() {
    let path: HTMLElement[] = []; // what has the focus, and what is around it
    document.addEventListener('focusin', ({ target }) => {
        path = [];
        for (let element = target as HTMLElement | null; element; element = element.parentElement) path.push(element);
    });
    document.addEventListener('mousedown', () => (path = [])); // who clicks beside everything wants nothing to have it

    function restore() {
        const [lost] = path;
        if (!lost || document.activeElement !== document.body || (isShown(lost) && isBlocked(lost))) return;
        const next = path.find((element) => isShown(element) && (element === lost || element.hasAttribute('tabindex')));
        next?.focus({ preventScroll: true });
    }
    let frame = 0;
    new MutationObserver(() => {
        cancelAnimationFrame(frame);
        // By then components have given it elsewhere.
        frame = requestAnimationFrame(() => (frame = requestAnimationFrame(restore)));
    }).observe(document.body, { subtree: true, childList: true, attributeFilter: ['disabled', 'hidden', 'inert'] });
}
