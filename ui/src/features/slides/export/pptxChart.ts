import JSZip from "jszip";
import type { ChartSeries, ElementContent } from "../../../api/contracts";
import { packed } from "./packed";
import { CHART, DRAWING, escaped, HEADER, hexOf, PACKAGE, RELATIONS, SHEET } from "./xml";

type Chart = Extract<ElementContent, { type: "CHART" }>;

export type ChartLook = {
    // Of the category names and all other texts but those of the axis.
    colour: string;
    muted: string;
    grid: string;
    // One for each series.
    colours: string[];
    // Whether each bar says its value.
    hasValues: boolean;
    family: string;
    // In points.
    size: number;
    titleSize: number;
};

const SHEET_NAME = "Datos";

const columnOf = (index: number) => String.fromCharCode("A".charCodeAt(0) + index);
const nameOf = ({ name }: ChartSeries, index: number) => name.trim() || `Serie ${index + 1}`;

const solid = (colour: string) => `<a:solidFill><a:srgbClr val="${hexOf(colour)}"/></a:solidFill>`;
const line = (colour: string, points: number) =>
    `<a:ln w="${Math.round(points * 12700)}" cap="rnd">${solid(colour)}<a:round/></a:ln>`;

type Letters = { family: string; size: number; colour: string; isBold?: boolean };

const lettersOf = (tag: string, { family, size, colour, isBold = false }: Letters) =>
    `<a:${tag} lang="es-ES" sz="${Math.round(size * 100)}" b="${isBold ? 1 : 0}">${solid(colour)}` +
    `<a:latin typeface="${family}"/></a:${tag}>`;

const textLook = (letters: Letters) =>
    `<c:txPr><a:bodyPr/><a:lstStyle/><a:p><a:pPr>${lettersOf("defRPr", letters)}</a:pPr>` +
    '<a:endParaRPr lang="es-ES"/></a:p></c:txPr>';

const titleOf = (text: string, letters: Letters) =>
    `<c:title><c:tx><c:rich><a:bodyPr/><a:lstStyle/><a:p><a:r>${lettersOf("rPr", letters)}` +
    `<a:t>${escaped(text)}</a:t></a:r></a:p></c:rich></c:tx><c:overlay val="0"/></c:title>`;

const texts = (range: string, all: string[]) =>
    `<c:strRef><c:f>${SHEET_NAME}!${range}</c:f><c:strCache><c:ptCount val="${all.length}"/>` +
    all.map((text, index) => `<c:pt idx="${index}"><c:v>${escaped(text)}</c:v></c:pt>`).join("") +
    "</c:strCache></c:strRef>";

// A missing value is left out, and shown as a gap.
const numbers = (range: string, all: (number | null)[]) =>
    `<c:numRef><c:f>${SHEET_NAME}!${range}</c:f><c:numCache><c:formatCode>General</c:formatCode>` +
    `<c:ptCount val="${all.length}"/>` +
    all
        .map((value, index) => (value === null ? "" : `<c:pt idx="${index}"><c:v>${value}</c:v></c:pt>`))
        .join("") +
    "</c:numCache></c:numRef>";

// Groups the digits of large numbers, as the drawing does.
function formatOf({ series }: Chart) {
    const values = series.flatMap((one) => one.values.filter((value) => value !== null));
    const isLarge = values.every(Number.isInteger) && values.some((value) => Math.abs(value) >= 10_000);
    return isLarge ? "#,##0" : "General";
}

const labels = (letters: Letters, format: string) =>
    `<c:dLbls><c:numFmt formatCode="${format}" sourceLinked="0"/><c:spPr><a:noFill/><a:ln><a:noFill/></a:ln></c:spPr>` +
    `${textLook(letters)}<c:dLblPos val="outEnd"/><c:showLegendKey val="0"/><c:showVal val="1"/>` +
    '<c:showCatName val="0"/><c:showSerName val="0"/><c:showPercent val="0"/><c:showBubbleSize val="0"/></c:dLbls>';

function seriesOf(chart: Chart, look: ChartLook) {
    const last = chart.categories.length + 1;
    const letters = { family: look.family, size: look.size, colour: look.colour };
    return chart.series
        .map((series, index) => {
            const column = columnOf(index + 1);
            const colour = look.colours[index];
            const fill =
                chart.chart === "LINE"
                    ? `<c:spPr>${line(colour, 2.25)}</c:spPr><c:marker><c:symbol val="circle"/><c:size val="6"/>` +
                      `<c:spPr>${solid(colour)}${line(colour, 0.75)}</c:spPr></c:marker>`
                    : `<c:spPr>${solid(colour)}</c:spPr><c:invertIfNegative val="0"/>`;
            return (
                `<c:ser><c:idx val="${index}"/><c:order val="${index}"/>` +
                `<c:tx>${texts(`$${column}$1`, [nameOf(series, index)])}</c:tx>${fill}` +
                (look.hasValues ? labels(letters, formatOf(chart)) : "") +
                `<c:cat>${texts(`$A$2:$A$${last}`, chart.categories)}</c:cat>` +
                `<c:val>${numbers(`$${column}$2:$${column}$${last}`, series.values)}</c:val>` +
                `${chart.chart === "LINE" ? '<c:smooth val="0"/>' : ""}</c:ser>`
            );
        })
        .join("");
}

const [NAMES, VALUES] = [1001, 1002];
const AXES = `<c:axId val="${NAMES}"/><c:axId val="${VALUES}"/>`;

function plot(chart: Chart, look: ChartLook) {
    const series = `<c:varyColors val="0"/>${seriesOf(chart, look)}`;
    if (chart.chart === "LINE")
        return `<c:lineChart><c:grouping val="standard"/>${series}<c:marker val="1"/>${AXES}</c:lineChart>`;
    const direction = chart.chart === "HORIZONTAL_BAR" ? "bar" : "col";
    // In parts of a bar's width: the bars of a category take 70 % of its room.
    const gap = Math.min(500, Math.round(43 * chart.series.length));
    return (
        `<c:barChart><c:barDir val="${direction}"/><c:grouping val="clustered"/>${series}` +
        `<c:gapWidth val="${gap}"/><c:overlap val="-8"/>${AXES}</c:barChart>`
    );
}

function axes(chart: Chart, { family, size, colour, muted, grid }: ChartLook) {
    const isLying = chart.chart === "HORIZONTAL_BAR";
    const values = chart.series.flatMap((series) => series.values.filter((value) => value !== null));
    // Zero belongs to it, whatever the values are.
    const limits =
        (values.every((value) => value <= 0) ? '<c:max val="0"/>' : "") +
        (values.every((value) => value >= 0) ? '<c:min val="0"/>' : "");
    const unit = chart.unit.trim().replaceAll('"', "");
    const format = escaped(unit ? `${formatOf(chart)}" ${unit}"` : formatOf(chart));
    const ticks = '<c:majorTickMark val="none"/><c:minorTickMark val="none"/>';
    // The first category stands at the top, as the first line of a text does.
    return (
        `<c:catAx><c:axId val="${NAMES}"/><c:scaling><c:orientation val="${isLying ? "maxMin" : "minMax"}"/></c:scaling>` +
        `<c:delete val="0"/><c:axPos val="${isLying ? "l" : "b"}"/><c:numFmt formatCode="General" sourceLinked="0"/>${ticks}<c:tickLblPos val="low"/>` +
        `<c:spPr>${line(colour, 1)}</c:spPr>${textLook({ family, size, colour })}<c:crossAx val="${VALUES}"/>` +
        '<c:crosses val="autoZero"/><c:auto val="0"/><c:lblAlgn val="ctr"/><c:lblOffset val="100"/><c:noMultiLvlLbl val="1"/></c:catAx>' +
        `<c:valAx><c:axId val="${VALUES}"/><c:scaling><c:orientation val="minMax"/>${limits}</c:scaling>` +
        `<c:delete val="0"/><c:axPos val="${isLying ? "b" : "l"}"/><c:majorGridlines><c:spPr>${line(grid, 0.75)}</c:spPr></c:majorGridlines>` +
        `<c:numFmt formatCode="${format}" sourceLinked="0"/>${ticks}<c:tickLblPos val="nextTo"/><c:spPr><a:ln><a:noFill/></a:ln></c:spPr>` +
        `${textLook({ family, size, colour: muted })}<c:crossAx val="${NAMES}"/>` +
        `<c:crosses val="${isLying ? "max" : "autoZero"}"/><c:crossBetween val="between"/></c:valAx>`
    );
}

// A chart that can be edited like one that was made there.
export function chartXml(chart: Chart, look: ChartLook) {
    const { family, size, colour, titleSize } = look;
    const title = chart.title.trim();
    const legend =
        chart.series.length > 1
            ? `<c:legend><c:legendPos val="t"/><c:overlay val="0"/>${textLook({ family, size, colour })}</c:legend>`
            : "";
    return (
        `${HEADER}<c:chartSpace ${CHART} ${DRAWING}><c:date1904 val="0"/><c:roundedCorners val="0"/><c:chart>` +
        (title ? titleOf(title, { family, size: titleSize, colour, isBold: true }) : "") +
        `<c:autoTitleDeleted val="${title ? 0 : 1}"/><c:plotArea><c:layout/>${plot(chart, look)}${axes(chart, look)}` +
        `<c:spPr><a:noFill/></c:spPr></c:plotArea>${legend}<c:plotVisOnly val="1"/><c:dispBlanksAs val="gap"/></c:chart>` +
        '<c:spPr><a:noFill/><a:ln><a:noFill/></a:ln></c:spPr><c:externalData r:id="rId1"><c:autoUpdate val="0"/></c:externalData></c:chartSpace>'
    );
}

const textCell = (place: string, text: string) =>
    `<c r="${place}" t="inlineStr"><is><t xml:space="preserve">${escaped(text)}</t></is></c>`;

function sheetXml({ categories, series }: Chart) {
    const head = series.map((one, index) => textCell(`${columnOf(index + 1)}1`, nameOf(one, index))).join("");
    const rows = categories.map((category, row) => {
        const values = series.map(({ values }, index) => {
            const value = values[row] ?? null;
            return value === null ? "" : `<c r="${columnOf(index + 1)}${row + 2}"><v>${value}</v></c>`;
        });
        return `<row r="${row + 2}">${textCell(`A${row + 2}`, category)}${values.join("")}</row>`;
    });
    return `${HEADER}<worksheet ${SHEET}><sheetData><row r="1">${head}</row>${rows.join("")}</sheetData></worksheet>`;
}

const relations = (type: string, target: string) =>
    `${HEADER}<Relationships xmlns="${PACKAGE}/relationships">` +
    `<Relationship Id="rId1" Type="${RELATIONS}/${type}" Target="${target}"/></Relationships>`;

const TYPE = "application/vnd.openxmlformats-officedocument.spreadsheetml";

// The numbers behind a chart, which open when somebody edits them.
export function workbookOf(chart: Chart) {
    const workbook = new JSZip();
    workbook.file(
        "[Content_Types].xml",
        `${HEADER}<Types xmlns="${PACKAGE}/content-types">` +
            '<Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>' +
            '<Default Extension="xml" ContentType="application/xml"/>' +
            `<Override PartName="/xl/workbook.xml" ContentType="${TYPE}.sheet.main+xml"/>` +
            `<Override PartName="/xl/worksheets/sheet1.xml" ContentType="${TYPE}.worksheet+xml"/></Types>`,
    );
    workbook.file("_rels/.rels", relations("officeDocument", "xl/workbook.xml"));
    workbook.file("xl/_rels/workbook.xml.rels", relations("worksheet", "worksheets/sheet1.xml"));
    workbook.file(
        "xl/workbook.xml",
        `${HEADER}<workbook ${SHEET}><sheets><sheet name="${SHEET_NAME}" sheetId="1" r:id="rId1"/></sheets></workbook>`,
    );
    workbook.file("xl/worksheets/sheet1.xml", sheetXml(chart));
    return packed(workbook);
}
