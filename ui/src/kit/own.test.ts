import { readdirSync, readFileSync } from "node:fs";
import { join, resolve } from "node:path";
import { expect, test } from "vitest";

const folder = resolve(import.meta.dirname, "..");
const read = (file: string) => readFileSync(join(folder, file), "utf8");

const SET_IN = { css: /(?<![\w-])(--[\w-]+)\s*:/g, tsx: /"(--[\w-]+)"/g };

test("a property that is set elsewhere than at the root is for its element alone", () => {
    const own = new Set(read("kit/own.css").match(/--[\w-]+/g));
    const inherited = readdirSync(folder, { recursive: true, encoding: "utf8" }).flatMap((file) => {
        const pattern = SET_IN[file.split(".").at(-1) as keyof typeof SET_IN];
        if (!pattern) return [];
        const set = read(file)
            .replace(/:root\s*\{[^}]*\}/g, "")
            .matchAll(pattern);
        return [...set].filter(([, name]) => !own.has(name)).map(([, name]) => `${file}: ${name}`);
    });
    expect(inherited).toEqual([]);
});
