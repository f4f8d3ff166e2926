import { expect, test } from "vitest";
import type { PublicationUnit, SlideFormat } from "../../api/contracts";
import { slidesOf } from "./carousel";

const format = {
    width: 1080,
    height: 1350,
    safe: { top: 0.1, right: 0.1, bottom: 0.1, left: 0.1 },
} as SlideFormat;

const unit = (heading: string, text: string, source_ids: string[] = []): PublicationUnit => ({
    id: heading + text,
    role: "SLIDE",
    heading,
    text,
    source_ids,
});

test("a carousel's text becomes a slide for each part, and one for what backs it", () => {
    const units = [unit("Sal", ""), unit(" ", ""), unit("", "Poca", ["a"]), unit("Fin", "Ya", ["b", "a"])];
    const seen = (closing: { references: boolean; disclosure: boolean }) =>
        slidesOf(units, closing, format).map(({ name, elements }) =>
            [name, ...elements.map(({ content }) => content.type)].join(" "),
        );
    const slides = ["Portada TITLE", "Lámina 2 TEXT", "Fin TITLE TEXT"];
    expect(seen({ references: false, disclosure: false })).toEqual(slides);
    expect(seen({ references: true, disclosure: true })).toEqual([
        ...slides,
        "Referencias y conflictos de intereses BIBLIOGRAPHY COI",
    ]);
    expect(seen({ references: false, disclosure: true }).at(-1)).toBe("Conflictos de intereses COI");
    const [last] = slidesOf(units, { references: true, disclosure: false }, format).slice(-1);
    expect(last.name).toBe("Referencias");
    expect(last.elements[0].content).toMatchObject({ source_ids: ["a", "b"] });
    expect(last.elements[0].frame.y + last.elements[0].frame.h).toBeLessThan(0.9);
});
