import { defineConfig } from 'vitest/config';

// The page takes scripts, styles, images and fonts from the program alone, and opens no connection: its commands travel
// over the window's own channel. The development server needs its web socket and styles within the page.
const contentPolicy = (development: boolean) =>
    [
        "default-src 'self'",
        development ? 'connect-src ws://localhost:1420' : "connect-src 'none'",
        "worker-src 'self' blob:",
        development && "style-src 'self' 'unsafe-inline'",
        "object-src 'none'",
        "base-uri 'none'",
        "form-action 'none'",
        "frame-src 'none'",
    ]
        .filter(Boolean)
        .join('; ');

export default defineConfig({
    plugins: [
        {
            name: 'content-policy',
            transformIndexHtml: (_page, { server }) => [
                {
                    tag: 'meta',
                    attrs: { 'http-equiv': 'Content-Security-Policy', content: contentPolicy(server !== undefined) },
                    injectTo: 'head-prepend',
                },
            ],
        },
    ],
    build: {
        // The engine of the program's window.
        target: 'chrome102',
        // The page may load nothing but its own module and stylesheet: no data: addresses, no inline script.
        assetsInlineLimit: 0,
        modulePreload: false,
        rollupOptions: { output: { inlineDynamicImports: true } },
        chunkSizeWarningLimit: Infinity, // nothing is loaded over a network
    },
    server: { port: 1420, strictPort: true },
    test: {
        environment: 'jsdom',
        setupFiles: 'tests/support/setup.ts',
        include: ['tests/**/*.test.{ts,tsx}'],
        env: { TZ: 'Pacific/Chatham' }, // not where the competition is
        testTimeout: 60_000, // a busy computer fails no test
    },
});
