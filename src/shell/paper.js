// Called with a selector. Gives the document for paper that the page shows, if it matches, as the text of a page of its own:
// the first element that is marked as printable and not hidden, within empty copies of the elements around it, since the
// stylesheet knows it by them. Their look on paper stands in ui/src/frame/base.css.
(selector) => {
    const shown = [...document.querySelectorAll('[data-printable]')].find((element) => !element.closest('[hidden]'));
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
    const styles = [...document.head.querySelectorAll('title, style, link')].map((element) => element.outerHTML);
    return '<!doctype html>' + wrap(document.documentElement, 'around', `<base href="${document.baseURI}">${styles.join('')}${page}`);
}
