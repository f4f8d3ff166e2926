import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { Backend } from "./backend";
import { closeBrowser, expectAccessible, openPage } from "./browser";
import { Literature } from "./literature";
import { storeScript } from "./scripts";

let backend: Backend;
let literature: Literature;
let page: Page;
beforeAll(async () => {
    backend = await Backend.start({ environment: { VELLAMOR_EGRESS_ALLOW_LOOPBACK: "1" } });
    literature = await Literature.start(backend);
});
afterAll(async () => {
    await closeBrowser();
    await literature.stop();
    await backend.stop();
});

const press = async (...keys: string[]) => {
    for (const key of keys) await page.keyboard.press(key);
};
const focused = () => page.evaluate(() => document.activeElement?.textContent);
// Moves on with Tab to what is called like this.
async function tabTo(name: string | RegExp) {
    for (let step = 0; step < 40; step++) {
        await press("Tab");
        const label = await page.evaluate(() => {
            const element = document.activeElement as HTMLInputElement | null;
            return element?.ariaLabel ?? element?.labels?.[0]?.textContent ?? element?.textContent ?? "";
        });
        if (typeof name === "string" ? label === name : name.test(label)) return;
    }
    throw new Error(`Tab doesn't lead to ${name}`);
}

// The whole abstract becomes the passage.
async function linkSource() {
    await tabTo("Enlazar una fuente");
    await press("Enter");
    await tabTo(/^Elegir Mobile health/);
    await press("Enter");
    await tabTo("Resumen de la fuente");
    await press("Control+a");
    await expectAccessible(page);
    await tabTo("Enlazar");
    await press("Enter");
    await expect.poll(focused).toBe("Enlazar una fuente");
}

const abstract =
    "METHODS: We randomized 1,299 patients with stroke. RESULTS: At 12 months, systolic blood pressure fell more in the intervention group: mean difference 2.8 mm Hg (95% CI 0.9 to 4.8).";

test("the claims of a script are worked through by keyboard alone, and stay so", {
    timeout: 120_000,
}, async () => {
    await literature.add({
        title: "Mobile health after stroke",
        doi: "10.1000/ictus",
        abstract_text: abstract,
    });
    await backend.call("evidence.source_resolve", { identifier: "10.1000/ictus" });
    const script = storeScript(backend.dataDir, "Tras un ictus", [
        [
            "A los 12 meses, la presión arterial bajó 2,8 mm Hg más en los pacientes con ictus. Consulta a tu médico antes de cambiar nada.",
            "La presión arterial siempre es un riesgo tras un ictus. Aquí no se afirma nada.",
        ],
    ]);
    page = await openPage(backend, `/revision?guion=${script.id}`);
    await page.getByText("Todavía no hay afirmaciones").waitFor();
    await expectAccessible(page);
    await tabTo("Detectar afirmaciones");
    await press("Enter");
    await page.getByText("0 de 3 confirmadas").waitFor();
    await expectAccessible(page);

    await tabTo(/^A los 12 meses/);
    await press("Enter");
    await linkSource();
    await expectAccessible(page);
    await tabTo("Quién confirma");
    await page.keyboard.type("Dra. Gil");
    await press("Enter");
    // The next one that needs something is open.
    await expect.poll(focused).toMatch(/^Consulta a tu médico/);
    await tabTo("Excluir");
    await press("Enter");
    await expect.poll(focused).toMatch(/^La presión arterial siempre/);
    await tabTo("Dar por resuelto…");
    await press("Enter");
    await page.keyboard.type("Lo dice así la guía.");
    await expectAccessible(page);
    await tabTo("Dar por resuelto");
    await press("Enter");
    await page.getByText("Tu nota: Lo dice así la guía.").waitFor();
    await linkSource();
    await tabTo("Confirmar");
    await press("Enter");
    await expect.poll(focused).toBe("2 de 2 confirmadas");

    await tabTo("Añadir afirmación");
    await press("Enter");
    await page.keyboard.type("Aquí no se afirma nada.");
    await expectAccessible(page);
    await tabTo("Añadir");
    await press("Enter");
    await expect.poll(focused).toBe("Aquí no se afirma nada.");
    await tabTo("Tipo de afirmación");
    await page.keyboard.type("Opi");
    await page.getByText("Falta tu confirmación.").waitFor();
    await tabTo("Confirmar");
    await press("Enter");
    await expect.poll(focused).toBe("3 de 3 confirmadas");

    await page.reload();
    await page.getByText("3 de 3 confirmadas").waitFor();
    await page.getByRole("button", { name: /^La presión arterial siempre/ }).click();
    await page.getByText("Tu nota: Lo dice así la guía.").waitFor();
    await page.getByRole("blockquote").getByText("mean difference 2.8 mm Hg").waitFor();
    await expectAccessible(page);
});
