import { expect, test } from 'vitest';
import manual from '../README.md?raw';

const sources = import.meta.glob<string>('../src/*/*.{ts,tsx}', { query: '?raw', import: 'default', eager: true });

test('a folder imports only from folders that the manual lists above it', () => {
    const [list] = /^\| Folder [^]*?\n\n/m.exec(manual)!;
    const folders = [...list.matchAll(/`src\/(\w+)`/g)].map(([, name]) => name!);
    const imports = Object.entries(sources).flatMap(([path, text]) => {
        const own = path.split('/')[2]!;
        return [...text.matchAll(/'\.\.\/(\w+)\//g)].map(([, imported]) => ({ path, own, imported: imported! }));
    });
    expect(imports.length).toBeGreaterThan(0);
    expect(new Set(Object.keys(sources).map((path) => path.split('/')[2]))).toEqual(new Set(folders));
    expect(imports.filter(({ own, imported }) => folders.indexOf(imported) >= folders.indexOf(own))).toEqual([]);
});
