import { execFileSync, spawn } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { createServer } from 'node:net';
import { createInterface } from 'node:readline';
import { test } from 'node:test';
import { fileURLToPath } from 'node:url';
import puppeteer from 'puppeteer-core';

async function freePort() {
    const server = createServer();
    await new Promise((listening) => server.listen(0, '127.0.0.1', listening));
    const { port } = server.address();
    await new Promise((closed) => server.close(closed));
    return port;
}

const builtProgram = (name) => join(dirname(process.env.TREVALON), name);

// Starts the stand-in for the organiser's site, with competitions from sketches such as examples/weekend.json.
export async function startService(...sketches) {
    const service = spawn(builtProgram('trevalon-stand-in-service'), sketches, { stdio: ['pipe', 'pipe', 'inherit'] });
    const options = [];
    for await (const option of createInterface(service.stdout)) if (options.push(option) === 6) break;
    return {
        options, // for startProgram
        // The reply to the next request on a path, as { path, status, body, silent }, or another line that the stand-in understands.
        answerNext: (reply) => service.stdin.write(JSON.stringify(reply) + '\n'),
        async stop() {
            service.stdin.end();
            await new Promise((ended) => service.on('exit', ended));
        },
    };
}

// Starts the program with its real window, which needs no display here, and an empty home folder. With options, that is the
// program for tests that takes them.
export async function startProgram(options = []) {
    const home = mkdtempSync(join(tmpdir(), 'trevalon-'));
    const port = await freePort();
    const startedAt = Date.now();
    const [file, folder] = options.length
        ? [builtProgram('trevalon-window-host'), ['--data-folder', join(home, 'data')]]
        : [process.env.TREVALON, []];
    const program = spawn(file, [...folder, ...options], {
        env: {
            ...process.env,
            HOME: home,
            // The usual folders in it.
            XDG_CACHE_HOME: undefined,
            XDG_CONFIG_HOME: undefined,
            XDG_DATA_HOME: undefined,
            XDG_STATE_HOME: undefined,
            TZ: 'Pacific/Chatham', // not where the competition is
            QT_QPA_PLATFORM: 'offscreen',
            QTWEBENGINE_REMOTE_DEBUGGING: String(port),
            ASAN_OPTIONS: 'new_delete_type_mismatch=0:detect_leaks=0', // the engine's own
            ...(process.getuid() === 0 && { QTWEBENGINE_DISABLE_SANDBOX: '1' }),
        },
        stdio: ['ignore', 'inherit', 'pipe'],
    });
    const ended = new Promise((ended) => program.on('exit', ended));
    process.on('exit', () => program.kill()); // of a test that has failed, which would be waited for as long as the window is open

    let errors = '';
    const browserWSEndpoint = await new Promise((resolve, reject) => {
        createInterface(program.stderr).on('line', (line) => {
            errors += line + '\n';
            const address = /DevTools listening on (.*)/.exec(line);
            if (address) resolve(address[1]);
            if (line.includes('Cannot start http server for devtools')) resolve(null);
        });
        program.on('exit', () => reject(new Error(`the program ended:\n${errors}`)));
    });
    if (!browserWSEndpoint) {
        program.kill();
        await ended;
        rmSync(home, { recursive: true });
        return startProgram(options); // on another port: somebody was faster to take this one
    }
    const browser = await puppeteer.connect({ browserWSEndpoint, defaultViewport: null });

    const [page] = await browser.pages();
    await page.waitForSelector('#root > *');
    return {
        page,
        home,
        startedAt,
        ended,
        async stop() {
            await browser.disconnect();
            program.kill();
            await ended;
            rmSync(home, { recursive: true });
        },
    };
}

// The computers of an office have private addresses. Here all of 10.0.0.0/8 is this computer, in a network of the test's own.
const network = 'ip link set lo up && ip address add 10.0.0.1/8 dev lo && exec "$0" "$1"';

// Tests several programs together, one for each parameter of `run`. It is the only test of its file, which runs a second time
// inside that network. With sketches of competitions, the stand-in for the organiser's site is in that network too.
export async function testOffice(file, name, run, ...sketches) {
    if (!process.env.OFFICE) {
        test(name, () => {
            const { NODE_TEST_CONTEXT, ...env } = process.env;
            const command = ['--user', '--map-root-user', '--net', 'sh', '-c', network, process.execPath, fileURLToPath(file)];
            execFileSync('unshare', command, { env: { ...env, OFFICE: '1' }, stdio: 'inherit' });
        });
        return;
    }
    const service = sketches.length ? await startService(...sketches) : null;
    const programs = [];
    try {
        while (programs.length < run.length) programs.push(await startProgram(service?.options));
        // The engine finds no way out of this network, and would call the site unavailable.
        for (const { page } of programs) await page.evaluate(() => Object.defineProperty(navigator, 'onLine', { value: true }));
        await run(...programs);
    } finally {
        for (const program of programs) await program.stop();
        await service?.stop();
    }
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

// Signs in at the stand-in for the organiser's site, on the page of the account.
export async function signIn(page) {
    const { find, shows } = reader(page);
    await find('Электронная почта').fill('anna@example.org');
    await find('Пароль').fill('Пароль 1');
    await page.keyboard.press('Enter');
    await find('Код из приложения').fill('123456');
    await page.keyboard.press('Enter');
    await shows('Орлова Анна');
}

// Makes a code for the operator, and goes on with it to the opened copy.
export async function takeOver(page, button) {
    const { find, press } = reader(page);
    await press('Сгенерировать личный код');
    const code = await (await page.waitForSelector('.managed-generated input')).evaluate((input) => input.value);
    await find('Я сохранил личный код оператора').click();
    await press(button);
    await press('Готово');
    await openCopy(page, code);
    return code;
}

export async function openCopy(page, code) {
    await reader(page).find('Личный код оператора').fill(code);
    await page.keyboard.press('Enter');
    await overviewIsWhole(page);
}

// Makes the file of a competition from a sketch such as examples/weekend.json, and its transfer code.
export function makeRoster(folder, sketch) {
    const files = [join(folder, 'sketch.json'), join(folder, 'roster.trevalon')];
    writeFileSync(files[0], JSON.stringify(sketch));
    const code = execFileSync(builtProgram('trevalon-roster-maker'), files, { encoding: 'utf8' });
    return { file: files[1], code: code.trim() };
}

// Until the state of the programs is there, the buttons move out from under a press.
const overviewIsWhole = (page) => reader(page).shows('Обновить состояние');

// Opens a competition, as a secretary does who has just got its file.
export async function openRoster(page, file, transferCode) {
    await reader(page).press('Выбрать файл состава');
    const picker = await page.waitForSelector('input[type=file]');
    await picker.uploadFile(file);
    await page.locator('input[type=password]').fill(transferCode);
    await page.keyboard.press('Enter');
    await overviewIsWhole(page);
}

export const exampleCode = readFileSync('../../examples/weekend-code.txt', 'utf8').trim();
export const openExample = (page) => openRoster(page, '../../examples/weekend.trevalon', exampleCode);
