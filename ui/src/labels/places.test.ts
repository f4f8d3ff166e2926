import { expect, test } from "vitest";
import { findPlaces } from "./places";

test.each([
    ["copia de seguridad", "/archivo?vista=mantenimiento"],
    ["papelera", "/archivo?vista=mantenimiento"],
    ["tablero", "/archivo?vista=kanban"],
    ["clave", "/ajustes?seccion=cloud"],
    ["atajos", "/ajustes?seccion=atajos"],
    ["AYUDA", "/ajustes?seccion=atajos"],
    ["privacidad", "/ajustes?seccion=privacidad"],
    ["exportar", "/publicaciones"],
    ["exportar vídeo", "/montaje"],
    ["montaj", "/montaje"],
    ["conflicto intereses", "/perfil?seccion=conflictos"],
    ["retractacion", "/revision?vista=guardian"],
    ["visión", "/revision"],
])("«%s» leads to %s", (query, address) => {
    expect(findPlaces(query)[0]?.to).toBe(address);
});

test("what nothing is called finds nothing, and no word finds the sections", () => {
    expect(findPlaces("xilófono")).toEqual([]);
    expect(findPlaces("?")).toEqual([]);
    expect(findPlaces(" ")[0].to).toBe("/");
});
