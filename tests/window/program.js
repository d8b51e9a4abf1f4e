import { execFileSync, spawn } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { createServer } from 'node:net';
import { createInterface } from 'node:readline';
import puppeteer from 'puppeteer-core';

async function freePort() {
    const server = createServer();
    await new Promise((listening) => server.listen(0, '127.0.0.1', listening));
    const { port } = server.address();
    await new Promise((closed) => server.close(closed));
    return port;
}

// Starts the program with its real window, which needs no display here, and an empty home folder.
export async function startProgram() {
    const home = mkdtempSync(join(tmpdir(), 'trevalon-'));
    const port = await freePort();
    const startedAt = Date.now();
    const program = spawn(process.env.TREVALON, {
        env: {
            ...process.env,
            HOME: home,
            TZ: 'Pacific/Chatham', // not where the competition is
            XDG_DATA_HOME: '',
            QT_QPA_PLATFORM: 'offscreen',
            QTWEBENGINE_REMOTE_DEBUGGING: String(port),
            ASAN_OPTIONS: 'new_delete_type_mismatch=0', // the engine's own deletes
            ...(process.getuid() === 0 && { QTWEBENGINE_DISABLE_SANDBOX: '1' }),
        },
        stdio: ['ignore', 'inherit', 'pipe'],
    });

    let errors = '';
    const browserWSEndpoint = await new Promise((resolve, reject) => {
        createInterface(program.stderr).on('line', (line) => {
            errors += line + '\n';
            const address = /DevTools listening on (.*)/.exec(line);
            if (address) resolve(address[1]);
        });
        program.on('exit', () => reject(new Error(`the program ended:\n${errors}`)));
    });
    const browser = await puppeteer.connect({ browserWSEndpoint, defaultViewport: null });

    const [page] = await browser.pages();
    return {
        page,
        home,
        startedAt,
        async stop() {
            await browser.disconnect();
            program.kill();
            await new Promise((ended) => program.on('exit', ended));
            rmSync(home, { recursive: true });
        },
    };
}

// The page as its reader knows it: by the names of what is on it.
export const reader = (page) => ({
    find: (name) => page.locator(`::-p-aria([name="${name}"])`),
    press: (name) => page.locator(`::-p-aria([name="${name}"][role="button"])`).click(),
    shows: (text) => page.locator(`::-p-text(${text})`).wait(),
    // The first list of starts: a preview while there is no saved one, then the saved one.
    startList: () =>
        page.$eval('.draw-lists tbody', ({ rows }) => [...rows].map((row) => [...row.cells].map((cell) => cell.innerText))),
});

// Makes the file of a competition from a sketch such as examples/weekend.json, and its transfer code.
export function makeRoster(folder, sketch) {
    const files = [join(folder, 'sketch.json'), join(folder, 'roster.trevalon')];
    writeFileSync(files[0], JSON.stringify(sketch));
    const code = execFileSync(join(dirname(process.env.TREVALON), 'trevalon-roster-maker'), files, { encoding: 'utf8' });
    return { file: files[1], code: code.trim() };
}

// Opens a competition, as a secretary does who has just got its file.
export async function openRoster(page, file, transferCode) {
    await reader(page).press('Выбрать файл состава');
    const picker = await page.waitForSelector('input[type=file]');
    await picker.uploadFile(file);
    await page.locator('input[type=password]').fill(transferCode);
    await page.keyboard.press('Enter');
}

export const exampleCode = readFileSync('../../examples/weekend-code.txt', 'utf8').trim();
export const openExample = (page) => openRoster(page, '../../examples/weekend.trevalon', exampleCode);
