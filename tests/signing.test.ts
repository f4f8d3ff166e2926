import { readFileSync } from "node:fs";
import type { Page } from "playwright-core";
import { beforeAll, expect, test } from "vitest";
import type { SourceRecord } from "../ui/src/api/contracts";
import { expectAccessible, openPage } from "./browser";
import { backend, keepWork, playLiterature } from "./literature";
import { storeScript } from "./scripts";

let source: SourceRecord;
let page: Page;
playLiterature();
beforeAll(async () => {
    source = await keepWork({
        title: "Mobile health after stroke",
        doi: "10.1000/ictus",
        abstract_text: "At 12 months, systolic blood pressure fell more: mean difference 2.8 mm Hg.",
    });
    page = await openPage(backend);
    await page.context().grantPermissions(["clipboard-read", "clipboard-write"]);
});

const button = (name: string | RegExp) => page.getByRole("button", { name, exact: true });
const field = (name: string) => page.getByRole("textbox", { name, exact: true });
const text = (words: string) => page.getByText(words, { exact: true });
const opened = () => new URL(page.url()).searchParams.get("pieza") ?? "";
const goTo = (path: string) => page.goto(new URL(path, backend.url).href);

async function sign() {
    await page.getByLabel("Quién firma").fill("Dra. Gil");
    // While the review is read anew, nothing is signed: whoever is told so presses once more.
    const isSigned = () => text("Firma de revisión vigente").isVisible();
    const press = () => button("Aprobar y firmar").click({ timeout: 1_000 });
    await expect.poll(async () => (await isSigned()) || (await press().then(isSigned, isSigned))).toBe(true);
    await text("Aprobada").waitFor();
}

test("each sentence takes its own passage to whatever is made of its script", async () => {
    const effects = [
        ["Caminar a diario reduce la tensión arterial.", "Walking every day lowered blood pressure."],
        ["El tabaco aumenta el riesgo de infarto.", "Smoking increased the risk of infarction."],
        ["La fruta entera reduce el riesgo de ictus.", "Whole fruit reduced the risk of stroke."],
    ];
    const script = storeScript(
        backend.dataDir,
        "Hábitos",
        effects.map(([sentence]) => [sentence]),
    );
    const expected: string[] = [];
    for (const claim of await backend.call("evidence.claims_extract", { script_id: script.id })) {
        const quote = effects.find(([sentence]) => sentence === claim.text)?.[1] ?? "";
        const study = await keepWork({
            title: `Randomized trial: ${quote}`,
            doi: `10.1000/${quote.slice(0, 5).trim().toLowerCase()}`,
            abstract_text: quote,
        });
        const [link] = (
            await backend.call("evidence.claim_link", {
                claim_id: claim.id,
                source_id: study.id,
                relation: "SUPPORTS",
                quote,
            })
        ).links;
        expected.push([claim.text, study.id, link.evidence_span_id].join(" "));
    }
    for (const kind of ["NEWSLETTER", "POST_LINKEDIN", "THREAD", "CAROUSEL"] as const) {
        const { piece } = await backend.call("editorial.publication_create", {
            kind,
            origin_kind: "SCRIPT",
            origin_id: script.id,
        });
        const { claims } = await backend.call("evidence.review_piece", { piece_id: piece.id });
        const found = claims.map(({ text, links }) =>
            [text, ...links.flatMap((link) => [link.source_id, link.evidence_span_id])].join(" "),
        );
        expect(found.sort(), kind).toEqual([...expected].sort());
        for (const { id } of claims)
            await backend.call("evidence.claim_confirm", {
                claim_id: id,
                confirmed: true,
                reviewer_name: "Dra. Gil",
            });
        await backend.call("evidence.sign", {
            piece_id: piece.id,
            decision: "APPROVED",
            reviewer_name: "Dra. Gil",
        });
        expect((await backend.call("store.piece", { id: piece.id })).status).toBe("APPROVED");
    }
});

test("a thread for patients leaves as it was signed, and is a draft after one changed word", {
    timeout: 120_000,
}, async () => {
    const claim = "A los 12 meses, la presión arterial bajó 2,8 mm Hg más en los pacientes con ictus.";
    const script = storeScript(backend.dataDir, "Tras un ictus", [[claim, "Consulta a tu médico."]]);
    script.scenes[0].blocks[0].source_ids = [source.id];
    await backend.call("editorial.script_save", { script });
    const { piece } = await backend.call("editorial.publication_create", {
        kind: "THREAD",
        origin_kind: "SCRIPT",
        origin_id: script.id,
    });
    await goTo(`/publicaciones?pieza=${piece.id}`);
    await button("Variante…").click();
    await page.getByLabel("Audiencia de la variante").selectOption("Pacientes");
    await button("Crear variante").click();
    await expect.poll(opened).not.toBe(piece.id);

    await button("Enviar a revisión").click();
    expect(await page.evaluate(() => document.activeElement?.textContent)).toBe("Revisión");
    await button(/^A los 12 meses/).click();
    await page.getByRole("list", { name: "Fuentes enlazadas" }).waitFor();
    await page.getByLabel("Quién confirma").fill("Dra. Gil");
    await button("Confirmar").click();
    // Then the next one is open.
    await text("1 de 2 confirmadas").waitFor();
    await button("Excluir").click();
    await text("1 de 1 confirmada").waitFor();
    await sign();

    await button("Copiar").click();
    await text("Texto copiado al portapapeles").waitFor();
    expect(await page.evaluate(() => navigator.clipboard.readText())).toContain(claim);
    await button("Exportar…").click();
    await text("Texto revisado y firmado").waitFor();
    await expectAccessible(page);
    for (const [ending, name] of [
        ["txt", "Texto (.txt)"],
        ["md", "Markdown (.md)"],
        ["docx", "Word (.docx)"],
    ]) {
        await button(name).click();
        const path = page.locator(".mono", { hasText: `Tras un ictus — Pacientes (Hilo).${ending}` });
        await path.waitFor();
        expect(readFileSync((await path.textContent()) ?? "").length).toBeGreaterThan(100);
    }
    await page.keyboard.press("Escape");
    await text("Exportada").waitFor();

    await field("Texto de Elemento 1").press("Control+End");
    await page.keyboard.type(" Ya.");
    await text("Sin firma de revisión").waitFor();
    await text("En revisión").waitFor();
    await button("Copiar").click();
    await text("Borrador copiado al portapapeles").waitFor();
});

test("patients' data in text and title keep a publication here until somebody has decided on both", {
    timeout: 120_000,
}, async () => {
    await goTo("/publicaciones?nueva=POST_LINKEDIN");
    await field("Texto de Texto").fill("Vi a la paciente con DNI 12345678Z en consulta.");
    await field("Título de trabajo").fill("La paciente con DNI 87654321X");
    // Nobody has looked at the review yet.
    await button("Copiar").click();
    await text("No se puede exportar ni copiar: hay puntos bloqueantes sin resolver.").waitFor();
    await button("Exportar…").click();
    await button("Ir a Revisión").click();
    await text("Hay 2 posibles datos personales críticos sin revisar en esta pieza.").waitFor();
    await expectAccessible(page);
    await button("No es un dato personal").first().click();
    await text("Hay 1 posible dato personal crítico sin revisar en esta pieza.").waitFor();
    await button("No es un dato personal").click();
    await page.getByText("Puntos bloqueantes:").waitFor({ state: "detached" });
    await button("Copiar").click();
    await text("Borrador copiado al portapapeles").waitFor();
});

test("what a slide claims is reviewed with its piece, whose approval ends when a slide changes", {
    timeout: 120_000,
}, async () => {
    await goTo("/publicaciones?nueva=CAROUSEL");
    await field("Texto de Lámina 1 · Portada").fill("Hola.");
    const piece = opened();
    await page.getByRole("tab", { name: "Plataforma" }).click();
    await button("Crear mazo en Láminas").click();
    await field("Título del mazo").waitFor();
    const deck = new URL(page.url()).searchParams.get("mazo") ?? "";
    const write = async (words: string) => {
        await goTo(`/laminas?mazo=${deck}`);
        await page.locator("[data-element]").first().dblclick();
        await page.keyboard.press("Control+a");
        await page.keyboard.type(words);
        // The last letters are stored when one leaves.
        await page.getByRole("link", { name: "Publicaciones" }).click();
        await page.getByRole("heading", { name: "Publicaciones" }).waitFor();
        await goTo(`/publicaciones?pieza=${piece}`);
        await page.getByRole("tab", { name: "Revisión" }).click();
    };
    await write("La presión arterial es un riesgo tras un ictus.");
    await button(/^La presión arterial es/).click();
    await page.getByLabel("Tipo de afirmación").fill("Opinión");
    await page.keyboard.press("Enter");
    await page.getByLabel("Quién confirma").fill("Dra. Gil");
    await button("Confirmar").click();
    await text("1 de 1 confirmada").waitFor();
    await sign();
    await write("Adiós.");
    await page.getByText("ha cambiado desde la firma").first().waitFor();
    await text("En revisión").waitFor();
});
