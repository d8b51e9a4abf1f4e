// The page stands still under the pointer. What moves there takes a click that was meant for something else, and then what
// is typed.

import { controls, findControl, findRepeated, textFields } from './presses';

let held: Element | null = null; // what is under the pointer and can be pressed
let place = { top: 0, scrolled: 0 }; // where it is in the window, and how far the page is scrolled

function hold(element: Element | null) {
    held = element;
    if (element) place = { top: element.getBoundingClientRect().top, scrolled: window.scrollY };
}

// The page is to show something else, and nothing is kept in its place meanwhile.
export const letGo = () => hold(null);

// Something has come or gone on the page, which scrolls by as much as that moves what is held.
function keepPlace() {
    if (!held) return;
    if (held.getClientRects().length === 0 || window.scrollY !== place.scrolled) return letGo();
    const moved = held.getBoundingClientRect().top - place.top;
    if (moved !== 0) window.scrollBy(0, moved);
    hold(held);
}

let changed: EventTarget | null = null; // by the first of several clicks of one hand, which may also have missed
let isAstray = false; // a further one has hit something else, to which the first one has led

const fields = `${textFields}, select`; // what is typed changes their values
let isLost = false; // the focus, to a slow click astray

// A slow click astray on a field may have been meant for it, or be the second of two: nobody can tell. So what is typed next replaces
// no value, neither there nor in the field that has the focus, which loses it. Answers whether it did.
function leaveField({ detail, target }: MouseEvent): boolean {
    const focused = document.activeElement as HTMLInputElement;
    const hit = findControl(target as Element);
    if (detail !== 1 || hit === focused || !hit.matches(fields) || !focused.matches(fields) || !focused.value)
        return false;
    focused.blur();
    isLost = true;
    return true;
}

// Nor does the Tab key lead on from either of them, until the user has looked, and clicks or presses Escape.
function keepLost(event: KeyboardEvent) {
    if (event.key === 'Escape') isLost = false;
    if (isLost && event.key === 'Tab' && document.activeElement === document.body) event.preventDefault();
}

// A further click presses a button again, but changes no box back, and selects a number whole, so that what is typed replaces it. Astray it
// does nothing.
function keepToPressed(event: MouseEvent) {
    const repeated = findRepeated();
    if (!repeated) [changed, isLost] = [null, false];
    if (!repeated || event.detail === 0) return; // a click by key has no count
    if (event.type === 'mousedown') isAstray = findControl(event.target as Element) !== repeated;
    if (isAstray || (repeated === changed && repeated.matches('[type="checkbox"]'))) {
        event.preventDefault();
        if (leaveField(event)) return; // the page hears of the click, and gives the focus to nothing else
        event.stopPropagation();
        if (repeated instanceof HTMLInputElement && repeated === document.activeElement) repeated.select();
    } else if (repeated instanceof HTMLInputElement && repeated.inputMode) {
        if (event.type === 'click') repeated.select();
        else repeated.setSelectionRange(0, 0); // or the engine puts the cursor there after the click
    }
}

export function watchPointer() {
    // A selected value that is dragged would land in another field. It stays where it is, and selected.
    let isDragged = false;
    document.addEventListener('dragstart', (event) => {
        isDragged = true;
        event.preventDefault();
    });
    document.addEventListener('mousemove', (event) => isDragged && event.preventDefault());
    document.addEventListener('mouseup', () => (isDragged = false));
    document.addEventListener('change', ({ target }) => (changed = target), true);
    for (const event of ['mousedown', 'click'] as const) document.addEventListener(event, keepToPressed, true);
    const holdTarget = ({ target }: Event) => hold(target instanceof Element ? target.closest(controls) : null);
    document.addEventListener('mousedown', holdTarget, true);
    document.addEventListener('pointermove', holdTarget); // unlike the other events, not where the page moves below it
    document.addEventListener('keydown', keepLost, true);
    document.addEventListener('keydown', letGo, true); // now the engine keeps the field that has the focus in its place
    window.addEventListener('resize', letGo);
    window.addEventListener('scroll', () => (window.scrollY === place.scrolled ? hold(held) : letGo()), true);
    const changes = { subtree: true, childList: true, characterData: true, attributes: true };
    new MutationObserver(keepPlace).observe(document.body, changes);
}
