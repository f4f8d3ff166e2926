import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { expectAccessible, openPage } from "./browser";
import { backend, playLiterature } from "./literature";

let page: Page;
playLiterature();

const button = (name: string | RegExp) => page.getByRole("button", { name, exact: true });
const field = (name: string) => page.getByRole("textbox", { name, exact: true });
const openTab = (name: string) => page.getByRole("tab", { name }).click();
const profile = () => backend.call("editorial.profile_get");

test("the profile keeps what was typed, and what others have stored meanwhile", {
    timeout: 120_000,
}, async () => {
    page = await openPage(backend, "/perfil");
    await field("Nombre y apellidos").fill(" Ana Ruiz ");
    await field("Organización").fill("Hospital Ejemplo");
    await expectAccessible(page);
    // A look elsewhere, where another window stores a new brand.
    await page.getByRole("link", { name: "Marca" }).first().click();
    await page.waitForURL("**/marca");
    const before = await profile();
    await backend.call("editorial.profile_save", {
        profile: {
            ...before,
            specialty: "Cardiología",
            visual: { ...before.visual, primary_color: "#112233" },
        },
    });
    await page.getByRole("link", { name: "Perfil", exact: true }).click();
    await expect.poll(() => field("Especialidad").inputValue()).toBe("Cardiología");
    expect(await field("Nombre y apellidos").inputValue()).toBe(" Ana Ruiz ");

    await openTab("Voz de marca");
    await field("Expresiones prohibidas").fill("superalimento");
    await field("Longitud preferida de un guion corto (palabras)").fill("");
    await expectAccessible(page);
    await page.keyboard.press("Control+s");
    await page.getByText("Perfil guardado").waitFor();
    await page.getByRole("status").getByText("Guardado", { exact: true }).waitFor();
    const stored = await profile();
    expect(stored).toMatchObject({ full_name: "Ana Ruiz", specialty: "Cardiología" });
    expect(stored.affiliations.map(({ organization }) => organization)).toEqual(["Hospital Ejemplo"]);
    expect(stored.visual.primary_color).toBe("#112233");
    expect(stored.voice).toMatchObject({
        forbidden_expressions: ["superalimento"],
        preferred_length_words: 20,
    });
    await openTab("Perfil profesional");
    expect(await field("Nombre y apellidos").inputValue()).toBe("Ana Ruiz");
    expect(await field("Organización").inputValue()).toBe("");
    await page.close();
});

test("what is typed during a save stays, and a failed one loses nothing", async () => {
    page = await openPage(backend, "/perfil");
    let answer = () => {};
    await page.route("**/rpc/**", async (route) => {
        if (route.request().postData()?.includes("profile_save"))
            await new Promise<void>((resume) => {
                answer = resume;
            });
        await route.continue();
    });
    await field("Título profesional").fill("Médica");
    await button("Guardar cambios").click();
    await field("Título profesional").fill("Médica de familia");
    answer();
    await page.getByText("Perfil guardado").waitFor();
    expect((await profile()).professional_title).toBe("Médica");
    expect(await field("Título profesional").inputValue()).toBe("Médica de familia");
    await page.getByText("Cambios sin guardar").waitFor();

    await page.unroute("**/rpc/**");
    await field("Organización").fill("Centro");
    await field("Año de inicio (opcional)").fill("2020");
    await field("Año de fin (opcional)").fill("2019");
    await button("Guardar cambios").click();
    await page.getByText("el año de fin es anterior al de inicio").waitFor();
    expect(await field("Título profesional").inputValue()).toBe("Médica de familia");
    await button("Descartar").click();
    expect(await field("Título profesional").inputValue()).toBe("Médica");
    await page.close();
});

test("name and affiliations come from ORCID", async () => {
    page = await openPage(backend, "/perfil");
    await field("Identificador ORCID").fill("0000-0002-1825-0098");
    await page.keyboard.press("Enter");
    await page.getByText("El identificador ORCID no es válido").waitFor();
    await expectAccessible(page);
    await field("Identificador ORCID").fill("0000-0002-1825-0097");
    await page.keyboard.press("Enter");
    await page.getByText("Registro 0000-0002-1825-0097").waitFor();
    await expectAccessible(page);
    await field("Presentación breve").fill("Hola.");
    await button("Aplicar al perfil").press("Enter");
    await page.getByText("Datos de ORCID aplicados").waitFor();
    await page.locator("button:focus", { hasText: "Consultar ORCID" }).waitFor();
    expect(await profile()).toMatchObject({ full_name: "Ana Ruiz", bio: "Hola." });
    await page.getByText("De ORCID", { exact: true }).waitFor();
    await page.close();
});

test("lines are written beside their list, which no second one takes the place of", async () => {
    page = await openPage(backend, "/perfil?seccion=lineas");
    await page.getByText("Aún no tienes líneas editoriales").waitFor();
    await expectAccessible(page);
    await button("Nueva línea").click();
    await page.keyboard.press("Enter");
    await page.getByText("La línea editorial necesita un nombre.").waitFor();
    await expectAccessible(page);
    await field("Nombre de la línea").fill("Corazón");
    await field("Palabras clave").fill("infarto");
    await openTab("Audiencias");
    await page.getByText("Frases de hasta").first().waitFor();
    await expectAccessible(page);
    await openTab("Líneas editoriales");
    await button("Guardar línea").click();
    await page.getByText("Línea editorial guardada").waitFor();
    expect(await backend.call("store.lines")).toMatchObject([{ name: "Corazón", keywords: ["infarto"] }]);
    const focused = () => page.evaluate(() => document.activeElement?.closest("li")?.textContent);
    await expect.poll(focused).toContain("Corazón");
    await backend.call("editorial.line_save", { name: "Pulmón", audience: "PRESS" });

    await page.getByRole("heading", { name: "Pulmón" }).waitFor();
    const edit = (name: string) =>
        page.getByRole("listitem").filter({ hasText: name }).getByRole("button", { name: "Editar" });
    await edit("Corazón").click();
    await field("Nombre de la línea").fill("Corazón y vasos");
    await edit("Pulmón").click();
    expect(await field("Nombre de la línea").inputValue()).toBe("Corazón y vasos");
    await button("Cancelar").click();
    // The second click of a double click finds the next line below the pointer.
    await button("Eliminar la línea Pulmón").click();
    await button("Eliminar").click();
    await page.getByText("Línea eliminada").waitFor();
    await button("Eliminar la línea Corazón").hover();
    await page.mouse.down({ clickCount: 2 });
    await page.mouse.up({ clickCount: 2 });
    await edit("Corazón").click();
    await field("Nombre de la línea").waitFor();
    expect(await backend.call("store.lines")).toHaveLength(1);
    await page.close();
});

test("a declared interest appears beside the script that names it", async () => {
    const script = await backend.call("editorial.script_create", {
        title: "Lo que ofrece Acme",
        template_id: "video_corto",
    });
    page = await openPage(backend, "/perfil?seccion=conflictos");
    await button("Nueva declaración").click();
    await field("Entidad").fill("Acme");
    await field("Tipo de relación").fill("asesoría");
    await field("Fin del periodo").fill("quince");
    await expectAccessible(page);
    await page.keyboard.press("Enter");
    await page.getByText("Escribe un día, como 1/3/2026.").waitFor();
    // Wherever one goes, it stays to be put right.
    await openTab("Audiencias");
    await openTab("Conflictos de intereses");
    expect(await field("Fin del periodo").inputValue()).toBe("quince");
    await button("Guardar declaración").click();
    await page.locator(":focus[aria-invalid]").waitFor();
    expect(await backend.call("store.conflicts")).toEqual([]);
    await field("Fin del periodo").fill("2125-06-30");
    // The new entry pushes the switch away from below the pointer.
    await field("Productos relacionados").fill("Acmelina");
    await page.getByText("Incluye contenido patrocinado").click();
    await button("Guardar declaración").click();
    await page.getByText("Declaración guardada").waitFor();
    expect(await backend.call("store.conflicts")).toMatchObject([
        { period_end: "2125-06-30", products: ["Acmelina"], sponsored_content: true },
    ]);
    await page.getByText("«Declaro relación con Acme: asesoría.»", { exact: true }).waitFor();
    await expectAccessible(page);
    await page.goto(new URL(`/escritorio?guion=${script.id}`, backend.url).href);
    await page.getByText("Declaración para la pieza: «Declaro relación con Acme: asesoría.»").waitFor();
    await expectAccessible(page);

    await page.goto(new URL("/perfil?seccion=conflictos", backend.url).href);
    await button("Eliminar la declaración de Acme").click();
    await expectAccessible(page);
    await page.getByRole("dialog").getByRole("button", { name: "Eliminar", exact: true }).click();
    await page.getByText("No has declarado ningún conflicto de intereses").waitFor();
    await page.close();
});
