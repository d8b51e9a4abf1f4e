// A command rejects with a `WorkspaceError`: a snake_case code and a Russian message for the user. Errors that the
// interface makes itself have the same form, so that the same readers work on them.

import type { AccountError, DrawLanRefusal, ErrorCode } from './records';

type Code = ErrorCode | 'read_file' | 'unexpected_answer';

export function codedError(code: Code, message = ''): Error & { code: Code } {
    return Object.assign(new Error(message), { code });
}

export function readErrorCode(rejection: unknown): Code | undefined {
    if (typeof rejection !== 'object' || rejection === null || !('code' in rejection)) return undefined;
    return typeof rejection.code === 'string' ? (rejection.code as Code) : undefined;
}

// The commands of the account fail with the bare name of what went wrong.
export const readAccountCode = (rejection: unknown) =>
    typeof rejection === 'string' ? (rejection as AccountError) : readErrorCode(rejection);

// The program's own message, or the fallback for an error that is not the program's: the user never reads those.
export function readErrorMessage(rejection: unknown, fallback: string): string {
    if (readErrorCode(rejection) === undefined) return fallback;
    const { message } = rejection as { message?: unknown };
    return typeof message === 'string' && message.trim() !== '' ? message : fallback;
}

// Whether only the orders that this computer has from another coordinator stand in the way. Then the same call goes through
// with `replaceOrders`, if the user agrees that they go.
export const asksToReplaceOrders = (rejection: unknown): rejection is DrawLanRefusal =>
    readErrorCode(rejection) === 'draw_lan_conflict' && (rejection as DrawLanRefusal).replaceOrders === true;
