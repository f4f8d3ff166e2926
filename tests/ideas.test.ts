import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { Backend } from "./backend";
import { closeBrowser, expectAccessible, openPage } from "./browser";
import { Literature } from "./literature";

let literature: Literature;
let backend: Backend;
let page: Page;
beforeAll(async () => {
    literature = await Literature.start();
    backend = await Backend.start({ environment: { VELLAMOR_EGRESS_ALLOW_LOOPBACK: "1" } });
});
afterAll(async () => {
    await closeBrowser();
    await backend.stop();
    await literature.stop();
});
