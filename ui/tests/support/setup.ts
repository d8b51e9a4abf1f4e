import { cleanup, configure } from '@testing-library/react';
import { afterEach } from 'vitest';

afterEach(cleanup);

// A busy computer takes its time. What never comes still fails.
configure({ asyncUtilTimeout: 30_000 });

// What the test's document lacks of a browser.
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
