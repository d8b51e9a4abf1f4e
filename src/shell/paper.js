// The document for paper that the page shows: the first element that is marked as printable and not hidden.
(() => {
    const shown = [...document.querySelectorAll('[data-printable]')].find((element) => !element.closest('[hidden]'));

    // Its mark is its name, here without what the name of a file can't have. That has 255 bytes, two for a Russian letter.
    const readName = () => {
        const name = (shown?.dataset.printable ?? '').replace(/[\s\p{Cc}\\/:*?"<>|]+/gu, ' ');
        return [...name].slice(0, 100).join('').trim();
    };

    // Called with a selector. Gives the document, if it matches, as the text of a page of its own: within empty copies of the
    // elements around it, since the stylesheet knows it by them. Their look on paper stands in ui/src/frame/base.css.
    const copyPage = (selector) => {
        if (!shown?.matches(selector)) return null;

        const wrap = (element, printed, content) => {
            const copy = element.cloneNode(false);
            copy.dataset.printed = printed;
            const end = `</${element.localName}>`;
            return copy.outerHTML.slice(0, -end.length) + content + end;
        };
        let page = wrap(shown, 'document', shown.innerHTML);
        for (let element = shown.parentElement; element !== document.documentElement; element = element.parentElement)
            page = wrap(element, 'around', page);
        const styles = [...document.head.querySelectorAll('style, link')].map((element) => element.outerHTML);
        return '<!doctype html>' + wrap(document.documentElement, 'around', `<base href="${document.baseURI}">${styles.join('')}${page}`);
    };

    return { readName, copyPage };
})()
