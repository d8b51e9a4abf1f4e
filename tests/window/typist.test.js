// Secretaries type protocols from paper, quickly and without a look at the screen. Saves take long, colleagues are quicker, some
// protocols were begun or confirmed before, and now and then there is an Enter too few or too many, or a press of the mouse. Whatever
// happens, a value is saved for the rider and in the field for which it was typed, or not at all, and then the page says so.
//
// A seed decides all of it: up to six protocols, of dressage when it is odd, of show jumping when it is even. For a long run, name the
// first seed and how many there are: TYPIST='100 80' TREVALON=../../build/dev/trevalon npm test typist.test.js
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { setTimeout as sleep } from 'node:timers/promises';
import { makeRoster, openRoster, reader, startProgram } from './program.js';

const [first, count] = (process.env.TYPIST ?? '').split(' ').map(Number);
const seeds = first ? Array.from({ length: count }, (_, i) => first + i) : [50, 51, 68, 78]; // these meet every kind of trouble

test('what is typed without a look at the page is saved in its place or not at all', { concurrency: 3 }, (context) =>
    Promise.all(seeds.map((seed) => context.test(`seed ${seed}`, () => typeProtocols(seed)))),
);

test('whoever mends what is being saved finds in the end what he meant', { concurrency: 3 }, (context) =>
    Promise.all(seeds.map((seed) => context.test(`seed ${seed}`, () => mendProtocols(seed)))),
);

async function typeProtocols(seed) {
    const { page, home, stop } = await startProgram();
    try {
        const isJumping = seed % 2 === 0;
        await page.evaluate(standBetween);
        const pairs = await openProgram(page, home, isJumping);
        const random = randomFrom(seed);
        const isLucky = random() < 0.3; // nothing hinders him but slow saves
        const happens = (chance) => random() < chance && !isLucky;
        const protocols = pairs.map((pair, i) => ({
            ...pair,
            ...writeProtocol(isJumping, i, random, happens),
            ...chooseTrouble(pairs, i, random, happens),
        }));
        for (const { entries } of protocols) if (random() < 0.3) entries.at(-2).key = 'the mouse';
        await page.evaluate((protocols) => (window.protocols = protocols), protocols);
        await page.evaluate(saveFormer);
        for (const section of ['Резервные копии', 'Результаты']) await reader(page).press(section);

        const session = await page.createCDPSession();
        await session.send('Emulation.setCPUThrottlingRate', { rate: random() < 0.3 ? 4 : 1 });
        const warned = await typeAll(page, session, protocols, random);
        await page.waitForFunction(() => saving === 0 && performance.now() > savedAt + 500);
        const faults = findFaults(protocols, warned, await page.evaluate(readOutcome));
        if (faults.length) console.log((await page.evaluate(() => diary)).map((line) => line.join(' ')).join('\n'));
        assert.deepEqual(faults, []);
    } finally {
        await stop();
    }
}

function randomFrom(seed) {
    let state = (seed * 1000003) % 2147483647;
    return () => (state = (state * 48271) % 2147483647) / 2147483647;
}

async function openProgram(page, home, isJumping) {
    const program = isJumping
        ? { discipline: 'show_jumping', profile: 'rider_kids_90cm_b2', judges: [['JURY', 'Ким Олег']] }
        : { profile: 'rider_kids_walk', judges: [['H', 'Ким Олег'], ['C', 'Орлова Вера'], ['B', 'Ершов Пётр']] };
    const riders = ['Белова Анна', 'Анисимова Вера', 'Ким Олег', 'Антонова Юлия', 'Орлова Ева', 'Ершов Пётр'];
    const starts = riders.map((rider) => [rider, 'Гранит']);
    const { file, code } = makeRoster(home, { programs: [{ name: 'Езда', ...program, starts }] });
    await openRoster(page, file, code);
    const { find, press, shows } = reader(page);
    await press('Результаты');
    if (isJumping) {
        await find('Способ хронометража').fill('electronic');
        await find('Норма времени маршрута, с').fill('60');
        await press('Сохранить нормы');
        await shows('Нормы времени сохранены.');
    }
    await page.waitForSelector('.desktop-result-pairs-table button:enabled');
    return page.$$eval('.desktop-result-pairs-table button', (buttons) => buttons.map(({ value: id, innerText: name }) => ({ id, name })));
}

// The values of a paper, which tell the pair and the field, and all that is typed for it, with the key that leads on from each and how
// often it is pressed.
function writeProtocol(isJumping, pair, random, happens) {
    const marks = Array.from({ length: 12 }, (_, i) => (10 + (((pair * 12 + i) * 7) % 90)) / 10);
    const values = isJumping ? [pair % 2 ? 41 + pair : 41.01 + pair, 3 + pair, 1 + (pair % 2), 0] : [...marks, 0, 0];
    const texts = values.map((value) => String(value).replace('.', ','));
    texts.splice(isJumping ? 4 : 12, 0, ...(isJumping ? ['↓', '↓'] : ['↓'])); // no fall, and a result
    const way = ['Enter', 'Tab', 'ArrowDown'][Math.floor(random() * 3)];
    const isBetweenMarks = (at) => !isJumping && at < marks.length - 1;
    const wayFrom = (at) => (way === 'ArrowDown' && !isBetweenMarks(at) ? 'Enter' : way);
    const entries = [...texts, 'Анна', ' '].map((text, at) => ({ text, key: wayFrom(at), times: 1 }));
    if (way === 'Tab') entries.push({ text: '', key: 'Tab', times: 1 }); // past the button for drafts
    entries.push(...['', ''].map((text) => ({ text, key: 'Enter', times: 1 }))); // the last one opens the next pair
    if (happens(0.3)) entries[Math.floor(random() * entries.length)].times = random() < 0.5 ? 0 : 2;
    return { values, entries, looksUp: random() < 0.4 };
}

// What was there before, and what happens when the page saves a protocol: a colleague has just saved the same one or one of the next,
// it is refused, or the save ends just as its typist moves on.
function chooseTrouble(pairs, i, random, happens) {
    const choose = (...choices) => choices[Math.floor(random() * choices.length)];
    return {
        delay: choose(0, 0, 300, 1000, 2000) * random(),
        overtaken: happens(0.3) ? pairs[i + choose(0, 1, 2)]?.id : undefined,
        isDraft: random() < 0.3,
        refusal: happens(0.15) ? 'score_sync_pending' : undefined,
        endsUnderTab: random() < 0.5,
        former: i > 0 && happens(0.4) ? choose('confirmed', 'draft', 'draft') : undefined,
        gap: Math.floor(random() * 4), // of the draft
    };
}

// Runs in the page: brings the troubles between it and the program, and keeps a diary of what was typed where.
function standBetween() {
    const { invoke } = trevalon;
    Object.assign(window, { askProgram: invoke, saving: 0, savedAt: 0, diary: [], byColleagues: [] });
    const note = (text, value) => diary.push([text, JSON.stringify(value).replace(/"(assignment|element)Id":"[^"]+",?/g, '')]);

    const wait = (time) => new Promise((done) => setTimeout(done, time));
    // Lets the answer come just before the next Tab, and keeps the page too busy to show it by then.
    const endUnderTab = () =>
        new Promise((end) => {
            window.beforeTab = async () => {
                window.beforeTab = undefined;
                end();
                for (let step = 0; step < 100; step++) await null; // whoever has asked goes on
                for (const until = performance.now() + 50; performance.now() < until; );
            };
        });

    async function saveAsColleague(performanceId, isDraft, { command, ...args }, options) {
        let marks = 0;
        const input = JSON.parse(JSON.stringify(command.input), (key, value) => {
            if (key === 'mark') return isDraft && ++marks > 5 ? null : '0.5';
            if (key === 'elapsed') return '0.5';
            return isDraft && ['officialRecord', 'decision'].includes(key) ? null : value;
        });
        const expectedRevision = performanceId === args.performanceId ? command.expectedRevision : 0;
        const other = { ...command, expectedRevision, input, paperConfirmed: !isDraft, operatorName: 'Вера' };
        await invoke('save_desktop_result', { ...args, performanceId, command: other }, options);
        byColleagues.push(`${performanceId} ${expectedRevision + 1}`);
        note('A colleague saves', { performanceId, other });
    }

    async function save(args, options) {
        const protocol = protocols.find(({ id }) => id === args.performanceId);
        const { delay, overtaken, isDraft, refusal, endsUnderTab } = protocol;
        await wait(delay);
        protocol.overtaken = undefined;
        if (overtaken) await saveAsColleague(overtaken, isDraft, args, options).catch(() => {}); // who may be late as well
        if (refusal && args.command.paperConfirmed) throw { code: refusal, message: 'Сначала проверьте расхождения.' };
        const answer = await invoke('save_desktop_result', args, options);
        if (endsUnderTab) await Promise.race([endUnderTab(), wait(1000)]);
        return answer;
    }

    async function pass(name, args, options) {
        if (name === 'get_desktop_results') window.program = { args, options };
        if (name !== 'save_desktop_result') return invoke(name, args, options);
        note('The page saves', args);
        saving++;
        try {
            const answer = await save(args, options);
            note('Saved', args.performanceId);
            return answer;
        } catch (error) {
            note('Refused', [args.performanceId, error.code]);
            throw error;
        } finally {
            saving--;
            savedAt = performance.now();
        }
    }
    window.trevalon = { ...trevalon, invoke: pass };

    function noteKey({ key, target }) {
        const pair = target.closest('section.results-form')?.querySelector('h3').innerText ?? '';
        const place = `${pair} ${target.name || target.innerText?.slice(0, 40)}:`;
        if (diary.at(-1)?.[0] !== place) diary.push([place, '']);
        diary.at(-1)[1] += key === 'Enter' ? '⏎' : key;
    }
    addEventListener('keydown', noteKey, true);
}

// Runs in the page: some of the protocols are there before, confirmed or with a gap.
async function saveFormer() {
    const { profile, jumpingSetup } = await askProgram('get_desktop_results', program.args, program.options);
    for (const { id: performanceId, values, former, gap } of protocols) {
        if (!former) continue;
        const texts = values.map((value, at) => (former === 'draft' && at === gap ? null : value));
        const count = profile.elements.length;
        const decision = { disposition: 'score', reason: null };
        const [elapsed, knockdowns, waterFaults, disobediences] = texts;
        const sheets = profile.assignments.map(({ id: assignmentId }, judge) => ({
            assignmentId,
            marks: profile.elements.map(({ id }, at) => ({ elementId: id, mark: texts[judge * count + at]?.toString() ?? null })),
        }));
        const input = jumpingSetup
            ? { phases: [{ elapsed: elapsed?.toString() ?? null, knockdowns, waterFaults, disobediences, fallen: false }], decision }
            : { sheets, officialRecord: { ...decision, schemeErrors: 0, technicalErrors: 0 } };
        const command = {
            expectedRevision: 0,
            expectedSetupRevision: jumpingSetup?.revision ?? null,
            input: { discipline: profile.discipline, ...input },
            paperConfirmed: former === 'confirmed',
            operatorName: 'Вера',
            reason: null,
        };
        await askProgram('save_desktop_result', { ...program.args, performanceId, command }, program.options);
        byColleagues.push(`${performanceId} 1`);
    }
}

// Answers the pairs that the page has asked to check, since it has stopped to take keys.
async function typeAll(page, session, protocols, random) {
    const codes = { Tab: 9, Enter: 13, Escape: 27, ' ': 32, ArrowDown: 40 };
    let taken; // by the page, as far as it has come
    function send(type, key) {
        const text = key === 'Enter' ? '\r' : key.length === 1 ? key : undefined;
        const event = { type, key, windowsVirtualKeyCode: codes[key], text: type === 'keyDown' ? text : undefined };
        taken = session.send('Input.dispatchKeyEvent', event);
    }
    let held;
    function release() {
        if (held) send('keyUp', held);
        held = undefined;
    }
    // The next key goes down before this one comes up, and nobody waits for the page.
    async function press(key) {
        if (held === key) release();
        if (key === 'Tab') session.send('Runtime.evaluate', { expression: 'window.beforeTab?.()' });
        send('keyDown', key);
        await sleep(25);
        release();
        held = key;
        await sleep(random() * 10);
    }
    async function click(selector) {
        release();
        await taken;
        const button = await page.$(selector);
        await button?.evaluate((button) => button.scrollIntoView({ block: 'center' }));
        await button?.click();
    }
    const open = ({ id }) => click(`button[value="${id}"]`);
    const isStopped = () => page.evaluate(() => document.body.innerText.includes('Ввод остановлен'));
    async function confirmByMouse() {
        if (!(await isStopped())) await click('section.results-form:not([hidden]) button[name="paper"]');
    }

    const isEmpty = ({ id }) => page.$eval(`button[value="${id}"]`, (button) => /ещё не внесены/.test(button.closest('tr').innerText));

    const warned = new Set();
    let last = []; // what was typed since a look at the page, and what was typed just before it
    await open(protocols[0]);
    for (let i = 0; i < protocols.length; i++) {
        const { id, entries, looksUp } = protocols[i];
        last.push(id);
        if (random() < 0.3) await sleep(random() * 500); // to turn over the paper
        for (const { text, key, times } of entries) {
            for (const key of text) await press(key === '↓' ? 'ArrowDown' : key);
            for (let time = 0; time < times; time++) await (key === 'the mouse' ? confirmByMouse() : press(key));
        }
        if (i < protocols.length - 1 && !looksUp) continue;
        release();
        await taken;
        if (await isStopped()) {
            for (const id of last) warned.add(id);
            await press('Escape');
            release();
            // What others have begun he leaves to them.
            while (protocols[i + 1] && !(await isEmpty(protocols[i + 1]))) warned.add(protocols[++i].id);
            if (protocols[i + 1]) await open(protocols[i + 1]);
        }
        last = [id];
    }
    return warned;
}

// Runs in the page.
async function readOutcome() {
    const histories = protocols.map(async ({ id: performanceId }) => {
        const history = await trevalon.invoke('get_desktop_result_history', { ...program.args, performanceId }, program.options);
        return history.map((saved) => ({ ...saved, isColleagues: byColleagues.includes(`${performanceId} ${saved.revision}`) }));
    });
    const messages = document.querySelectorAll('[role=alert], section.results-form:not([hidden]) h3'); // or the protocol is open
    return { histories: await Promise.all(histories), told: [...messages].map(({ innerText }) => innerText).join() };
}

function findFaults(protocols, warned, { histories, told }) {
    const hasSlip = ({ entries }) => entries.some(({ times }) => times !== 1);
    const isAnyHindered = protocols.some((protocol) => hasSlip(protocol) || protocol.refusal || protocol.former || protocol.overtaken);
    const faults = [];
    for (const [i, { id, name, values, entries, refusal, former }] of protocols.entries()) {
        const typed = entries.map(({ text, times }) => text + '⏎'.repeat(times)).join('');
        const isPushedOn = protocols[i - 1]?.entries.slice(-3).some(({ times }) => times > 1); // by an Enter too many before it
        const fields = (isPushedOn ? '⏎' + typed : typed).split('⏎'); // as the keys fill them
        const own = histories[i].filter(({ isColleagues }) => !isColleagues);
        for (const { revision, input, reason, paperConfirmed } of own) {
            const before = histories[i].find((saved) => saved.revision === revision - 1);
            const kept = before ? listValues(before.input) : [];
            const isRight = (value, at) =>
                [null, values[at], kept[at]].includes(value) ||
                // Where an Enter is missing, two counts run together, and after one too many they are one field off: nobody can tell.
                (input.phases && !paperConfirmed && value === toNumber(fields[at]));
            const saved = listValues(input);
            const hasFallen = input.phases?.[0].fallen && fields[4] !== '↓↓';
            const decision = hasFallen ? 'fallen' : ((input.officialRecord ?? input.decision)?.disposition ?? 'score');
            if (!saved.every(isRight) || decision !== 'score')
                faults.push(`${name}, revision ${revision}: saved ${decision} ${saved}, typed score ${values}`);
            if (before?.paperConfirmed) faults.push(`${name}, revision ${revision}: replaced a confirmed one, since ${reason}`);
        }
        if ((warned.has(id) && isAnyHindered) || own.some(({ paperConfirmed }) => paperConfirmed)) continue;
        const isAstray = protocols.slice(Math.max(i - 1, 0), i + 1).some(hasSlip);
        const isHindered = isAstray || refusal || former || protocols.some(({ overtaken }) => overtaken === id);
        if (!isHindered) faults.push(`${name}: not saved, though nothing hindered it`);
        else if (!told.includes(name)) faults.push(`${name}: not saved, and the page doesn't say so`);
    }
    return faults;
}

const listValues = ({ sheets, officialRecord: record, phases }) =>
    (sheets
        ? [...sheets.flatMap(({ marks }) => marks.map(({ mark }) => mark)), record?.schemeErrors, record?.technicalErrors]
        : [phases[0].elapsed, phases[0].knockdowns, phases[0].waterFaults, phases[0].disobediences]
    ).map((value) => toNumber(String(value ?? '')));

const toNumber = (text) => (text ? Number(text.replace(',', '.')) : null);

// Somebody who looks at the page, and works with the mouse and the keys. Saves take long, and meanwhile he comes back to a value, and
// puts a digit behind, before or between those that are there, or takes one away.
async function mendProtocols(seed) {
    const { page, home, stop } = await startProgram();
    try {
        await page.evaluate(standBetween);
        const pairs = (await openProgram(page, home, seed % 2 === 0)).slice(0, 3);
        const random = randomFrom(seed);
        const protocols = pairs.map((pair) => ({ ...pair, delay: 300 + 1500 * random() }));
        await page.evaluate((protocols) => (window.protocols = protocols), protocols);
        const session = await page.createCDPSession();
        await session.send('Emulation.setCPUThrottlingRate', { rate: random() < 0.3 ? 4 : 1 });

        const meant = [];
        for (const { id } of pairs) meant.push(await mendProtocol(page, id, random));
        const { histories } = await page.evaluate(readOutcome);
        const faults = pairs.flatMap(({ name }, i) => {
            const saved = nameValues(histories[i].at(-1));
            const wrong = [...meant[i]].filter(([field, text]) => saved[field] !== (field === 'operatorName' ? text : toNumber(text)));
            return wrong.map(([field, text]) => `${name}, ${field}: saved ${saved[field]}, meant ${text}`);
        });
        if (faults.length) console.log((await page.evaluate(() => diary)).map((line) => line.join(' ')).join('\n'));
        assert.deepEqual(faults, []);
    } finally {
        await stop();
    }
}

// Answers what was meant for each field.
async function mendProtocol(page, id, random) {
    const choose = (choices) => choices[Math.floor(random() * choices.length)];
    const papers = { mark: ['0', '1', '10', '7', '7,5', '0,5'], elapsed: ['5', '58', '58,1', '58,12'], operatorName: ['Анна', 'Анна Ким'] };
    const chooseText = (field) => choose(papers[field.split(':')[0]] ?? ['0', '1', '2', '10', '12']);
    const form = 'section.results-form:not([hidden]) > form';
    const find = (name) => `${form} [name="${name}"]`;

    async function click(selector, count = 1) {
        const element = await page.waitForSelector(selector);
        await element.evaluate((element) => element.scrollIntoView({ block: 'center' }));
        const { x, y, width, height } = await element.boundingBox();
        await page.mouse.click(x + width - 8, y + height / 2, { count }); // behind the text
    }
    async function press(...keys) {
        for (const key of keys) {
            await (key.length === 1 ? page.keyboard.type(key) : page.keyboard.press(key));
            await sleep(random() < 0.1 ? random() * 1000 : 20);
        }
    }
    async function mend(name, text) {
        const replacesAll = random() < 0.3;
        do await click(find(name), replacesAll ? 3 : 1);
        while (!(await page.$(`${find(name)}:focus`)));
        const seen = await page.$eval(find(name), ({ value }) => value);
        await sleep(random() * 1000);
        if (replacesAll) return press(...text);
        let [start, end] = [0, 0]; // how much of it stays
        while (start < seen.length && seen[start] === text[start]) start++;
        while (end < Math.min(seen.length, text.length) - start && seen.at(-1 - end) === text.at(-1 - end)) end++;
        await press(...Array(end).fill('ArrowLeft'), ...Array(seen.length - start - end).fill('Backspace'));
        await press(...text.slice(start, text.length - end));
    }
    async function save(confirms) {
        if (await page.$(`${find('reason')}[value=""]`)) await mend('reason', 'Описка');
        if (confirms && !(await page.$(`${find('transferred')}:checked`))) await click(find('transferred'));
        await click(find(confirms ? 'paper' : 'draft'));
    }

    await click(`button[value="${id}"]`);
    const meant = new Map();
    while (!(await page.$(`${find('transferred')}:focus`))) {
        const field = await page.waitForSelector(`${form} :focus`);
        const name = await field.evaluate(({ name }) => name);
        if (await field.evaluate((field) => field.matches('select'))) await field.select(name === 'disposition' ? 'score' : 'false');
        else await press(...meant.set(name, chooseText(name)).get(name));
        await press('Enter');
    }
    for (let i = 0; i < 4; i++) {
        await save(random() < 0.3);
        const name = choose([...meant.keys()]);
        await mend(name, meant.set(name, chooseText(name)).get(name));
    }
    const isConfirmed = random() < 0.7;
    for (let isTyped = true, tries = 0; isTyped && tries < 5; tries++) {
        await save(isConfirmed);
        await page.waitForFunction(() => saving === 0 && performance.now() > savedAt + 300);
        isTyped = await page.$eval(`button[value="${id}"]`, ({ dataset }) => dataset.typed === 'true');
    }
    return meant;
}

const nameValues = ({ input: { sheets, phases, officialRecord }, operatorName }) => ({
    operatorName,
    ...officialRecord,
    ...Object.fromEntries(
        (sheets ?? []).flatMap(({ assignmentId, marks }) =>
            marks.map(({ elementId, mark }) => [`mark:${assignmentId}:${elementId}`, Number(mark)]),
        ),
    ),
    ...Object.fromEntries(
        (phases ?? []).flatMap((phase, i) => Object.entries(phase).map(([key, value]) => [`${key}:${i}`, Number(value)])),
    ),
});
