import { StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import { DesktopApp } from './frame/DesktopApp';
import './frame/base.css';

const root = document.getElementById('root');
if (root) {
    createRoot(root).render(
        <StrictMode>
            <DesktopApp />
        </StrictMode>,
    );
}
