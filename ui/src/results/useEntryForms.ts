import { useState } from 'react';
import type { ResultRow } from '../client/records';

interface EntryForm {
    renewals: number;
    typedIn?: string; // the key of the form in which something is typed
    kept?: string; // the key that the form keeps, whatever is saved elsewhere
}

// Tells the entry forms of the performances apart by their keys: under a new key a form begins anew, with the stored
// values. Where `followsRevisions`, it does so for each revision of its performance, too.
export function useEntryForms(followsRevisions: boolean) {
    const [forms, setForms] = useState<Record<string, EntryForm>>({});
    const formOf = (id: string): EntryForm => forms[id] ?? { renewals: 0 };
    const change = (id: string, form: EntryForm) => setForms((others) => ({ ...others, [id]: form }));

    function keyOf({ performanceId: id, current }: ResultRow): string {
        const { kept, renewals } = formOf(id);
        return kept ?? `${id} ${renewals} ${followsRevisions && current?.revision}`;
    }
    function isTyped(row: ResultRow): boolean {
        const { kept, typedIn } = formOf(row.performanceId);
        return (kept ?? typedIn) === keyOf(row);
    }

    return {
        keyOf,
        isTyped, // whether the form holds what is not saved
        noteTyped(row: ResultRow, typed: boolean) {
            const id = row.performanceId;
            if (typed !== isTyped(row)) change(id, { ...formOf(id), typedIn: typed ? keyOf(row) : undefined });
        },
        // Another revision was saved meanwhile, and the operator compares it with what this form holds.
        keep: (row: ResultRow) => change(row.performanceId, { ...formOf(row.performanceId), kept: keyOf(row) }),
        renew: (id: string) => change(id, { renewals: formOf(id).renewals + 1 }),
    };
}
