// The drawings of the section buttons, as lines in a square of 16.

import type { ReactNode } from 'react';

const draw = (lines: string): ReactNode => (
    <svg className="desktop-event-icon" viewBox="0 0 16 16" aria-hidden="true">
        <path d={lines} />
    </svg>
);

export const icons = {
    house: draw('M2 7.5 8 2l6 5.5M3.5 6.5V14h9V6.5M6.5 14v-4h3v4'),
    people: draw(
        'M6 7.5a2.5 2.5 0 1 0 0-5 2.5 2.5 0 0 0 0 5M1.5 13.5c0-2.5 2-4 4.5-4s4.5 1.5 4.5 4M10.5 2.8a2.4 2.4 0 0 1 0 4.4M12 9.8c1.6.6 2.5 2 2.5 3.7',
    ),
    calendar: draw('M2 3.5h12V14H2zM2 7h12M5 1.5v3M11 1.5v3M5 10.5h3'),
    cup: draw(
        'M4.5 2h7v4a3.5 3.5 0 0 1-7 0zM4.5 3.5H2c0 2 1 3.5 2.7 3.7M11.5 3.5H14c0 2-1 3.5-2.7 3.7M8 9.5V12M5 14h6M6 14c0-1.3.8-2 2-2s2 .7 2 2',
    ),
    sheet: draw('M3.5 1.5H10L12.5 4v10.5h-9zM9.5 1.5v3h3M5.5 7.5h5M5.5 10h5M5.5 12.2h3'),
    arrows: draw('M2 5.5h11M10 2.5l3 3-3 3M14 10.5H3M6 7.5l-3 3 3 3'),
    box: draw('M1.5 3h13v3.5h-13zM2.5 6.5V14h11V6.5M6 9.5h4'),
};
