// A closed competition is named by its copy: the list of copies carries no competition names.
export const copyLabel = (id: string) =>
    id === 'legacy' ? 'Копия из предыдущей версии' : `Копия ${id.replaceAll('-', '').slice(0, 12).toUpperCase()}`;
