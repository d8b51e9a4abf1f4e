import { cleanup, configure, getConfig } from '@testing-library/react';
import { afterEach } from 'vitest';
import { watchPresses } from '../../src/base/presses';

watchPresses();
afterEach(cleanup);

const { asyncWrapper } = getConfig();
configure({
    // A busy computer takes its time. What never comes still fails.
    asyncUtilTimeout: 30_000,
    // The page first shows an answer, and does what belongs to it in the next turn. A test goes on after that.
    asyncWrapper: (wait) =>
        asyncWrapper(async () => {
            const found = await wait();
            await new Promise((resolve) => setTimeout(resolve));
            return found;
        }),
});

// What the test's document lacks of a browser.
document.elementFromPoint = () => null;
window.scrollTo = window.scrollBy = () => undefined;
Element.prototype.scrollIntoView = () => undefined;
Blob.prototype.arrayBuffer = function () {
    return new Promise((resolve) => {
        const reader = new FileReader();
        reader.onload = () => resolve(reader.result as ArrayBuffer);
        reader.readAsArrayBuffer(this);
    });
};
Blob.prototype.text = async function () {
    return new TextDecoder().decode(await this.arrayBuffer());
};
