// The code that opens a roster. It comes to the secretary apart from the file.

export const isTransferCode = (text: string) => /^[A-Za-z0-9_-]{43}$/.test(text);

export const wrongTransferCode = 'Вставьте код из 43 символов целиком.';

// With this one, the operator of another computer may prepare a copy of the same competition.
export const isInvitationCode = isTransferCode;

// The code by which a computer of the office may connect to the coordinator of start orders, or to its reserve.
export const isAccessCode = (text: string) => /^[A-Za-z0-9_-]{22}$/.test(text);

// The personal code of an operator opens the copies that the account prepared on this computer.
export const isOperatorCode = (text: string) =>
    /^[2-9A-HJ-NP-Z]{4}(?:[2-9A-HJ-NP-Z]{12}|(?:-[2-9A-HJ-NP-Z]{4}){3})$/.test(text);

// As it is checked and sent, however it was typed.
export const normalizeOperatorCode = (text: string) => text.trim().toUpperCase();
