import assert from 'node:assert/strict';
import { createSocket } from 'node:dgram';
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { createServer } from 'node:net';
import { networkInterfaces } from 'node:os';
import { join } from 'node:path';
import { after, test } from 'node:test';
import { exampleCode, startProgram } from './program.js';

const { page, home, ended, stop } = await startProgram();
after(stop);

test('the interface fits the window at its first and its smallest size', async () => {
    const size = () => page.evaluate(() => [innerWidth, innerHeight]);
    assert.deepEqual(await size(), [1040, 720]);
    assert.equal(await page.title(), 'Trevalon — секретариат');

    for (const [width, height] of [
        [1040, 720],
        [640, 520],
    ]) {
        await page.setViewport({ width, height });
        const overflow = await page.evaluate(() => document.documentElement.scrollWidth - document.documentElement.clientWidth);
        assert.equal(overflow, 0, `at ${width} × ${height}`);
    }
    await page.setViewport(null);
});

test('the page runs no inline script and reaches no foreign address', async () => {
    await page.evaluate(() => {
        window.refusals = [];
        document.addEventListener('securitypolicyviolation', (event) => refusals.push(event.effectiveDirective));
        const add = (name, properties) => document.body.append(Object.assign(document.createElement(name), properties));

        add('script', { textContent: 'window.inlineScriptRan = true' });
        add('script', { src: 'https://example.invalid/script.js' });
        add('img', { src: 'https://example.invalid/image.png' });
        add('iframe', { src: 'https://example.invalid/' });
        fetch('http://127.0.0.1:47652/').catch(() => {});
    });
    await page.waitForFunction(() => refusals.length === 5);
    assert.equal(await page.evaluate(() => window.inlineScriptRan), undefined);
    assert.deepEqual(await page.evaluate(() => refusals.sort()), [
        'connect-src',
        'frame-src',
        'img-src',
        'script-src-elem',
        'script-src-elem',
    ]);
});

test('the page reaches nobody by WebRTC either', async () => {
    const address = Object.values(networkInterfaces()).flat().find(({ family, internal }) => family === 'IPv4' && !internal)?.address ?? '127.0.0.1';
    let contacts = 0;
    const datagrams = createSocket('udp4').on('message', () => contacts++);
    const connections = createServer((socket) => {
        contacts++;
        socket.destroy();
    });
    await new Promise((listening) => datagrams.bind(0, address, listening));
    await new Promise((listening) => connections.listen(0, address, listening));

    await page.evaluate(
        async (address, udp, tcp) => {
            const relay = { urls: `turn:${address}:${tcp}?transport=tcp`, username: 'page', credential: 'page' };
            const [caller, called] = [new RTCPeerConnection({ iceServers: [relay] }), new RTCPeerConnection()];
            caller.createDataChannel('way out');
            await caller.setLocalDescription();
            await called.setRemoteDescription(caller.localDescription);
            await caller.setRemoteDescription(await called.createAnswer());
            const candidate = `candidate:1 1 udp 1 ${address} ${udp} typ host`;
            await caller.addIceCandidate({ candidate, sdpMid: '0', sdpMLineIndex: 0 });
            await new Promise((done) => setTimeout(done, 1000));
            caller.close();
        },
        address,
        datagrams.address().port,
        connections.address().port,
    );
    datagrams.close();
    connections.close();
    assert.equal(contacts, 0);
});

test('the window stays on its page', async () => {
    const address = page.url();
    const attempts = {
        'a foreign address': () => location.assign('https://example.invalid/'),
        'a file': () => location.assign('file:///etc/hostname'),
        'another address of the program': () => location.assign('/other'),
        'a reload': () => location.reload(),
        'a new window': () => click({ href: 'https://example.invalid/', target: '_blank' }),
        'a download': () => click({ href: URL.createObjectURL(new Blob(['text'])), download: 'file.txt' }),
    };
    await page.evaluate(() => {
        window.isSamePage = true;
        window.click = (link) => Object.assign(document.createElement('a'), link).click();
    });
    for (const [name, attempt] of Object.entries(attempts)) {
        await page.evaluate(attempt);
        await new Promise((done) => setTimeout(done, 200));
        assert.equal(await page.evaluate(() => window.isSamePage), true, name);
        assert.equal(page.url(), address, name);
    }
    assert.equal((await page.browser().pages()).length, 1);
    assert(!existsSync(join(home, 'Downloads/file.txt')));
});

test('the page calls commands, and no others than there are', async () => {
    assert.equal(await page.evaluate(() => trevalon.invoke('lock_desktop_roster')), null);
    const refusal = await page.evaluate(() => trevalon.invoke('move_window').catch((error) => error));
    assert.equal(refusal, 'Command move_window not allowed by ACL');
});

test('the page knows time zones as the program does', async () => {
    const readTimeZone = (name) => page.evaluate((name) => trevalon.readTimeZone(name), name);
    assert.deepEqual((await readTimeZone('Europe/Moscow')).at(-1), [Date.parse('2014-10-25T22:00:00Z') / 1000, 10800]);
    assert.deepEqual(await readTimeZone('Europe/Atlantis'), []);
});

test('a page whose process ends is loaded again', async () => {
    await page.evaluate(() => (window.isSamePage = true));
    await Promise.all([page.waitForNavigation(), (await page.createCDPSession()).send('Page.crash').catch(() => {})]);
    await page.waitForSelector('#root > *');
    assert.equal(await page.evaluate(() => window.isSamePage), undefined);
    assert.equal(await page.evaluate(() => trevalon.invoke('lock_desktop_roster')), null);
});

test('a report is saved as the page shows it, and never without one', async () => {
    const roster = { packageText: readFileSync('../../examples/weekend.trevalon', 'utf8'), transferCode: exampleCode };
    const save = () => page.evaluate((token) => trevalon.invoke('save_desktop_report_pdf', { selection, token }).catch(({ code }) => code), token);
    const token = await page.evaluate(async (roster) => {
        await trevalon.invoke('import_desktop_roster', roster);
        window.selection = { kind: 'master_list' };
        return (await trevalon.invoke('prepare_desktop_report', { selection })).token;
    }, roster);
    assert.equal(await save(), 'report_stale');

    await page.evaluate(() => {
        window.report = document.createElement('article');
        report.className = 'desktop-report-document';
        report.dataset.printable = 'Кубок 1/2: «Пони»,\nтест 1.1?';
        report.textContent = 'Мастер-лист';
        document.querySelector('#root > *').append(report);
    });
    const paper = readFileSync('../../src/shell/paper.js', 'utf8');
    assert.equal(await page.evaluate(paper + '.readName()'), 'Кубок 1 2 «Пони», тест 1.1'); // as a file can be named
    const { directory, filename } = await save();
    const [, width, height] = /\/MediaBox \[0 0 (\S+) (\S+)\]/.exec(readFileSync(join(directory, filename), 'latin1'));
    assert.deepEqual([Math.round(width), Math.round(height)], [842, 595]); // A4 on its side

    await page.evaluate(() => (report.parentElement.hidden = true));
    assert.equal(await save(), 'report_stale');
    await page.evaluate(() => (report.parentElement.hidden = false));
    await page.evaluate(() => report.remove());
    assert.deepEqual(readdirSync(directory), [filename]);
});

test('a report that is being saved when the window is closed is saved all the same', async () => {
    const countFiles = () => readdirSync(home, { recursive: true }).filter((name) => name.endsWith('.pdf')).length;
    const before = countFiles();
    await page.evaluate(async () => {
        const { token } = await trevalon.invoke('prepare_desktop_report', { selection });
        report.innerHTML = '<p>Мастер-лист</p>'.repeat(3000);
        document.querySelector('#root > *').append(report);
        void trevalon.invoke('save_desktop_report_pdf', { selection, token });
    });
    await page.browser().waitForTarget((target) => target !== page.target() && target.type() === 'page');
    await page.close({ runBeforeUnload: true });
    assert.equal(await ended, 0);
    assert.equal(countFiles(), before + 1);
});
