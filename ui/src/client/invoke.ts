// Every action of the interface is a command of the program. This file is the only one that knows the bridge to it.

import { learnTimeZone, type ClockChange } from '../base/times';
import { answerLater } from '../base/presses';
import type { Commands } from './records';

export type CommandName = keyof Commands;
export type Arguments<Name extends CommandName> = Commands[Name]['args'];
export type Answer<Name extends CommandName> = Commands[Name]['answer'];

interface InvokeOptions {
    headers?: HeadersInit;
}

// Calls a command with its arguments, or with the bytes of a file as the raw body. The promise gives the command's
// answer and rejects with the error that the program sent back (see errors.ts).
export type Invoke = <Name extends CommandName>(
    name: Name,
    ...given: {} extends Arguments<Name>
        ? [args?: Arguments<Name>, options?: InvokeOptions]
        : [args: Arguments<Name>, options?: InvokeOptions]
) => Promise<Answer<Name>>;

interface Bridge {
    invoke(name: string, args: object | Uint8Array, options?: { headers?: Record<string, string> }): Promise<unknown>;
    readTimeZone(name: string): Promise<ClockChange[]>;
    setClosingQuestion(question: string): Promise<void>;
}

declare global {
    interface Window {
        trevalon: Bridge;
    }
}

type RefusalWatcher = (rejection: unknown) => void;

const refusalWatchers = new Set<RefusalWatcher>();

// Hears of every command that the program refuses, whoever has called it, until the answered function is called.
export function watchRefusals(watcher: RefusalWatcher) {
    refusalWatchers.add(watcher);
    return () => void refusalWatchers.delete(watcher);
}

const epochHeader = 'x-trevalon-workspace-epoch';

const invokeWith = (ownHeaders: Record<string, string>): Invoke =>
    (async (name: CommandName, args: object = {}, options?: InvokeOptions) => {
        const headers = new Headers(options?.headers);
        for (const [header, value] of Object.entries(ownHeaders)) headers.set(header, value);
        try {
            return await answerLater(window.trevalon.invoke(name, args, { headers: Object.fromEntries(headers) }));
        } catch (rejection) {
            for (const watcher of refusalWatchers) watcher(rejection);
            throw rejection;
        }
    }) as Invoke;

export const invokeCommand = invokeWith({});

// Binds calls to one opening of a competition: the program refuses them with `workspace_changed` once it is over.
export const withWorkspaceEpoch = (epoch: string) => invokeWith({ [epochHeader]: epoch });

// Before a competition is shown: its times are then shown by the rules by which the program computed them.
export const prepareTimeZone = async (name: string) => learnTimeZone(name, await window.trevalon.readTimeZone(name));

// What the window asks its user when the page doesn't want to be closed: the engine takes no text from the page.
export const setClosingQuestion = (question: string) => void window.trevalon.setClosingQuestion(question);
