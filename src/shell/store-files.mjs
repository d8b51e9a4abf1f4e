// node store-files.mjs FOLDER TABLE.cpp: writes the files of a folder, compressed, as the table of StoredFiles.h.
import { readFileSync, readdirSync, statSync, writeFileSync } from 'node:fs';
import { extname, join } from 'node:path';
import { brotliCompressSync } from 'node:zlib';

const contentTypes = { '.html': 'text/html', '.js': 'text/javascript', '.css': 'text/css' };

const [folder, table] = process.argv.slice(2);

function* filesIn(path) {
    for (const name of readdirSync(join(folder, path)).sort()) {
        const inner = `${path}/${name}`;
        if (statSync(join(folder, inner)).isDirectory()) yield* filesIn(inner);
        else yield inner;
    }
}

const paths = [...filesIn('')];
if (!paths.includes('/index.html')) throw new Error(`${folder} has no page`);

const rows = paths.map((path) => {
    const contentType = contentTypes[extname(path)];
    if (!contentType) throw new Error(`${path}: the interface consists of a page, scripts and stylesheets only`);
    const file = readFileSync(join(folder, path));
    const compressed = brotliCompressSync(file);
    const literal = Array.from(compressed, (byte) => '\\' + byte.toString(8).padStart(3, '0')).join('');
    return `    { "${path}", "${contentType}", ${file.length}, { "${literal}", ${compressed.length} } },\n`;
});

writeFileSync(
    table,
    `#include "StoredFiles.h"\n\nstatic constexpr StoredFile files[] {\n${rows.join('')}};\n` +
        'std::span<StoredFile const> const stored_files { files };\n',
);
