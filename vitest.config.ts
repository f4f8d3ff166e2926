import { defineConfig } from "vitest/config";

// Beside the page's files stand its unit tests; tests/ drives the built programs from outside.
export default defineConfig({
    test: {
        include: ["ui/src/**/*.test.{ts,tsx}", "tests/**/*.test.ts"],
        // Some walk through every view, and others may run beside them.
        testTimeout: 240_000,
        hookTimeout: 120_000,
        // Each of these files runs a browser and the program beside it.
        maxWorkers: 5,
        expect: { poll: { timeout: 10_000 } },
        passWithNoTests: true,
    },
});
