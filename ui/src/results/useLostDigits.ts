import { useEffect, useState, type RefObject } from 'react';
import { currentPress, textFields } from '../base/presses';

// Protocols are typed from paper, without a look at the page. A digit where none can be entered says that its typist is not where
// he believes to be, and his next keys would open another pair or confirm something there. So does a letter, since a rider who retired
// may have no digit at all; but whoever types one beside the protocols is only looking for a pair. So the keys rest until he has looked,
// and presses Escape or clicks. Answers whether they do.
export function useLostDigits(section: RefObject<HTMLElement | null>, readOnly: boolean): boolean {
    const [stopped, setStopped] = useState(false);
    useEffect(() => {
        if (readOnly) return;
        let rests = false;
        const rest = (wanted: boolean) => setStopped((rests = wanted));

        function checkKey(event: KeyboardEvent) {
            const { key, ctrlKey, altKey, metaKey } = event;
            if (ctrlKey || altKey || metaKey || key === 'Tab' || /^F\d+$/.test(key)) return;
            if (section.current!.closest('[hidden], [inert]')) return;
            const target = event.target as Element;
            const isDigit = /^\d$/.test(key);
            const isChosen = target.matches('select');
            const isBeside = target !== document.body && !target.closest('section.results-form');
            const isLetter = /^\p{L}$/u.test(key) && !isBeside;
            // A letter chooses from a list, and people type 0 there for "no".
            const isLost = isChosen ? /^[1-9]$/.test(key) && !isBeside : isDigit || isLetter;
            if (isLost && !target.matches(textFields)) rest(true);
            // Habit misleads whoever has just clicked: Enter for the next pair, though this protocol was refused, or the operator's name,
            // which would change what he has chosen from the list.
            const { after } = currentPress();
            const isRefused = after?.matches('[name="paper"]') && key === 'Enter' && target.matches('input, select');
            const isName = isLetter && isChosen && target === after && (target as HTMLSelectElement).value !== '';
            if ((isRefused || isName) && !isBeside && !event.repeat) rest(true);
            if (key === 'Escape') rest(false); // which leads back to the list, as always
            if (!rests && !(isDigit && isChosen && section.current!.contains(target))) return;
            event.preventDefault();
            event.stopPropagation();
        }
        // A space bar that went down before would press its button now.
        function checkRelease(event: KeyboardEvent) {
            if (rests && event.key === ' ') event.preventDefault();
        }

        const listening = new AbortController();
        const options = { capture: true, signal: listening.signal };
        document.addEventListener('keydown', checkKey, options);
        document.addEventListener('keyup', checkRelease, options);
        // Assistive tools click without a press of the mouse.
        for (const name of ['mousedown', 'click']) document.addEventListener(name, () => rest(false), options);
        return () => {
            rest(false);
            listening.abort();
        };
    }, [section, readOnly]);
    return stopped;
}
