import type { Page } from "playwright-core";
import { beforeAll, expect, test } from "vitest";
import type { SourceRecord } from "../ui/src/api/contracts";
import { AiProvider } from "./ai_provider";
import { expectAccessible, openPage } from "./browser";
import { backend, keepWork, playLiterature } from "./literature";
import { giveScript, storeInterest, storeScript } from "./scripts";

let source: SourceRecord;
let page: Page;
playLiterature();
beforeAll(async () => {
    source = await keepWork({
        title: "Mobile health after stroke",
        doi: "10.1000/ictus",
        abstract_text:
            "METHODS: We randomized 1,299 patients with stroke. RESULTS: At 12 months, systolic blood pressure fell more in the intervention group: mean difference 2.8 mm Hg (95% CI 0.9 to 4.8).",
    });
});

const button = (name: string | RegExp) => page.getByRole("button", { name, exact: true });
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

test("the claims of a script are worked through by keyboard alone, and stay so", {
    timeout: 120_000,
}, async () => {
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
    await press("Enter");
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

test("a recorded talk is put right and signed, until a word of its script changes", {
    timeout: 120_000,
}, async () => {
    const script = storeScript(backend.dataDir, "Menos sal", [
        ["Menos sal para todos.", "Me lo contó la paciente con DNI 12345678Z."],
    ]);
    const { id: identity } = await backend.call("identity.get");
    storeInterest(backend.dataDir, identity, "sal");
    const session = await backend.call("media.dev_fixture_session", { seconds: 5 });
    const { piece } = await backend.call("media.edl_create", {
        session_id: session.id,
        range: { start_ns: 0, end_ns: 5_000_000_000 },
        aspect: "SQUARE1X1",
        title: "Menos sal",
    });
    giveScript(backend.dataDir, piece.id, script.id);
    page = await openPage(backend, `/revision?pieza=${piece.id}`);

    await button("1 bloqueante").click();
    await expect.poll(focused).toContain("posible dato personal crítico");
    await expectAccessible(page);
    await button("No es un dato personal").click();
    await button("0 bloqueantes").waitFor();
    await button("2 por revisar").click();
    await expect.poll(focused).toContain("conflicto de intereses declarado");
    await tabTo("Dar por resuelto…");
    await press("Enter");
    await page.keyboard.type("Lo digo al empezar.");
    await button("Dar por resuelto").click();
    await button("1 por revisar").waitFor();
    await button("1 sin confirmar").click();
    await expect.poll(focused).toContain("La hipertensión arterial afecta");
    // As an opinion it needs no source.
    await page.getByLabel("Tipo de afirmación").fill("Opinión");
    await page.keyboard.press("Enter");
    await page.getByLabel("Quién confirma").fill("Dra. Gil");
    await button("Confirmar").click();
    await button("0 sin confirmar").waitFor();

    await press("f");
    await tabTo("Quién firma la revisión");
    await page.keyboard.type("Dra. Gil");
    await tabTo("Nota");
    await page.keyboard.type("Vista con el equipo.");
    await expectAccessible(page);
    await tabTo("Aprobar y firmar");
    await press("Enter");
    await page.getByText("Aprobada por una persona").waitFor();
    await page.getByText("Vista con el equipo.").waitFor();
    await expectAccessible(page);
    const clearance = await backend.call("media.export_clearance", { piece_id: piece.id });
    expect(clearance).toMatchObject({ human_approved: true, blocking: [], draft_only_reasons: [] });

    script.scenes[0].blocks[0].text = "Menos sal para casi todos.";
    await backend.call("editorial.script_save", { script });
    await page.getByText("La aprobación anterior ya no es válida", { exact: true }).waitFor();
    // Whoever is that quick after signing may be told of it together with the signature, which is less exact.
    const reason = page.getByText(/Ha cambiado (el guion del que depende|una dependencia de) la pieza\./);
    await reason.waitFor();
    await page.getByText("Sin aprobación humana vigente").waitFor();
    await expectAccessible(page);
    // Whoever was elsewhere meanwhile, as at the desk, is told too.
    await page.getByRole("link", { name: "Archivo" }).click();
    await page.getByRole("heading", { name: "Archivo" }).waitFor();
    await page.goBack();
    await reason.waitFor();
    await page.close();
});

test("a publication takes proposed sources, and is signed beside its text", {
    timeout: 120_000,
}, async () => {
    const provider = await AiProvider.start();
    const [{ config, task_models }] = await backend.call("ai.providers");
    await backend.call("ai.provider_save", { ...config, task_models, base_url: provider.url });
    await backend.call("ai.key_set", { provider_id: config.id, key: "clave-de-prueba" });
    const links = [
        { claim_index: 1, source_id: source.id, relation: "SUPPORTS", rationale: "Da esa cifra." },
    ];
    provider.answer = { text: JSON.stringify({ links }) };

    page = await openPage(backend, "/publicaciones?nueva=POST_LINKEDIN");
    await page
        .getByRole("textbox", { name: /^Texto/ })
        .fill("A los 12 meses, la presión arterial bajó 2,8 mm Hg más en los pacientes con ictus.");
    await page.getByRole("tab", { name: "Revisión" }).click();
    await page.getByText("0 de 1 confirmada").waitFor();
    await expectAccessible(page);
    await button("Proponer fuentes").click();
    await page.getByRole("checkbox", { name: "Mobile health after stroke" }).check();
    await expectAccessible(page);
    await button("Proponer").click();
    await button("Autorizar y enviar").click();
    await page.locator(".claim").getByText("1 fuente propuesta").waitFor();

    // A text that is proposed for the same publication is another matter.
    provider.answer = { text: JSON.stringify({ units: [{ text: "La presión bajó." }] }) };
    await button(/^Borrador con/).click();
    await button("Autorizar y enviar").click();
    await button("Descartar").click();
    expect(await button("Ver la propuesta").count()).toBe(0);
    await page.locator(".claim").getByText("1 fuente propuesta").waitFor();

    // It waits while the user is elsewhere.
    await page.getByRole("link", { name: "Archivo" }).click();
    await page.getByRole("heading", { name: "Archivo" }).waitFor();
    await page.goBack();
    await page.getByRole("tab", { name: "Revisión" }).click();
    await button(/^A los 12 meses/).click();
    await page.getByText("Da esa cifra.").waitFor();
    await expectAccessible(page);
    await button("Aceptar Mobile health after stroke").click();
    await page.getByRole("list", { name: "Fuentes enlazadas" }).waitFor();
    await page.getByLabel("Quién confirma").fill("Dra. Gil");
    await button("Confirmar").click();
    await page.getByText("1 de 1 confirmada").waitFor();
    await page.getByLabel("Quién firma").fill("Dra. Gil");
    await button("Aprobar y firmar").click();
    await page.getByText("Firma de revisión vigente").waitFor();
    await page.getByText("Aprobada", { exact: true }).waitFor();
    await expectAccessible(page);

    // What he takes off isn't proposed to him again.
    await button(/^A los 12 meses/).click();
    await button("Quitar Mobile health after stroke").click();
    await page.getByRole("list", { name: "Fuentes enlazadas" }).waitFor({ state: "detached" });
    expect(await page.getByText("Da esa cifra.").count()).toBe(0);
    await page.close();
    await provider.stop();
});
