// A command rejects with a `WorkspaceError`: a snake_case code and a Russian message for the user. Errors that the
// interface makes itself have the same form, so that the same readers work on them.

export function codedError(code: string, message = ''): Error & { code: string } {
    return Object.assign(new Error(message), { code });
}

export function readErrorCode(rejection: unknown): string | undefined {
    if (typeof rejection !== 'object' || rejection === null || !('code' in rejection)) return undefined;
    return typeof rejection.code === 'string' ? rejection.code : undefined;
}

// The program's own message, or the fallback for an error that is not the program's: the user never reads those.
export function readErrorMessage(rejection: unknown, fallback: string): string {
    if (readErrorCode(rejection) === undefined) return fallback;
    const { message } = rejection as { message?: unknown };
    return typeof message === 'string' && message.trim() !== '' ? message : fallback;
}
