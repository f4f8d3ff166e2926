import { execFileSync } from "node:child_process";
import axe from "axe-core";
import { type Browser, chromium, type Page } from "playwright-core";
import { expect } from "vitest";
import type { Backend } from "./backend";

let browser: Promise<Browser> | undefined;

function startBrowser() {
    return chromium.launch({
        executablePath: execFileSync("which", ["chromium"], { encoding: "utf8" }).trim(),
        args: ["--disable-quic", "--disable-sync"],
    });
}

export async function closeBrowser() {
    await (await browser)?.close();
    browser = undefined;
}

// The page of the backend, in a window of the smallest size that it has to fit. Whatever breaks in it breaks the test.
// A token of its own stands in for the one that the development server gives the page.
export async function openPage(backend: Backend, path = "/", { token }: { token?: string } = {}) {
    browser ??= startBrowser();
    const context = await (await browser).newContext({
        viewport: { width: 1280, height: 800 },
        reducedMotion: "reduce",
        locale: "es-ES",
    });
    await context.addInitScript(hear);
    const page = await context.newPage();
    page.on("pageerror", (error) => {
        throw error;
    });
    if (token)
        await page.route("**/rpc/**", (route) =>
            route.continue({ url: new URL(`/rpc/${token}`, backend.url).href }),
        );
    await page.goto(backend.page(path));
    return page;
}

// What a screen reader is told stands where no locator finds it.
function hear() {
    const heard: string[] = [];
    const attach = Element.prototype.attachShadow;
    Element.prototype.attachShadow = function (options) {
        const root = attach.call(this, options);
        new MutationObserver((changes) => {
            for (const { addedNodes } of changes)
                for (const node of addedNodes)
                    if (node instanceof HTMLParagraphElement) heard.push(node.textContent);
        }).observe(root, { childList: true, subtree: true });
        return root;
    };
    Object.assign(window, { heard });
}

// Gives a function for all that has been told since.
export async function listen(page: Page) {
    const heard = () => page.evaluate(() => (window as unknown as { heard: string[] }).heard);
    const before = (await heard()).length;
    return async () => (await heard()).slice(before);
}

export async function expectAccessible(page: Page) {
    await page.evaluate(axe.source);
    const violations = await page.evaluate(async () => {
        const { violations } = await (window as unknown as { axe: typeof axe }).axe.run();
        return violations.map(({ id, nodes }) => ({ id, nodes: nodes.map(({ html }) => html) }));
    });
    expect(violations, page.url()).toEqual([]);
}
