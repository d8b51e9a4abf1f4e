// When the page shows a document made for paper, an element with the attribute `data-printable`, printing gives that
// document and nothing around it. The rules for it stand in base.css.

window.addEventListener('beforeprint', () => {
    const documents = [...document.querySelectorAll<HTMLElement>('[data-printable]')];
    const shown = documents.find((element) => !element.closest('[hidden]'));
    if (!shown) return;
    shown.dataset.printed = 'document';
    for (let around = shown.parentElement; around; around = around.parentElement) around.dataset.printed = 'around';
});

window.addEventListener('afterprint', () => {
    for (const element of document.querySelectorAll<HTMLElement>('[data-printed]')) delete element.dataset.printed;
});
