import JSZip from "jszip";
import type { ElementContent } from "../../../api/contracts";
import { packed } from "./packed";
import { type ChartLook, chartXml, workbookOf } from "./pptxChart";
import { DRAWING, escaped, HEADER, hexOf, PRESENTATION } from "./xml";

export type PptxParts = {
    // What the marks of lists are painted with, by the word that the names of their shapes begin with.
    marks: Record<string, string>;
    // The speaker's, one text for each slide.
    notes: string[];
    // In the order in which they were added.
    charts: { chart: Extract<ElementContent, { type: "CHART" }>; look: ChartLook }[];
};

const TREE =
    '<p:nvGrpSpPr><p:cNvPr id="1" name=""/><p:cNvGrpSpPr/><p:nvPr/></p:nvGrpSpPr><p:grpSpPr><a:xfrm>' +
    '<a:off x="0" y="0"/><a:ext cx="0" cy="0"/><a:chOff x="0" y="0"/><a:chExt cx="0" cy="0"/></a:xfrm></p:grpSpPr>';
const EMPTY_TEXT = '<p:txBody><a:bodyPr/><a:lstStyle/><a:p><a:endParaRPr lang="es-ES"/></a:p></p:txBody>';

const colours =
    'bg1="lt1" tx1="dk1" bg2="lt2" tx2="dk2" accent1="accent1" accent2="accent2" accent3="accent3" ' +
    'accent4="accent4" accent5="accent5" accent6="accent6" hlink="hlink" folHlink="folHlink"';

const notesMaster =
    `${HEADER}<p:notesMaster ${DRAWING} ${PRESENTATION}><p:cSld><p:bg><p:bgRef idx="1001"><a:schemeClr val="bg1"/>` +
    `</p:bgRef></p:bg><p:spTree>${TREE}</p:spTree></p:cSld><p:clrMap ${colours}/></p:notesMaster>`;

type Box = { x: number; y: number; cx: number; cy: number };

const placed = ({ x, y, cx, cy }: Box) =>
    `<p:spPr><a:xfrm><a:off x="${x}" y="${y}"/><a:ext cx="${cx}" cy="${cy}"/></a:xfrm>` +
    '<a:prstGeom prst="rect"><a:avLst/></a:prstGeom></p:spPr>';

// The master has no places for them, so that each says where the slide and its text stand on the printed page.
function notesXml(notes: string, page: { width: number; height: number }) {
    const [width, height] = [Math.round(0.8 * page.width), Math.round(0.4 * page.height)];
    const x = Math.round(0.1 * page.width);
    const paragraphs = notes
        .split("\n")
        .map((text) =>
            text
                ? `<a:p><a:r><a:rPr lang="es-ES"/><a:t>${escaped(text)}</a:t></a:r></a:p>`
                : '<a:p><a:endParaRPr lang="es-ES"/></a:p>',
        )
        .join("");
    return (
        `${HEADER}<p:notes ${DRAWING} ${PRESENTATION}><p:cSld><p:spTree>${TREE}` +
        '<p:sp><p:nvSpPr><p:cNvPr id="2" name="Lámina"/><p:cNvSpPr><a:spLocks noGrp="1" noRot="1" noChangeAspect="1"/></p:cNvSpPr>' +
        `<p:nvPr><p:ph type="sldImg"/></p:nvPr></p:nvSpPr>${placed({ x, y: Math.round(0.05 * page.height), cx: width, cy: height })}</p:sp>` +
        '<p:sp><p:nvSpPr><p:cNvPr id="3" name="Notas"/><p:cNvSpPr><a:spLocks noGrp="1"/></p:cNvSpPr>' +
        `<p:nvPr><p:ph type="body" idx="1"/></p:nvPr></p:nvSpPr>${placed({ x, y: Math.round(0.5 * page.height), cx: width, cy: height })}` +
        `<p:txBody><a:bodyPr/><a:lstStyle/>${paragraphs}</p:txBody></p:sp></p:spTree></p:cSld>` +
        "<p:clrMapOvr><a:masterClrMapping/></p:clrMapOvr></p:notes>"
    );
}

function withMarks(shape: string, marks: PptxParts["marks"]) {
    const colour = marks[/ name="(\D+) \d+"/.exec(shape)?.[1] ?? ""];
    if (!colour) return shape;
    const painted = `<a:buClr><a:srgbClr val="${hexOf(colour)}"/></a:buClr>`;
    return shape.replaceAll("<a:buSzPct", `${painted}<a:buSzPct`);
}

function slideXml(xml: string, marks: PptxParts["marks"]) {
    let last = 0;
    return xml
        .replace(/<p:bgPr>(<a:solidFill>.*?<\/a:solidFill>)<\/p:bgPr>/, "<p:bgPr>$1<a:effectLst/></p:bgPr>")
        .replaceAll("<a:ln></a:ln>", "")
        .replaceAll("</p:spPr></p:sp>", `</p:spPr>${EMPTY_TEXT}</p:sp>`)
        .replace(/<p:sp>.*?<\/p:sp>/gs, (shape) => withMarks(shape, marks))
        .replace(/<p:cNvPr id="\d+"/g, () => `<p:cNvPr id="${++last}"`);
}

function typesXml(xml: string, parts: string[]) {
    const endings = new Set(parts.map((part) => part.replace(/.*\./, "")));
    const isThere = (part: string) => parts.includes(part.slice(1));
    return xml
        .replace(/\s*<Default Extension="(\w+)"[^>]*>/g, (entry, ending) =>
            endings.has(ending) ? entry : "",
        )
        .replace(/\s*<Override PartName="([^"]+)"[^>]*>/g, (entry, part) => (isThere(part) ? entry : ""))
        .replace(
            "</Types>",
            '<Override PartName="/ppt/theme/theme2.xml" ContentType="application/vnd.openxmlformats-officedocument.theme+xml"/></Types>',
        );
}

// PptxGenJS 4.0.1 writes presentations that PowerPoint offers to repair, and then removes things from. By its users'
// reports that comes from parts that are listed and not there, masters that share a theme, notes masters whose places it
// rejects, backgrounds without effects, shapes without text, empty outlines, one id for two shapes, charts whose parts stand
// in the wrong order, and entries for folders. What stands here in their place is what PowerPoint writes itself.
export async function putRight(file: ArrayBuffer, { marks, notes, charts }: PptxParts) {
    const zip = await JSZip.loadAsync(file);
    const change = async (name: string, work: (xml: string) => string) =>
        zip.file(name, work((await zip.file(name)?.async("string")) ?? ""));
    const numbered = (pattern: RegExp) =>
        Object.keys(zip.files)
            .filter((name) => pattern.test(name))
            .sort((one, other) => Number(one.match(/\d+/)) - Number(other.match(/\d+/)));

    for (const name of numbered(/^ppt\/slides\/slide\d+\.xml$/))
        await change(name, (xml) => slideXml(xml, marks));

    let page = { width: 0, height: 0 };
    await change("ppt/presentation.xml", (xml) => {
        const [, width, height] = /<p:notesSz cx="(\d+)" cy="(\d+)"/.exec(xml) ?? [];
        page = { width: Number(width), height: Number(height) };
        const master = /<p:notesMasterIdLst>.*?<\/p:notesMasterIdLst>/.exec(xml)?.[0] ?? "";
        return xml.replace(master, "").replace("<p:sldIdLst>", `${master}<p:sldIdLst>`);
    });
    zip.file("ppt/notesMasters/notesMaster1.xml", notesMaster);
    await change("ppt/notesMasters/_rels/notesMaster1.xml.rels", (xml) => xml.replace("theme1", "theme2"));
    zip.file("ppt/theme/theme2.xml", (await zip.file("ppt/theme/theme1.xml")?.async("string")) ?? "");
    for (const [index, name] of numbered(/^ppt\/notesSlides\/notesSlide\d+\.xml$/).entries())
        zip.file(name, notesXml(notes[index] ?? "", page));

    const workbooks = numbered(/^ppt\/embeddings\/.*\.xlsx$/);
    for (const [index, name] of numbered(/^ppt\/charts\/chart\d+\.xml$/).entries()) {
        const { chart, look } = charts[index];
        zip.file(name, chartXml(chart, look));
        zip.file(workbooks[index], await workbookOf(chart));
    }

    const parts = Object.values(zip.files).flatMap(({ dir, name }) => (dir ? [] : name));
    await change("[Content_Types].xml", (xml) => typesXml(xml, parts));
    // They are compressed already.
    for (const part of Object.values(zip.files))
        if (part.name.startsWith("ppt/media/")) part.options.compression = "STORE";
    return packed(zip);
}
