import { existsSync, mkdirSync, mkdtempSync, readdirSync, renameSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { Backend } from "./backend";
import { closeBrowser, expectAccessible, openPage } from "./browser";

let backend: Backend;
let page: Page;
let elsewhere: string;
beforeAll(async () => {
    backend = await Backend.start();
    elsewhere = mkdtempSync(join(tmpdir(), "vellamor-disk-"));
});
afterAll(async () => {
    await closeBrowser();
    await backend.stop();
    rmSync(elsewhere, { recursive: true });
});

const button = (name: string | RegExp) => page.getByRole("button", { name, exact: true });
const field = (name: string | RegExp) => page.getByLabel(name, { exact: true });
const openTab = (name: string) => page.getByRole("tab", { name, exact: true }).click();

// As for somebody who has been welcomed.
async function openHome(to: Backend) {
    const opened = await openPage(to, "/ideas");
    await opened.route("**/rpc/**", (route) =>
        route.request().postDataJSON().cmd === "store.brand_profile"
            ? route.fulfill({ json: { ok: true, data: { onboarding_completed_at: "2026" } } })
            : route.continue(),
    );
    await opened.getByRole("link", { name: "Inicio" }).click();
    return opened;
}

test("home leads from a few notes to the studio, and shows what is there", async () => {
    const session = await backend.call("media.dev_fixture_session", { seconds: 3 });
    page = await openHome(backend);
    await page.getByRole("link", { name: session.title }).waitFor();
    await expectAccessible(page);
    // The ways to create, the scripts and the latest recordings need no scrolling.
    for (const name of ["Vídeo", "Escritorio", session.title])
        expect(
            (await page.getByRole("main").getByRole("link", { name }).first().boundingBox())?.y,
        ).toBeLessThan(700);

    // Of a recording whose disk is out nothing can be edited, and of one that lacks a file not all.
    await page.getByText("Lista para montar").waitFor();
    const [track] = session.tracks;
    const file = join(session.root_dir, track.dir, track.segments[0].file);
    for (const [path, state] of [
        [session.root_dir, "No está en disco ahora"],
        [file, "Le faltan archivos en disco"],
    ]) {
        renameSync(path, `${path}-fuera`);
        await page.reload();
        await page.getByText(state).waitFor();
        renameSync(`${path}-fuera`, path);
    }

    await field("Idea o notas para improvisar").fill("Sal oculta\n- pan\n- queso");
    await button("Grabar con estas notas").click();
    await page.waitForURL(/\/plato\?guion=.*preparar=1/);
    await page.getByRole("link", { name: "Inicio" }).click();
    await button("Grabar «Notas: Sal oculta»").waitFor();
    await page.close();
});

test("a project is planned, found, moved, linked again, trashed, restored and purged", {
    timeout: 120_000,
}, async () => {
    page = await openPage(backend, "/archivo");
    await button("Proyecto").click();
    await field("Nombre").fill("Menos sal");
    await page.keyboard.press("Enter");
    await page.getByRole("heading", { name: "Menos sal" }).waitFor();
    // However many there are, the next Tab leads from the one that is open to what is in it.
    await button("Menos sal 0 piezas").focus();
    await page.keyboard.press("Tab");
    await page.locator("button:focus", { hasText: "Archivar" }).waitFor();
    const id = new URL(page.url()).searchParams.get("proyecto") ?? "";
    await button("Nueva pieza").click();
    await field("Título").fill("Pan sin sal");
    await page.keyboard.press("Enter");
    await button("Pan sin sal").waitFor();
    await expectAccessible(page);

    // What is typed is saved whatever comes next.
    await button("Pan sin sal").click();
    await field("Título").fill("Pan con menos sal");
    await expectAccessible(page);
    await page.keyboard.press("Escape");
    await button("Pan con menos sal").click();
    await field("Fecha planificada").fill("15/6/2026");
    await field("Etiquetas").last().fill("pan, sal");
    await page.keyboard.press("Tab");
    await page.getByText("Cambios: etiquetas").waitFor();
    await page.keyboard.press("Escape");

    // What goes by mistake comes back from the notice.
    await button("Pan con menos sal").click();
    await button("Eliminar pieza…").click();
    await expectAccessible(page);
    await button("Confirmar eliminación").click();
    await page.getByText("Este proyecto aún no tiene piezas.").waitFor();
    await button("Restaurar").click();
    await button("Pan con menos sal").waitFor();

    await page.getByRole("checkbox", { name: "Seleccionar todas las piezas" }).check();
    // The keys pass over other states, which would end an approval.
    await page.getByRole("toolbar").getByLabel("Cambiar estado").focus();
    for (const key of ["ArrowDown", "ArrowDown", "ArrowDown"]) await page.keyboard.press(key);
    await page.getByRole("option", { name: "Guion" }).waitFor();
    expect((await backend.call("store.pieces", { key: "project_id", value: id }))[0].status).toBe("PROPOSAL");
    await page.keyboard.press("Enter");
    await page.getByText("1 pieza actualizada").waitFor();
    expect((await backend.call("store.pieces", { key: "project_id", value: id }))[0].status).toBe("SCRIPT");

    await openTab("Tablero");
    await button("Mover «Pan con menos sal» a Lista para grabar").press("Enter");
    await page.getByRole("region", { name: "Lista para grabar: 1" }).waitFor();
    await page.locator("[aria-label='Mover «Pan con menos sal» a Grabada']:focus").waitFor();
    await expectAccessible(page);
    // The card is held by its left edge and still lies over the column that it leaves.
    const column = await page.getByRole("region", { name: "Guion: 0" }).boundingBox();
    if (!column) throw new Error("The column is out of sight.");
    await button("Mover Pan con menos sal").hover();
    await page.mouse.down();
    await page.mouse.move(column.x + column.width - 20, column.y + 80, { steps: 8 });
    await page.mouse.up();
    await page.getByRole("region", { name: "Guion: 1" }).waitFor();
    await openTab("Calendario");
    await expectAccessible(page);
    await openTab("Buscar");
    await field("Buscar en tu biblioteca").fill("menos");
    await page.getByText("2 resultados").waitFor();
    await expectAccessible(page);

    const { root_dir: before } = await backend.call("projects.get", { id });
    const after = join(elsewhere, "Sal");
    mkdirSync(after);
    for (const name of readdirSync(before)) renameSync(join(before, name), join(after, name));
    rmSync(before, { recursive: true });
    await openTab("Mantenimiento");
    await button("Comprobar ahora").click();
    await page.getByText("Carpeta de proyecto ausente: Menos sal").waitFor();
    await expectAccessible(page);
    await openTab("Carpetas");
    await field("Ruta de la carpeta movida").fill(after);
    await button("Enlazar").click();
    await page.getByText("Proyecto enlazado con su nueva carpeta").waitFor();

    const trash = async () => {
        await button("Mover a la papelera…").click();
        await page.getByLabel("Escribe «Menos sal» para confirmar").fill("Menos sal");
        await button("Mover a la papelera").click();
        await page.getByText("Elige un proyecto").waitFor();
        await openTab("Mantenimiento");
    };
    await trash();
    await button("Restaurar «Menos sal»").click();
    await page.getByText("La papelera está vacía").waitFor();
    await page.goto(backend.page(`/archivo?proyecto=${id}`));
    await trash();
    await button("Eliminar con sus originales… («Menos sal»)").click();
    await field("Escribe el nombre del proyecto: Menos sal").fill("Menos sal");
    await field("Escribe BORRAR ORIGINALES").fill("BORRAR ORIGINALES");
    await expectAccessible(page);
    // He has linked the folder himself, and it holds nothing else.
    await button("Eliminar proyecto y originales").click();
    await page.getByText("Proyecto eliminado definitivamente").waitFor();
    expect(existsSync(after)).toBe(false);
    await page.close();
});

test("several pieces are chosen without hitting the little boxes, and stay chosen where they are", async () => {
    const project = await backend.call("projects.create", { name: "Varias" });
    for (const title of ["Uno", "Dos", "Tres"])
        await backend.call("library.piece_create", {
            project_id: project.id,
            kind: "POST_X",
            title,
            tags: [],
        });
    page = await openPage(backend, `/archivo?proyecto=${project.id}`);
    const check = (title: string) => page.getByRole("checkbox", { name: `Seleccionar «${title}»` });
    const placeOf = async (title: string) => (await check(title).boundingBox())?.y;
    await check("Uno").waitFor();
    const before = await placeOf("Uno");
    for (const title of ["Uno", "Tres"])
        await page
            .getByRole("gridcell")
            .filter({ has: check(title) })
            .click({ position: { x: 2, y: 2 } });
    await page
        .getByRole("toolbar", { name: "Acciones por lote" })
        .getByRole("button", { name: "Archivar" })
        .click();
    await page.getByText("2 piezas actualizadas").waitFor();
    expect(await check("Uno").isChecked()).toBe(true);
    expect(await check("Dos").isChecked()).toBe(false);
    expect(await check("Tres").isChecked()).toBe(true);
    expect(await placeOf("Uno")).toBe(before);
    await page.close();
});

test("a full copy restores the library on another computer, and its recordings play", {
    timeout: 120_000,
}, async () => {
    const session = await backend.call("media.dev_fixture_session", { seconds: 3 });
    page = await openPage(backend, "/archivo?vista=mantenimiento");
    await field("Destino (opcional)").fill(elsewhere);
    await button("Autorizar destino").click();
    await button("Copia completa con medios").click();
    await page.getByText("Copia de seguridad terminada").waitFor({ timeout: 60_000 });
    await page.close();
    const name = readdirSync(elsewhere).find((entry) => entry.startsWith("copia-")) ?? "";

    const other = await Backend.start();
    try {
        page = await openHome(other);
        await page.getByRole("link", { name: "Archivo" }).click();
        await openTab("Mantenimiento");
        // It lies on another disk.
        await field("Verificar una copia de otra carpeta").fill(join(elsewhere, name));
        await button("Verificar").click();
        await page.getByText("Copia íntegra").waitFor();
        await button("Restaurar…").click();
        await field("Escribe RESTAURAR para confirmar").fill("RESTAURAR");
        await expectAccessible(page);
        await button("Restaurar").click();
        await page.getByText("no había referencias rotas").waitFor({ timeout: 60_000 });
        // The outcome is still there after a look elsewhere.
        await page.getByRole("link", { name: "Inicio" }).click();
        await page.getByRole("link", { name: session.title }).first().waitFor();
        await page.getByRole("link", { name: "Archivo" }).click();
        await openTab("Mantenimiento");
        await page.getByText("Resultado de la restauración").waitFor();

        const restored = await other.call("store.session", { id: session.id });
        expect(restored.root_dir.startsWith(other.dataDir)).toBe(true);
        const [track] = restored.tracks;
        const film = await fetch(other.media(join(restored.root_dir, track.dir, track.segments[0].file)));
        expect(film.status).toBe(200);
    } finally {
        await page.close();
        await other.stop();
    }
});

test("after restoring, the keys stay with what restores", async () => {
    const titles = ["Sal", "Pan"];
    for (const title of titles) {
        const { piece } = await backend.call("editorial.publication_create", { kind: "POST_X", title });
        await backend.call("library.piece_delete", { id: piece.id });
    }
    page = await openPage(backend, "/archivo");
    await openTab("Mantenimiento");
    // The lowest one: what stands before it is a button that deletes.
    await button("Restaurar «Sal»").press("Enter");
    await button("Restaurar «Sal»").waitFor({ state: "detached" });
    await page.locator("[aria-label='Restaurar «Pan»']:focus").press("Enter");
    await page.getByText("La papelera está vacía").waitFor();
    await page.locator("ul[aria-label=Papelera]:focus").waitFor({ state: "attached" });
    await page.close();
});

test("who comes back to a field while it is being saved types on", async () => {
    const { piece } = await backend.call("editorial.publication_create", { kind: "NEWSLETTER" });
    page = await openPage(backend, `/archivo?pieza=${piece.id}`);
    let answer = () => {};
    const answered = new Promise<void>((resume) => (answer = resume));
    await page.route("**/rpc/**", async (route) => {
        if (route.request().postDataJSON().cmd === "library.piece_update") await answered;
        await route.continue();
    });
    await field("Título").fill("Pan");
    await page.keyboard.press("Tab");
    await page.keyboard.press("Shift+Tab");
    await page.keyboard.press("End");
    await page.keyboard.type(" sin ");
    answer();
    await page.getByRole("dialog", { name: "Pan sin" }).waitFor();
    await page.keyboard.type("sal");
    expect(await field("Título").inputValue()).toBe("Pan sin sal");
    await page.close();
});
