import { useCallback, useEffect, useRef, useState } from 'react';
import { readErrorCode, readErrorMessage } from './errors';
import { askPatiently } from './patience';

export interface Loaded<T> {
    value: T | undefined; // stays while it is read again
    loading: boolean;
    failure: { code?: string; text: string } | null;
    reload: () => void;
    refresh: () => Promise<T>; // reads again as well, and answers it
    replace: (value: T) => void; // with a newer answer, such as that of a save
}

// Reads something from the program when the component appears and whenever `read` changes, which must therefore be a
// stable function. Only the answer to the latest question counts.
export function useLoad<T>(read: () => Promise<T>, fallback: string): Loaded<T> {
    const latest = useRef(0);
    const [reloads, setReloads] = useState(0);
    const [state, setState] = useState<Pick<Loaded<T>, 'value' | 'loading' | 'failure'>>({
        value: undefined,
        loading: true,
        failure: null,
    });
    const [asked, setAsked] = useState(() => read);
    if (asked !== read) {
        setAsked(() => read);
        setState((state) => ({ ...state, loading: true })); // what is there belongs to the question before
    }

    useEffect(() => {
        const question = ++latest.current;
        const wanted = () => latest.current === question;
        setState(({ value }) => ({ value, loading: true, failure: null }));
        // While a page loads, another of its reads may hold the workspace.
        askPatiently('workspace_busy', read, wanted).then(
            (value) => wanted() && setState({ value, loading: false, failure: null }),
            (rejection: unknown) => {
                const failure = { code: readErrorCode(rejection), text: readErrorMessage(rejection, fallback) };
                if (wanted()) setState(({ value }) => ({ value, loading: false, failure }));
            },
        );
        return () => {
            latest.current++;
        };
    }, [read, fallback, reloads]);

    return {
        ...state,
        reload: useCallback(() => {
            setState((state) => ({ ...state, loading: true }));
            setReloads((count) => count + 1);
        }, []),
        refresh: useCallback(async () => {
            const question = ++latest.current;
            const value = await read();
            if (latest.current === question) setState({ value, loading: false, failure: null });
            return value;
        }, [read]),
        replace: useCallback((value: T) => {
            latest.current++;
            setState({ value, loading: false, failure: null });
        }, []),
    };
}

// Reads again when what was hidden is shown again: something else may have changed it meanwhile.
export function useReloadWhenShown(visible: boolean, reload: () => void) {
    const wasHidden = useRef(false);
    useEffect(() => {
        if (visible && wasHidden.current) reload();
        wasHidden.current = !visible;
    }, [visible, reload]);
}
