import type { ComponentProps } from 'react';

// What went wrong, told at once to those who hear the page.
export const Alert = (paragraph: ComponentProps<'p'>) => <p {...paragraph} className="error" role="alert" />;
