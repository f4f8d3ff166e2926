import { expect, test } from "vitest";
import type { PieceKind, PublicationUnit, UnitRole } from "../../../api/contracts";
import {
    addMailLine,
    addUnit,
    type Edited,
    joinUnit,
    labelsOf,
    moveUnit,
    placeOpening,
    removeUnit,
    splitUnit,
} from "./units";

const unit = (id: string, role: UnitRole, text: string, heading?: string, ...source_ids: string[]) =>
    ({ id, role, text, source_ids, ...(heading !== undefined && { heading }) }) as PublicationUnit;

const shown = (edited: Edited) =>
    edited?.units.map(({ role, heading, text }) => [role, heading, text].filter(Boolean).join(" "));

test("splitting and joining keep every word, its heading and its sources", () => {
    const units = [unit("a", "SLIDE", "Uno. Dos.", "A", "s"), unit("b", "SLIDE", " Tres ", "B", "s", "t")];
    expect(shown(splitUnit(units, "a", 5))).toEqual(["SLIDE A Uno.", "SLIDE Dos.", "SLIDE B  Tres "]);
    for (const at of [0, 9]) expect(splitUnit(units, "a", at)).toBeNull();
    const joined = joinUnit(units, "b");
    expect(shown(joined)).toEqual(["SLIDE A Uno. Dos.\n\nB\nTres "]);
    expect(joined?.units[0]).toMatchObject({ id: "a", source_ids: ["s", "t"] });
    expect(joinUnit(units, "a")).toBeNull();
});

test("the lines of a mail stay at its head", () => {
    const units = [
        unit("s", "SUBJECT", "Hola"),
        unit("a", "SECTION", "A", ""),
        unit("b", "SECTION", "B", ""),
    ];
    const withPreheader = addMailLine(units, "PREHEADER")?.units ?? [];
    expect(withPreheader.map(({ role }) => role)).toEqual(["SUBJECT", "PREHEADER", "SECTION", "SECTION"]);
    expect(addUnit("NEWSLETTER", withPreheader, "s")?.units[2]).toMatchObject({ role: "SECTION", text: "" });
    expect(moveUnit(units, "a", -1)).toBeNull();
    expect(shown(moveUnit(units, "a", 1))).toEqual(["SUBJECT Hola", "SECTION B", "SECTION A"]);
    for (const change of [splitUnit(units, "s", 2), joinUnit(units, "a"), joinUnit(units, "s")])
        expect(change).toBeNull();
    expect(shown(removeUnit(units, "s"))).toEqual(["SECTION A", "SECTION B"]);
    expect(removeUnit([units[0], units[1]], "a")).toBeNull();
    expect(shown(placeOpening(units, "Di"))?.[0]).toBe("SUBJECT Di");
});

test("an empty part has no number where others follow it", () => {
    const units = ["Una", "\u200b", "Otra", ""].map((text, index) => unit(`${index}`, "ITEM", text));
    expect([...labelsOf("THREAD", units).values()]).toEqual([
        "Elemento 1",
        "Elemento sin número",
        "Elemento 2",
        "Elemento 3",
    ]);
});

const kinds: [PieceKind, UnitRole][] = [
    ["THREAD", "ITEM"],
    ["CAROUSEL", "SLIDE"],
    ["NEWSLETTER", "SECTION"],
];

test("no series of changes loses a word or a source", () => {
    // Always the same numbers, so that a failure comes back.
    let seed = 1;
    const below = (end: number) => {
        seed = (seed * 48_271) % 2_147_483_647;
        return seed % end;
    };
    const letters = (units: PublicationUnit[]) =>
        units
            .map(({ heading, text }) => (heading ?? "") + text)
            .join("")
            .replace(/\s/g, "")
            .split("")
            .sort()
            .join("");
    for (let series = 0; series < 1_000; series++) {
        const [kind, role] = kinds[series % kinds.length];
        const heading = role === "ITEM" ? undefined : "H";
        let units = [
            unit("a", role, "Uno dos. Tres 👩‍⚕️", heading, "s"),
            unit("b", role, "cuatro", heading, "t"),
        ];
        let written = letters(units);
        for (let step = 0; step < 20; step++) {
            const { id, text } = units[below(units.length)];
            const place = below(text.length + 1);
            const changes: (() => Edited)[] = [
                () => splitUnit(units, id, place),
                () => joinUnit(units, id),
                () => moveUnit(units, id, below(2) ? 1 : -1),
                () => addUnit(kind, units, id),
                () => ({
                    units: units.map((one) => (one.id === id ? { ...one, text: `${text} x` } : one)),
                    id,
                }),
            ];
            const change = below(changes.length);
            const edited = changes[change]();
            if (!edited) continue;
            units = edited.units;
            if (change === 4) written = [...written, "x"].sort().join("");
            expect(letters(units)).toBe(written);
            expect(new Set(units.flatMap(({ source_ids }) => source_ids))).toEqual(new Set(["s", "t"]));
            expect(new Set(units.map((one) => one.id)).size).toBe(units.length);
        }
    }
});
