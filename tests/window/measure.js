// Prints how long the window takes to show the interface, and a file of 64 MiB from the page to its command.
import { startProgram } from './program.js';

const median = (values) => values.sort((a, b) => a - b)[values.length >> 1];
const starts = [];
const files = [];
for (let round = 0; round < 5; round++) {
    const program = await startProgram();
    const [page] = await program.browser.pages();
    await page.waitForFunction(() => performance.getEntriesByName('first-contentful-paint').length);
    const shownAt = await page.evaluate(
        () => performance.timeOrigin + performance.getEntriesByName('first-contentful-paint')[0].startTime,
    );
    starts.push(shownAt - program.startedAt);
    files.push(
        await page.evaluate(async () => {
            const file = new Uint8Array(64 << 20);
            const start = performance.now();
            await trevalon.invoke('lock_desktop_roster', file).catch(() => {});
            return performance.now() - start;
        }),
    );
    await program.stop();
}
console.log(`from the start of the process to the interface: ${median(starts).toFixed()} ms`);
console.log(`a file of 64 MiB from the page to its command:  ${median(files).toFixed()} ms`);
