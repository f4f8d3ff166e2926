import { execFileSync } from "node:child_process";
import JSZip from "jszip";
import { expect, test } from "vitest";
import cases from "../../../../../src/slides/decks/text_case.json";
import type { Deck, SlideElement } from "../../../api/contracts";
import { noResources } from "../context";
import { fonts } from "../fontFixture";
import type { FontKey } from "../fonts";
import type { LaidOutSlide } from "../layout";
import type { Primitive } from "../primitives";
import { buildPdf } from "./pdf";
import { buildPptx } from "./pptx";

const noPicture = async () => {
    throw new Error("there is none");
};

const atOnce = async () => {};

const written = (font: FontKey, ...lines: string[]): LaidOutSlide => ({
    width: 800,
    height: 600,
    background: "#FFFFFF",
    prims: lines.map((text, index): Primitive => {
        const look = { font, size: 20, color: "#000000", width: 0 };
        return { t: "text", x: 10, y: 30 * (index + 1), text, ...look };
    }),
    texts: [],
    issues: [],
    sizes: {},
    boxes: {},
    needs: {},
});

test("a PDF's text is text, with Greek letters and accents, in parts of its faces", async () => {
    const said = "Ωmega ≥ 5 ﬁ x̄ office Na⁺ 10⁻³";
    const pdf = await buildPdf(
        "Título",
        [written("serif", said), written("mono", "ll")],
        fonts,
        noPicture,
        atOnce,
    );
    const read = (tool: string, ...target: string[]) =>
        execFileSync(tool, ["-", ...target], { input: pdf, encoding: "utf8" });
    expect(read("pdftotext", "-").split(/[\n\f]+/)).toContain(said);
    const facts = read("pdfinfo");
    for (const fact of ["Título", "2", "600 x 450 pts"]) expect(facts).toMatch(new RegExp(`: +${fact}\n`));
    const faces = read("pdffonts").trim().split("\n").slice(2);
    expect(faces.map((line) => line.replace(/^\w{6}\+(\S+).* yes yes yes .*/, "$1")).sort()).toEqual([
        "DejaVuSans",
        "IBMPlexMono-Regular",
        "IBMPlexSans-Regular",
        "IBMPlexSerif-Regular",
    ]);
});

async function presentation(deck: Deck) {
    const bytes = await buildPptx(deck, noResources, fonts, noPicture, atOnce);
    const zip = await JSZip.loadAsync(bytes);
    const read = async (name: string) => (await zip.file(name)?.async("string")) ?? "";
    return { zip, read, names: Object.values(zip.files).flatMap(({ dir, name }) => (dir ? [] : name)) };
}

const known = cases.deck as unknown as Deck;

test("what a presentation lists is there, and each of its shapes is whole", async () => {
    // As they come from another presentation: there, a new line within a paragraph is such a character.
    const notes = "Despacio\vy claro";
    const { zip, read, names } = await presentation({
        ...known,
        slides: known.slides.with(0, { ...known.slides[0], notes }),
    });
    expect(names).toEqual(Object.keys(zip.files));
    const listed = [...(await read("[Content_Types].xml")).matchAll(/PartName="\/([^"]+)"/g)];
    expect(listed.map(([, part]) => part).filter((part) => !names.includes(part))).toEqual([]);
    const slide = await read("ppt/slides/slide1.xml");
    const ids = [...slide.matchAll(/cNvPr id="(\d+)"/g)].map(([, id]) => id);
    expect(new Set(ids).size).toBe(ids.length);
    expect(slide).not.toMatch(/<\/p:spPr>\s*<\/p:sp>|<a:ln><\/a:ln>|<\/a:solidFill><\/p:bgPr>/);
    expect(slide.match(/name="[^"]+"/g)).toContain('name="Viñetas 3"');
    expect(slide).toContain('<a:buClr><a:srgbClr val="123456"/></a:buClr>');
    expect(await read("ppt/notesSlides/notesSlide1.xml")).toMatch(
        /<a:t>Despacio<\/a:t>.*<a:t>y claro<\/a:t>/,
    );
    // The second slide is hidden.
    expect(Object.keys(zip.files).filter((name) => /slides\/slide\d/.test(name))).toHaveLength(2);
});

test("a chart can be edited with the numbers that it was made of", async () => {
    const elements: SlideElement[] = known.slides[0].elements.map((element) =>
        element.content.type === "CHART"
            ? {
                  ...element,
                  content: {
                      ...element.content,
                      chart: "LINE",
                      unit: "<µg & más",
                      categories: ["Enero", "", "Marzo"],
                      series: [{ name: "", values: [0, null, -2.5] }],
                  },
              }
            : element,
    );
    const { read, names, zip } = await presentation({ ...known, slides: [{ ...known.slides[0], elements }] });
    const chart = await read(names.find((name) => /charts\/chart\d+\.xml/.test(name)) ?? "");
    expect(chart).toContain('<c:pt idx="0"><c:v>0</c:v></c:pt><c:pt idx="2"><c:v>-2.5</c:v></c:pt>');
    expect(chart).toContain("General&quot; &lt;µg &amp; más&quot;");
    expect(chart.match(/<c:axId/g)).toHaveLength(4);
    const book = await zip.file(names.find((name) => name.endsWith(".xlsx")) ?? "")?.async("uint8array");
    const sheet = await (await JSZip.loadAsync(book ?? "")).file("xl/worksheets/sheet1.xml")?.async("string");
    expect(sheet).toContain('<c r="B2"><v>0</v></c>');
    expect(sheet).not.toContain('r="B3"');
    expect(sheet).toContain('<c r="B4"><v>-2.5</v></c>');
});
