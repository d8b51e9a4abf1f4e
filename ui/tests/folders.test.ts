import { expect, test } from 'vitest';
import manual from '../README.md?raw';

const sources = import.meta.glob<string>('../src/*/**/*.{ts,tsx}', { query: '?raw', import: 'default', eager: true });

const folderOf = (path: string) => path.split('/')[2]!;

test('a folder imports only from folders that the manual lists before it', () => {
    const [list] = /^\| Folder [^]*?\n\n/m.exec(manual)!;
    const folders = [...list.matchAll(/`src\/(\w+)`/g)].map(([, name]) => name!);
    const imports = Object.entries(sources).flatMap(([path, text]) =>
        [...text.matchAll(/['"](\.\.?\/[^'"\n]+)['"]/g)].map(([, imported]) => ({
            path,
            folder: folderOf(new URL(imported!, `file:${path}`).pathname),
        })),
    );
    const allowedIn = (path: string) => folders.slice(0, folders.indexOf(folderOf(path)) + 1);
    expect(imports.length).toBeGreaterThan(0);
    expect(new Set(Object.keys(sources).map(folderOf))).toEqual(new Set(folders));
    expect(imports.filter(({ path, folder }) => !allowedIn(path).includes(folder))).toEqual([]);
});
