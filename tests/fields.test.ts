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

// How each form is reached that asks for a day, a number or anything else that has a form of its own.
const forms: Record<string, () => Promise<unknown>> = {
    "/perfil": async () => {},
    "/perfil?seccion=voz": async () => {},
    "/perfil?seccion=lineas": () => press("Nueva línea"),
    "/perfil?seccion=conflictos": () => press("Nueva declaración"),
    "/ajustes?seccion=proveedores": () => press("Añadir proveedor"),
    "/marca": () => press(/Color/),
    "/plato": async () => {},
    "/laminas": async () => {
        await press("Nuevo mazo");
        await page.getByLabel("Formato").selectOption("Otra relación de aspecto…");
    },
    "/ideas": async () => {
        await press("Lunares");
        await press("Posponer");
    },
    "/publicaciones?nueva=x": () => page.getByText("Ajustar el límite").click(),
    "/publicaciones": async () => {
        await page.getByRole("link", { name: "Post de X sin título" }).first().click();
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
    "/escritorio?limites": async () => {
        const { id } = storeScript(backend.dataDir, "Agua", [["El agua no tiene sal."]]);
        await page.goto(backend.page(`/escritorio?guion=${id}`));
        await page.getByRole("tab", { name: "Salidas" }).click();
        await press("Configurar límites por plataforma");
    },
    "/montaje": async () => {
        const session = await backend.call("media.dev_fixture_session", { seconds: 20 });
        await page.goto(backend.page(`/montaje?sesion=${session.id}`));
        await press("Crear pieza");
        await page.getByLabel("Título", { exact: true }).fill("Menos sal");
        await page.keyboard.press("Enter");
        await press("Máscara");
    },
    ...Object.fromEntries(
        ["Subtítulo", "Título", "Tarjeta", "Capítulo", "Transición", "Zoom", "Región", "Marcador"].map(
            (kind) => [
                `/montaje ${kind}`,
                async () => {
                    await page.goto(backend.page(await editedPiece()));
                    await press(kind);
                },
            ],
        ),
    ),
    "/montaje recorte": async () => {
        await page.goto(backend.page(await editedPiece()));
        await page.getByRole("tab", { name: "Elementos" }).click();
        await press(/^(Cámara|Pantalla|Imagen|Vídeo)/);
        await page.getByLabel("Recortar la imagen").click();
        await page.getByLabel("En un recuadro").click();
    },
    "/montaje transcripción": async () => {
        const session = await backend.call("media.dev_fixture_session", { seconds: 20 });
        await page.goto(backend.page(`/montaje?sesion=${session.id}&vista=transcripcion`));
        await page.getByRole("region", { name: "Transcripción" }).focus();
        for (const key of ["ArrowDown", "ArrowRight", "Shift+ArrowRight", "Delete"])
            await page.keyboard.press(key);
        await page.locator(".transcript__chosen input").first().waitFor();
    },
    ...Object.fromEntries(
        ["Título", "Texto", "Viñetas", "Figura", "Tabla", "Cita", "Gráfico", "Llamada", "Forma"].map(
            (kind) => [
                `/laminas ${kind}`,
                async () => {
                    const { id } = await backend.call("slides.deck_create", {
                        title: "Sal",
                        format_id: "CAROUSEL_4X5",
                    });
                    await page.goto(backend.page(`/laminas?mazo=${id}`));
                    await press("Añadir la primera lámina");
                    await page.getByRole("dialog").getByRole("button", { name: "En blanco" }).click();
                    await page
                        .getByRole("toolbar", { name: "Añadir componentes" })
                        .getByRole("button", { name: kind })
                        .first()
                        .click();
                    if (kind === "Gráfico") await press("Empezar a introducir datos");
                },
            ],
        ),
    ),
    "/laminas tema": async () => {
        const { id } = await backend.call("slides.deck_create", { title: "Sal", format_id: "CAROUSEL_4X5" });
        await page.goto(backend.page(`/laminas?mazo=${id}`));
        await page.getByRole("tab", { name: "Tema" }).click();
    },
    "/perfil áreas": async () => {
        await backend.call("library.focus_area_save", {
            label: "Corazón",
            mesh_uis: [],
            keywords: ["heart"],
            include_guidelines: false,
        });
        await page.goto(backend.page("/perfil"));
        await press(/Ver|Editar|consulta|estrategia/i);
    },
};

let edited: string | undefined;
async function editedPiece() {
    if (edited) return edited;
    const session = await backend.call("media.dev_fixture_session", { seconds: 20 });
    await page.goto(backend.page(`/montaje?sesion=${session.id}`));
    await press("Crear pieza");
    await page.getByLabel("Título", { exact: true }).fill("Menos sal");
    await page.keyboard.press("Enter");
    await page.getByRole("tab", { name: "Añadir" }).waitFor();
    const { pathname, search } = new URL(page.url());
    edited = pathname + search;
    return edited;
}

const fields = ".vm-parsed .vm-input:enabled, input[inputmode]:enabled";

const nameOf = (field: Locator) => field.evaluate((it: HTMLInputElement) => it.labels?.[0]?.textContent);

// What a field shows once it is left, and whether it says that it can't take that.
async function leave(field: Locator, text: string) {
    await field.fill(text);
    await field.press("Tab");
    // Some show what is stored, which takes a moment.
    await expect
        .poll(() => field.inputValue(), { timeout: 3_000, message: `${text} in ${await nameOf(field)}` })
        .toSatisfy((shown: string) => meansTheSame(shown, text));
    return {
        shown: await field.inputValue(),
        isRefused: (await field.getAttribute("aria-invalid")) === "true",
    };
}

const meanings = [readNumber, readDay, parseTimecode, (text: string) => text];
const meansTheSame = (one: string, other: string) =>
    meanings.some((read) => read(one) !== null && read(one) === read(other));

test.each(Object.entries(forms))(
    "what is typed in %s is taken as it is, or refused where it stands",
    {
        timeout: 120_000,
    },
    async (address, open) => {
        if (address === "/ideas")
            await backend.call("library.idea_create", { title: "Lunares", summary: "", origin: "MANUAL" });
        await page.goto(new URL(address, backend.url).href);
        await open();
        await page.locator(fields).first().waitFor();
        const count = await page.locator(fields).count();
        for (let index = 0; index < count; index++) {
            const field = page.locator(fields).nth(index);
            const before = await field.inputValue();
            for (const text of ["quince", "12.500", "2026-03-05", "7"]) {
                const { shown, isRefused } = await leave(field, text);
                const name = `${await field.evaluate((it: HTMLInputElement) => it.labels?.[0]?.textContent)}: ${text}`;
                expect(meansTheSame(shown, text), `${name} became ${shown}`).toBe(true);
                expect(isRefused || readNumber(text) !== null || readDay(text) !== null, name).toBe(true);
            }
            await leave(field, before);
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
});
