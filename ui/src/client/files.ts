// Files that the user picks.

import { codedError } from './errors';

export interface FileRule {
    extension: string; // with its point, in lower case
    maxBytes: number;
    wrongType: string; // the texts for the user
    empty: string;
    tooLarge: string;
}

// The largest backup, and the largest file of the reserve procedures.
export const MAX_UPLOAD_BYTES = 64 * 1024 * 1024;

// What is wrong with the picked file, as a text for the user.
export function findFileProblem(file: File | undefined, rule: FileRule): string | null {
    if (!file?.name.toLowerCase().endsWith(rule.extension)) return rule.wrongType;
    if (file.size === 0) return rule.empty;
    return file.size > rule.maxBytes ? rule.tooLarge : null;
}

export const readFileText = (file: File) => file.text().catch(failToRead);
export const readFileBytes = async (file: File) => new Uint8Array(await file.arrayBuffer().catch(failToRead));

function failToRead(): never {
    throw codedError('read_file');
}

export function readBlobAsBase64(blob: Blob): Promise<string> {
    return new Promise((resolve, reject) => {
        const reader = new FileReader();
        reader.onloadend = () => {
            const [, base64] = typeof reader.result === 'string' ? reader.result.split(',', 2) : [];
            if (base64 === undefined) reject(new Error('Не удалось прочитать файл XLSX.'));
            else resolve(base64);
        };
        reader.readAsDataURL(blob);
    });
}
