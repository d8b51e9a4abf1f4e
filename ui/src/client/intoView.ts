// For the `ref` of what an action brings, such as the name of a saved file: the user sees it without scrolling.
export const intoView = (element: HTMLElement | null) => element?.scrollIntoView({ block: 'nearest' });

// Leads the user on to a section that an action brought. It needs a `tabIndex` of -1.
export function leadTo(section: HTMLElement | null) {
    section?.scrollIntoView({ behavior: 'smooth' });
    section?.focus({ preventScroll: true });
}
