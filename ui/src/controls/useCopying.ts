import { useRef, useState } from 'react';
import { takeFocus } from '../base/focus';

// Copies the text of a read-only input. Where the clipboard refuses, the text is selected for whoever copies it by hand.
export function useCopying(
    copied = 'Код скопирован.',
    selected = 'Код выделен. Нажмите Ctrl+C, чтобы скопировать его.',
) {
    const input = useRef<HTMLInputElement>(null);
    const [notice, setNotice] = useState<string | null>(null);

    async function copy() {
        try {
            await navigator.clipboard.writeText(input.current!.value);
            setNotice(copied);
        } catch {
            takeFocus(input.current!);
            setNotice(selected);
        }
    }

    return { input, notice, copy, forgetNotice: () => setNotice(null) };
}
