// A closed competition is named by its copy: the list of copies carries no competition names.
export const copyLabel = (id: string) => (id === 'legacy' ? 'Копия из предыдущей версии' : `Копия ${shorten(id)}`);

// One that the account prepared, for an operator with a personal code.
export const operatorCopyLabel = (id: string) => `Копия оператора ${shorten(id)}`;

const shorten = (id: string) => id.replaceAll('-', '').slice(0, 12).toUpperCase();
