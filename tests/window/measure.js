// Prints how long the window takes to show the interface, a file of 64 MiB from the page to its command, and the PDF of a
// final protocol of 300 rides.
import { readFileSync } from 'node:fs';
import { makeRoster, openRoster, reader, startProgram } from './program.js';

const median = (values) => values.sort((a, b) => a - b)[values.length >> 1];
const starts = [];
const files = [];
for (let round = 0; round < 5; round++) {
    const { page, startedAt, stop } = await startProgram();
    await page.waitForFunction(() => performance.getEntriesByName('first-contentful-paint').length);
    const shownAt = await page.evaluate(
        () => performance.timeOrigin + performance.getEntriesByName('first-contentful-paint')[0].startTime,
    );
    starts.push(shownAt - startedAt);
    files.push(
        await page.evaluate(async () => {
            const file = new Uint8Array(64 << 20);
            const start = performance.now();
            await trevalon.invoke('lock_desktop_roster', file).catch(() => {});
            return performance.now() - start;
        }),
    );
    await stop();
}
console.log(`from the start of the process to the interface: ${median(starts).toFixed()} ms`);
console.log(`a file of 64 MiB from the page to its command:  ${median(files).toFixed()} ms`);

// Saves a result for every ride, and closes the competition again.
async function enterResults(packageText, transferCode) {
    const { epoch, roster } = await trevalon.invoke('import_workspace_slot', { packageText, transferCode });
    const invoke = (name, args) => trevalon.invoke(name, args, { headers: { 'x-trevalon-workspace-epoch': epoch } });
    for (const { id: programId } of roster.programs) {
        const { profile, rows } = await invoke('get_desktop_results', { programId });
        const marks = profile.elements.map(({ id }) => ({ elementId: id, mark: '7' }));
        const sheets = profile.assignments.map(({ id }) => ({ assignmentId: id, marks }));
        const input = { discipline: 'dressage', sheets, officialRecord: { disposition: 'score', schemeErrors: 0, technicalErrors: 0 } };
        const command = { expectedRevision: 0, input, paperConfirmed: true, operatorName: 'Анна' };
        for (const { performanceId } of rows) await invoke('save_desktop_result', { programId, performanceId, command });
    }
    await invoke('lock_desktop_roster');
}

async function measurePrinting() {
    const numbered = (count, make) => Array.from({ length: count }, (_, i) => make(i + 1));
    const sketch = {
        programs: numbered(10, (program) => ({
            name: `Программа ${program}`,
            profile: 'pony_1_1_2016',
            judges: [['H', 'Ким Олег'], ['C', 'Орлова Вера'], ['B', 'Ершов Пётр']],
            starts: numbered(30, (start) => [`Всадник ${start}`, `Лошадь ${start}`]),
        })),
    };
    const { page, home, stop } = await startProgram();
    const { press } = reader(page);

    const { file, code } = makeRoster(home, sketch);
    await page.evaluate(enterResults, readFileSync(file, 'utf8'), code);

    await openRoster(page, file, code);
    await press('Выгрузки');
    await page.select('.report-workspace select', 'final_protocol');
    await press('Предпросмотр');
    await page.waitForSelector('.desktop-report-document');
    const times = [];
    for (let round = 0; round < 5; round++) {
        const start = performance.now();
        await press('Сохранить PDF');
        await page.waitForSelector('.report-workspace-file');
        times.push(performance.now() - start);
    }
    await stop();
    return median(times);
}
console.log(`the PDF of a final protocol of 300 rides:       ${(await measurePrinting()).toFixed()} ms`);
