import { spawn } from "node:child_process";
import { once } from "node:events";
import { resolve } from "node:path";
import { createInterface } from "node:readline";
import { afterAll, beforeAll, expect, test } from "vitest";
import { Backend } from "./backend";
import { closeBrowser, openPage } from "./browser";

// A Wayland desktop that does what it is told, and tells when it asks its user.
const portal = spawn(resolve(import.meta.dirname, "../build/test/portal"), {
    stdio: ["pipe", "pipe", "inherit"],
});
const said = createInterface(portal.stdout);
let questions = 0;
let backend: Backend;
beforeAll(async () => {
    const [environment] = await once(said, "line");
    said.on("line", () => ++questions);
    backend = await Backend.start({ environment: JSON.parse(environment) });
});
afterAll(async () => {
    await closeBrowser();
    await backend.stop();
    portal.stdin.end();
});

test("whoever shares his screen knows what comes, may refuse, is asked once and can choose again", async () => {
    const page = await openPage(backend, "/plato");
    const button = (name: string) => page.getByRole("button", { name, exact: true });
    await page.getByLabel("Cámara").selectOption("");
    await page.getByLabel("Micrófono").selectOption("synthetic:mic");
    await page.getByLabel("Pantalla o ventana").selectOption("portal:screen");
    await page.getByText("te preguntará qué pantalla quieres compartir").waitFor();
    expect(questions).toBe(0);

    portal.stdin.write("refuse\n");
    await button("Comprobar y preparar").click();
    await page.getByText("No has compartido la pantalla. Se grabará todo lo demás.").waitFor();

    portal.stdin.write("allow\n");
    const prepare = async () => {
        await button("Cambiar dispositivos").click();
        await button("Comprobar y preparar").click();
        await page.getByText("hay imagen y señal de audio").waitFor();
    };
    await prepare();
    expect(questions).toBe(2);
    await prepare();
    expect(questions).toBe(2);
    await button("Cambiar dispositivos").click();
    await button("Elegir otra pantalla").click();
    await button("Comprobar y preparar").click();
    await button("Grabar").waitFor();
    expect(questions).toBe(3);
});
