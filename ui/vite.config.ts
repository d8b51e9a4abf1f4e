import { defineConfig } from 'vitest/config';

export default defineConfig({
    build: {
        // The engine of the program's window.
        target: 'chrome102',
        // The page may load nothing but its own module and stylesheet: no data: addresses, no inline script.
        assetsInlineLimit: 0,
        modulePreload: false,
        rollupOptions: { output: { inlineDynamicImports: true } },
    },
    test: {
        environment: 'jsdom',
        setupFiles: 'tests/support/setup.ts',
        include: ['tests/**/*.test.{ts,tsx}'],
    },
});
