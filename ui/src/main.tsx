import { StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import './frame/base.css';
import './frame/frame.css';
import { watchFocus } from './base/focus';
import { watchPointer } from './base/pointer';
import { watchPresses } from './base/presses';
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
