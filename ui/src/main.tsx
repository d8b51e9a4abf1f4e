import { StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import './frame/base.css';
import './frame/frame.css';
import { watchFocus } from './controls/focus';
import { watchPointer } from './controls/pointer';
import { watchPresses } from './controls/presses';
import { DesktopApp } from './frame/DesktopApp';

watchPresses();
watchFocus();
watchPointer();

const root = document.getElementById('root');
if (root) {
    createRoot(root).render(
        <StrictMode>
            <DesktopApp />
        </StrictMode>,
    );
}
