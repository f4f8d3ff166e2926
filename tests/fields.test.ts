import type { Locator, Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { readDay } from "../ui/src/kit/days";
import { parseTimecode } from "../ui/src/kit/format";
import { readNumber } from "../ui/src/kit/numbers";
import { Backend } from "./backend";
import { closeBrowser, openPage } from "./browser";
import { storeScript } from "./scripts";

let backend: Backend;
let page: Page;
beforeAll(async () => {
    backend = await Backend.start();
    page = await openPage(backend, "/");
});
afterAll(async () => {
    await closeBrowser();
    await backend.stop();
});

const press = (name: string | RegExp) => page.getByRole("button", { name }).first().click();

let piece: string | undefined;
// The address of one that is being edited, made when it is first needed.
async function editedPiece() {
    if (piece) return piece;
    const session = await backend.call("media.dev_fixture_session", { seconds: 20 });
    await page.goto(backend.page(`/montaje?sesion=${session.id}`));
    await press("Crear pieza");
    await page.getByLabel("Título", { exact: true }).fill("Menos sal");
    await page.keyboard.press("Enter");
    await page.getByRole("tab", { name: "Añadir" }).waitFor();
    piece = page.url();
    return piece;
}
const addToPiece = (kind: string) => async () => {
    await page.goto(await editedPiece());
    await press(kind);
};

async function openDeck() {
    const { id } = await backend.call("slides.deck_create", { title: "Sal", format_id: "CAROUSEL_4X5" });
    await page.goto(backend.page(`/laminas?mazo=${id}`));
    await press("Añadir la primera lámina");
    await page.getByRole("dialog").getByRole("button", { name: "En blanco" }).click();
}
const addToSlide = (kind: string) => async () => {
    await openDeck();
    await page
        .getByRole("toolbar", { name: "Añadir componentes" })
        .getByRole("button", { name: kind, exact: true })
        .click();
};

// How each form is reached that asks for a day, a number or anything else that has a form of its own.
const forms: Record<string, () => Promise<unknown>> = {
    "/perfil": async () => {},
    "/perfil?seccion=voz": async () => {},
    "/perfil?seccion=lineas": () => press("Nueva línea"),
    "/perfil?seccion=conflictos": () => press("Nueva declaración"),
    "/ajustes?seccion=proveedores": () => press("Añadir proveedor"),
    "/marca": () => press(/Color/),
    "/plato": async () => {},
    "/plato, región": async () => {
        await page.getByLabel(/^Pantalla/).selectOption({ index: 1 });
        await page.getByLabel("Grabar solo una región").click();
        await page.getByRole("textbox", { name: "Ancho" }).waitFor();
    },
    "/laminas": async () => {
        await press("Nuevo mazo");
        await page.getByLabel("Formato").selectOption("Otra relación de aspecto…");
    },
    "/laminas, forma": addToSlide("Forma"),
    "/laminas, texto": addToSlide("Texto"),
    "/laminas, gráfico": async () => {
        await addToSlide("Gráfico")();
        await press("Empezar a introducir datos");
    },
    "/laminas, tema": async () => {
        await openDeck();
        await page.getByRole("tab", { name: "Tema" }).click();
    },
    "/ideas": async () => {
        await backend.call("library.idea_create", { title: "Lunares", summary: "", origin: "MANUAL" });
        await press("Lunares");
        await press("Posponer");
    },
    "/novedades": async () => {
        await backend.call("library.focus_area_save", {
            label: "Corazón",
            mesh_uis: [],
            keywords: ["heart"],
            include_guidelines: false,
        });
        await page.getByRole("tab", { name: "Mis áreas" }).click();
        await page.getByText(/^Estrategias de búsqueda \(/).click();
        await page.getByText("Ver y cambiar la consulta").first().click();
    },
    "/publicaciones": async () => {
        const { piece } = await backend.call("editorial.publication_create", { kind: "POST_X" });
        await page.goto(backend.page(`/publicaciones?pieza=${piece.id}`));
        await page.getByText("Ajustar el límite").click();
    },
    "/revision?vista=fuentes": async () => {
        await press(/Añadir (la primera )?fuente/);
        await page.getByRole("tab", { name: /manual/i }).click();
    },
    "/archivo": async () => {
        const { piece } = await backend.call("editorial.publication_create", { kind: "POST_X" });
        await page.goto(backend.page(`/archivo?pieza=${piece.id}`));
    },
    "/escritorio": async () => {
        const { id } = storeScript(backend.dataDir, "Pan", [["El pan tiene sal."]]);
        await page.goto(backend.page(`/escritorio?guion=${id}`));
        await page.getByText("El pan tiene sal.").click();
    },
    "/escritorio, límites": async () => {
        const { id } = storeScript(backend.dataDir, "Agua", [["El agua no tiene sal."]]);
        await page.goto(backend.page(`/escritorio?guion=${id}`));
        await page.getByRole("tab", { name: "Salidas" }).click();
        await press("Configurar límites por plataforma");
    },
    "/montaje, corte": async () => {
        const session = await backend.call("media.dev_fixture_session", { seconds: 20 });
        await page.goto(backend.page(`/montaje?sesion=${session.id}&vista=transcripcion`));
        await page.getByRole("region", { name: "Transcripción" }).focus();
        for (const key of ["ArrowDown", "ArrowRight", "Shift+ArrowRight", "Delete"])
            await page.keyboard.press(key);
        // Only what is cut already opens its limits.
        await page
            .getByRole("button", { name: /^Devolver/ })
            .first()
            .waitFor();
        await page.getByText("2015,").first().click();
    },
    "/montaje, subtítulo": addToPiece("Subtítulo"),
    "/montaje, zoom": addToPiece("Zoom"),
    "/montaje, región": addToPiece("Región"),
    "/montaje, máscara": addToPiece("Máscara"),
    "/montaje, imagen": async () => {
        await page.goto(await editedPiece());
        await page.getByRole("tab", { name: "Elementos" }).click();
        await press(/^Cámara/);
        await page.getByLabel("Recortar la imagen").click();
        await page.getByLabel("En un recuadro").click();
    },
};

const nameOf = (field: Locator) => field.evaluate((it: HTMLInputElement) => it.labels?.[0]?.textContent);

const meanings = [readNumber, readDay, parseTimecode, (text: string) => text.toLowerCase()];
const meansTheSame = (one: string, other: string) =>
    meanings.some((read) => read(one) !== null && read(one) === read(other));

async function expectShown(field: Locator, text: string) {
    // Some show what is stored, which takes a moment.
    await expect
        .poll(() => field.inputValue(), { timeout: 3_000, message: `${text} in ${await nameOf(field)}` })
        .toSatisfy((shown: string) => meansTheSame(shown, text));
}

test.each(Object.entries(forms))(
    "what is typed in %s is taken as it is, or refused where it stands",
    {
        timeout: 120_000,
    },
    async (address, open) => {
        await page.goto(new URL(address.split(",")[0], backend.url).href);
        await open();
        const all = page.locator(".vm-parsed .vm-input:enabled, input[inputmode]:enabled");
        await all.first().waitFor();
        const fields = await all.all();
        for (const field of fields) {
            const before = await field.inputValue();
            for (const text of ["12.500", "2026-03-05", "7", before]) {
                await field.fill(text);
                await field.press("Tab");
                await expectShown(field, text);
            }
        }
        // None takes the place of another.
        for (const field of fields) await field.fill("quince");
        await page.keyboard.press("Tab");
        for (const field of fields) {
            await expectShown(field, "quince");
            expect(await field.getAttribute("aria-invalid"), `${await nameOf(field)}`).toBe("true");
        }
    },
);

test("a chart takes no number that may mean two things, wherever one goes, and says so before it leaves", async () => {
    storeScript(backend.dataDir, "Sal", [["Menos sal."]]);
    const { id } = await backend.call("slides.deck_create", { title: "Sal", format_id: "CAROUSEL_4X5" });
    await page.goto(new URL(`/laminas?mazo=${id}`, backend.url).href);
    await press("Añadir la primera lámina");
    await page.getByRole("dialog").getByRole("button", { name: "Gráfico" }).click();
    await page.locator("[data-element]").last().click();
    await press("Empezar a introducir datos");
    const value = page.getByRole("textbox", { name: "Valor de la serie 1 en la categoría 1" });
    await value.fill("12.500");
    await page.locator("[data-element]").first().click();
    await page.locator("[data-element]").last().click();
    expect(await value.inputValue()).toBe("12.500");
    await press("Exportar");
    await page.getByText("No se entiende «12.500»").waitFor();
    await page.keyboard.press("Escape");
    // It keeps nobody from closing the program once its chart is gone.
    const questions = () =>
        page.evaluate(() => {
            const detail: string[] = [];
            window.dispatchEvent(new CustomEvent("vellamor://leaving", { detail }));
            return detail;
        });
    expect(await questions()).toHaveLength(1);
    await press("Eliminar componente");
    await expect.poll(questions).toEqual([]);
});

test("a deck that is cancelled while it is made doesn't stay", async () => {
    await page.goto(backend.page("/laminas"));
    const decks = async () => (await backend.call("slides.decks", { include_archived: true })).length;
    const before = await decks();
    let answer = () => {};
    const isCancelled = new Promise<void>((resolve) => {
        answer = resolve;
    });
    await page.route("**/rpc/**", async (route) => {
        const isMade = route.request().postDataJSON().cmd === "slides.deck_create";
        const response = await route.fetch();
        if (isMade) await isCancelled;
        await route.fulfill({ response });
    });
    await press("Nuevo mazo");
    await page.keyboard.type("Sal");
    await page.keyboard.press("Enter");
    await expect.poll(decks).toBe(before + 1);
    await press("Cancelar");
    answer();
    await expect.poll(decks).toBe(before);
    expect(new URL(page.url()).search).toBe("");
    await page.unrouteAll({ behavior: "wait" });
});

test("another try sends what stands in the field by then", async () => {
    await page.goto(backend.page("/revision?vista=guardian"));
    const target = page.getByRole("textbox", { name: "Ecuación de búsqueda" });
    await page.route("**/rpc/**", (route) =>
        route.request().postDataJSON().cmd === "evidence.watch_add" ? route.abort() : route.continue(),
    );
    await target.fill("salt");
    await press("Vigilar");
    const again = page.getByRole("button", { name: "Reintentar" });
    await again.waitFor();
    await target.fill("salt AND stroke");
    await page.unroute("**/rpc/**");
    await again.click();
    const watched = async () =>
        (await backend.call("evidence.guardian_watches", {})).map(({ target }) => target);
    await expect.poll(watched).toEqual(["salt AND stroke"]);
    await expect.poll(() => target.inputValue()).toBe("");
});
