import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { expectAccessible, openPage } from "./browser";
import { backend, Literature, literature, playLiterature } from "./literature";

let page: Page;
playLiterature();

const button = (name: string) => page.getByRole("button", { name, exact: true });
const tab = (name: string | RegExp) => page.getByRole("tab", { name }).click();
const openIdea = () => page.locator(".ideas-row[data-open] .ideas-open");

// The next one, with all that there is to be decided on.
async function nextIdea(last: string | null) {
    await expect.poll(() => openIdea().textContent()).not.toBe(last);
    const title = (await openIdea().textContent()) ?? "";
    await page.getByRole("region", { name: title }).getByRole("heading", { name: title }).waitFor();
    return title;
}

test("ideas come from the lines, are gone through with the keys, and become a script", {
    timeout: 90_000,
}, async () => {
    for (const title of ["Ictus en mayores", "Ictus en adolescentes", "Ictus y deporte"])
        await literature.add({ title, pmid: String(title.length), doi: `10.1000/${title.length}` });
    await backend.call("editorial.line_save", {
        name: "Corazón",
        audience: "PATIENTS",
        keywords: ["ictus"],
        pubmed_queries: ["ictus"],
        cadence_days: 7,
        exclusions: [],
        evidence_types: [],
        language_notes: "",
        archived: false,
    });
    page = await openPage(backend, "/ideas");
    await button("Actualizar").waitFor();
    await expectAccessible(page);
    await button("Actualizar").click();
    await page.getByText("Ideas actualizadas").waitFor();
    await page.getByRole("button", { name: "Ictus en mayores" }).click();
    await page.getByText("para las palabras clave «ictus»").waitFor();
    await expectAccessible(page);

    const first = await openIdea().textContent();
    await page.keyboard.press("d");
    await button("Ya lo he tratado").click();
    await expectAccessible(page);
    await page.getByRole("dialog").getByRole("button", { name: "Descartar", exact: true }).click();
    const second = await nextIdea(first);
    await expect.poll(() => openIdea().evaluate((one) => one === document.activeElement)).toBe(true);
    await page.keyboard.press("a");
    await nextIdea(second);
    await page.keyboard.press("c");
    await page.getByRole("textbox", { name: "Texto del guion" }).waitFor();

    await page.goBack();
    await page.keyboard.press("n");
    await page.getByLabel("Título").fill("¿Cuánta sal es mucha?");
    await expectAccessible(page);
    await page.keyboard.press("Enter");
    await expect.poll(() => openIdea().textContent()).toBe("¿Cuánta sal es mucha?");
    for (const name of ["Fuentes y actualización", "Cómo se ordenan"]) {
        await tab(name);
        await page.getByRole("table").first().waitFor();
        await expectAccessible(page);
    }
    await page.close();
});

test("a correction changes only what was corrected", { timeout: 90_000 }, async () => {
    const { idea } = await backend.call("library.idea_create", {
        title: "Sal",
        summary: "Para el lunes",
        origin: "MANUAL",
    });
    page = await openPage(backend, `/ideas?idea=${idea.id}`);
    await button("Corregir").click();
    const field = (name: string) => page.getByRole("dialog").getByRole("textbox", { name });
    await field("Título").fill("Sal y tensión");
    // Somebody else, or a search.
    await backend.call("library.idea_update", { id: idea.id, patch: { summary: "Para el martes" } });
    await button("Guardar").click();
    await page.getByText("Idea corregida").waitFor();
    const { title, summary } = await backend.call("store.idea", { id: idea.id });
    expect([title, summary]).toEqual(["Sal y tensión", "Para el martes"]);
    await button("Corregir").click();
    await expect.poll(() => field("Resumen").inputValue()).toBe("Para el martes");
    await page.close();
});

test("a line that is gone filters nothing, and no idea is stored for it", async () => {
    const line = await backend.call("editorial.line_save", { name: "Piel", audience: "PATIENTS" });
    page = await openPage(backend, "/ideas");
    await page.getByLabel("Estado").selectOption("Todas");
    await page.getByLabel("Línea editorial").selectOption("Piel");
    await page.getByText("No hay ideas con estos filtros.").waitFor();
    await backend.call("editorial.line_delete", { id: line.id });
    await page.locator(".ideas-open").first().waitFor();
    await page.keyboard.press("n");
    await page.getByLabel("Título").fill("Lunares");
    await page.keyboard.press("Enter");
    await page.getByText("Idea añadida al tablón").waitFor();
    const [idea] = (await backend.call("library.ideas")).filter(({ title }) => title === "Lunares");
    expect(idea.line_name).toBeUndefined();

    // Who goes on writing does so in what was just added.
    await page.locator("textarea:focus").waitFor();
    await page.keyboard.type("Gripe");
    await page.keyboard.press("Tab");
    await expect.poll(async () => (await backend.call("store.idea", { id: idea.id })).summary).toBe("Gripe");
    await page.close();
});

test("an idea becomes a post, also where no project was chosen for it", async () => {
    const { idea } = await backend.call("library.idea_create", { title: "Siesta", origin: "MANUAL" });
    page = await openPage(backend, `/ideas?idea=${idea.id}`);
    await button("Crear publicación…").click();
    await page.getByRole("menuitem", { name: "Post de LinkedIn" }).click();
    await page.getByRole("heading", { name: "Siesta", exact: true }).waitFor();
    await page.close();
});

test("who has gone elsewhere before a script is made stays there", async () => {
    const { idea } = await backend.call("library.idea_create", { title: "Dormir", origin: "MANUAL" });
    page = await openPage(backend, `/ideas?idea=${idea.id}`);
    let resume = () => {};
    const hasGone = new Promise<void>((resolve) => {
        resume = resolve;
    });
    await page.route("**/rpc/**", async (route) => {
        if (route.request().postDataJSON().cmd === "library.idea_convert") await hasGone;
        await route.continue();
    });
    await button("Convertir en guion").click();
    await page.getByRole("link", { name: "Perfil" }).click();
    await page.getByRole("heading", { name: "Perfil", exact: true }).waitFor();
    resume();
    await page.getByText("Borrador de guion creado").waitFor();
    expect(new URL(page.url()).pathname).toBe("/perfil");
    await page.close();
});

test("a line is searched after another one that somebody has asked for", { timeout: 90_000 }, async () => {
    const addLine = async (name: string) =>
        (await backend.call("editorial.line_save", { name, audience: "PATIENTS", keywords: [name] })).id;
    const [first, second] = [await addLine("migraña"), await addLine("gota")];
    await literature.add({ title: "Gota en mayores", doi: "10.1000/gota" });
    page = await openPage(backend, "/ideas");
    await page.getByLabel("Línea editorial").selectOption(second);
    await literature.set("CROSSREF", { delay_ms: 1_000 });
    await backend.call("library.ideas_refresh", { today: "2027-01-01", line_id: first });
    await page.keyboard.press("Control+k");
    await page.keyboard.type("Actualizar");
    await page
        .getByRole("option", { name: /^Actualizar/ })
        .first()
        .click();
    await page.getByRole("button", { name: "Gota en mayores" }).waitFor();
    await literature.set("CROSSREF", {});
    await page.close();
});

test("a new article becomes an idea, and one service that refuses hides nothing of the other", {
    timeout: 90_000,
}, async () => {
    await literature.add({ title: "Asma en mayores", pmid: "77", abstract_text: "Asthma in the elderly." });
    await backend.call("library.focus_area_save", {
        label: "asma",
        keywords: ["asma"],
        mesh_uis: [],
        include_guidelines: true,
        mesh_reviewed: false,
    });
    await literature.set("OPENALEX", { status: 429 });
    page = await openPage(backend, "/novedades");
    const card = page.getByRole("article", { name: "Asma en mayores" });
    // Whatever is asked for finds it, guidelines too.
    await tab(/^Guías/);
    await card.waitFor();
    await page.getByText("cuota agotada").first().waitFor();
    await expectAccessible(page);
    await card.getByRole("button", { name: "Resumen y consulta" }).click();
    await page.getByText("Asthma in the elderly.", { exact: true }).waitFor();
    await expectAccessible(page);
    await card.getByRole("button", { name: "Guardar como idea" }).click();
    await card.getByRole("link", { name: "Ver la idea" }).click();
    await expect.poll(() => openIdea().textContent()).toBe("Asma en mayores");
    await page.goBack();
    for (const name of [/^Artículos/, /^Estrategias/, /^Mis áreas/]) {
        await tab(name);
        await expectAccessible(page);
    }
    await page.close();
});

test("an article brings its title and its source into a script, and into a thread", {
    timeout: 60_000,
}, async () => {
    page = await openPage(backend, "/novedades");
    await tab(/^Guías/);
    const begin = () =>
        page
            .getByRole("article", { name: "Asma en mayores" })
            .getByRole("link", { name: "Crear guion" })
            .click();
    await begin();
    const title = page.getByRole("textbox", { name: /^Título/ });
    await expect.poll(() => title.inputValue()).toBe("Asma en mayores");
    await expectAccessible(page);
    await button("Crear guion").click();
    // The cursor stands in the block that the source supports, and so the panel shows it.
    await page.getByRole("heading", { name: "Tesis" }).waitFor();
    await button("Quitar esta fuente del bloque").waitFor();

    await page.getByRole("link", { name: "Novedades", exact: true }).click();
    await begin();
    await page.getByLabel("Plantilla").selectOption({ label: "Hilo (en Publicaciones)" });
    await title.fill("Asma a los ochenta");
    await button("Escribirlo en Publicaciones").click();
    await page.waitForURL(/publicaciones\?pieza=/);
    const { searchParams } = new URL(page.url());
    const thread = await backend.call("editorial.publication_get", {
        piece_id: searchParams.get("pieza") ?? "",
    });
    expect(thread.piece).toMatchObject({ kind: "THREAD", title: "Asma a los ochenta" });
    expect(thread.units[0].source_ids).toHaveLength(1);
    await page.close();
});

test("what a search brings leaves the open card where it is", { timeout: 90_000 }, async () => {
    for (let number = 1; number <= 8; number++)
        await literature.add({ title: `Sueño y turnos, parte ${number}`, pmid: `80${number}` });
    const addArea = (label: string) =>
        backend.call("library.focus_area_save", {
            label,
            keywords: [label],
            mesh_uis: [],
            include_guidelines: true,
            mesh_reviewed: false,
        });
    await addArea("sueño");
    page = await openPage(backend, "/novedades");
    await tab(/^Guías/);
    const card = page.getByRole("article", { name: "Sueño y turnos, parte 1" });
    const list = page.getByRole("region", { name: "Guías y consensos" });
    await expect
        .poll(async () => {
            await list.evaluate((area) => area.scrollTo(0, area.scrollHeight));
            return card.isVisible();
        })
        .toBe(true);
    await card.getByRole("button", { name: "Resumen y consulta" }).click();
    await card.getByText("Visto por primera vez").first().waitFor();
    await page.getByRole("button", { name: "Buscar ahora", disabled: false }).waitFor();
    const place = async () =>
        Math.round(((await card.boundingBox())?.y ?? 0) - ((await list.boundingBox())?.y ?? 0));
    const before = await place();

    const others = await Literature.start(backend);
    for (let number = 1; number <= 9; number++)
        await others.add({ title: `Siesta y memoria, parte ${number}`, pmid: `90${number}` });
    await addArea("siesta");
    await page.getByRole("tab", { name: /^Guías.*\((1[7-9]|2\d)\)/ }).waitFor();
    expect(await place()).toBe(before);
    await page.close();
    await others.stop();
});

test("a recording becomes a post and two clips", { timeout: 90_000 }, async () => {
    const session = await backend.call("media.dev_fixture_session", { seconds: 24 });
    await backend.call("library.onboarding_complete", {});
    page = await openPage(backend);
    await page.getByRole("button", { name: `Piezas derivadas de «${session.title}»` }).click();
    const choices = page.getByRole("dialog").getByRole("checkbox");
    await choices.first().waitFor();
    await expectAccessible(page);
    await choices.first().check();
    await choices.last().check();
    await button("Crear 2 piezas").click();
    await page.getByRole("heading", { name: "Ya creadas" }).waitFor();
    await expectAccessible(page);
    await expect.poll(() => page.evaluate(() => document.activeElement?.textContent)).toBe("Abrir pieza");
    await page.keyboard.press("Enter");
    await expect.poll(() => new URL(page.url()).searchParams.get("pieza")).not.toBe(null);
    await page.close();
});
