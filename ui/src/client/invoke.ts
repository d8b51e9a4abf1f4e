// Every action of the interface is a command of the program. This file is the only one that knows the bridge to it.

import { learnTimeZone, type ClockChange } from '../base/times';
import type { CommandName } from './commandNames';

interface InvokeOptions {
    headers?: HeadersInit;
}

// Calls a command with a JSON object, or with the bytes of a file as the raw body. The promise gives the command's
// JSON answer and rejects with the error that the program sent back (see errors.ts).
export type Invoke = <T>(name: CommandName, args?: object | Uint8Array, options?: InvokeOptions) => Promise<T>;

interface Bridge {
    invoke(name: string, args: object | Uint8Array, options?: { headers?: Record<string, string> }): Promise<unknown>;
    readTimeZone(name: string): Promise<ClockChange[]>;
}

declare global {
    interface Window {
        trevalon: Bridge;
    }
}

const epochHeader = 'x-trevalon-workspace-epoch';

export const invokeCommand: Invoke = <T>(name: CommandName, args: object | Uint8Array = {}, options?: InvokeOptions) =>
    window.trevalon.invoke(name, args, {
        headers: Object.fromEntries(new Headers(options?.headers)),
    }) as Promise<T>;

// Binds calls to one opening of a competition: the program refuses them with `workspace_changed` once it is over.
export function withWorkspaceEpoch(epoch: string): Invoke {
    return (name, args, options) => {
        const headers = new Headers(options?.headers);
        headers.set(epochHeader, epoch);
        return invokeCommand(name, args, { headers });
    };
}

// Before a competition is shown: its times are then shown by the rules by which the program computed them.
export const prepareTimeZone = async (name: string) => learnTimeZone(name, await window.trevalon.readTimeZone(name));
