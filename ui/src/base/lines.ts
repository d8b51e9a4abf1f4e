// What somebody has typed as one line. Whatever broke it, such as the tab between two pasted cells, becomes a blank.
export const asLine = (typed: string) => typed.replace(/\s*\p{Cc}\s*/gu, ' ').trim();
