import { useMemo } from "react";
import type { ConflictDisclosure, Deck, ElementContent, SourceRecord, TextStyle } from "../../api/contracts";
import type { SlideResources } from "../../features/slides/context";
import type { SlideFonts } from "../../features/slides/fonts";
import { layoutSlide } from "../../features/slides/layout";
import { SlidePicture } from "../../features/slides/SlidePicture";
import { useSlideFonts } from "../../features/slides/useSlideFonts";
import { useMethod } from "../../hooks/useMethod";
import { Loaded } from "../../kit/Loaded";
import { Panel } from "../../kit/Page";

const style = (size: number): TextStyle => ({ size, bold: false, align: "LEFT", color: null, shrink: false });

const PICTURE = "muestra";

const contents: ElementContent[] = [
    { type: "TITLE", text: "β-bloqueantes: cinco ideas", style: style(96) },
    {
        type: "TEXT",
        text: "Empieza con 2,5 mg y sube cada quince días.\nSi la frecuencia baja de 50 lpm, no subas.",
        style: style(56),
    },
    {
        type: "BULLETS",
        items: ["Mide la tensión sentado", "Anota las dos últimas tomas, siempre a la misma hora", "Tráelas"],
        ordered: true,
        style: style(56),
    },
    {
        type: "FIGURE",
        image_id: null,
        image_path: PICTURE,
        alt: "Un degradado",
        caption: "Elaboración propia",
        fit: "COVER",
    },
    {
        type: "TABLE",
        header: true,
        rows: [
            ["Fármaco", "Dosis", "Tomas"],
            ["Bisoprolol", "1,25–10 mg", "1"],
            ["Carvedilol", "3,125–25 mg", "2"],
        ],
        caption: "Dosis habituales en insuficiencia cardíaca",
        style: style(44),
    },
    {
        type: "QUOTE",
        text: "Lo que no se mide no mejora.",
        attribution: "Unidad de Hipertensión",
        source_id: "s",
        style: style(72),
    },
    {
        type: "CHART",
        chart: "BAR",
        title: "Ingresos por cada mil pacientes",
        categories: ["2022", "2023", "2024"],
        series: [
            { name: "Con tratamiento", values: [12.5, 11, 9.75] },
            { name: "Sin tratamiento", values: [18, null, 17.2] },
        ],
        unit: "",
        data_source_note: "registro inventado para esta muestra",
        source_id: null,
        style: style(40),
    },
    {
        type: "CALLOUT",
        label: "Recuerda",
        text: "No dejes el tratamiento de golpe.",
        tone: "ACCENT",
        style: style(60),
    },
    { type: "BIBLIOGRAPHY", title: "Referencias", source_ids: ["s"], style: style(40) },
    { type: "COI", title: "Conflictos de intereses", include_all: true, conflict_ids: [], style: style(44) },
    { type: "SHAPE", shape: "ELLIPSE", fill: null, stroke: "#C0392B", stroke_width: 12 },
];

const source = {
    id: "s",
    title: "Una fuente de muestra",
    authors: [
        { family: "Ruiz", given: "Ana" },
        { family: "Gil", given: "Juan" },
    ],
    journal: "Rev Ejemplo",
    year: 2024,
    volume: "4",
    notices: [],
} as unknown as SourceRecord;

const conflict = { id: "c", statement: "Ninguno relacionado con esta charla." } as ConflictDisclosure;

const resources: SlideResources = {
    images: new Map([[PICTURE, { width: 400, height: 300 }]]),
    sources: new Map([["s", source]]),
    conflicts: [conflict],
};

function makePicture() {
    const canvas = document.createElement("canvas");
    Object.assign(canvas, { width: 400, height: 300 });
    const context = canvas.getContext("2d");
    if (context) {
        const colours = context.createLinearGradient(0, 0, 400, 300);
        colours.addColorStop(0, "#1F4E79");
        colours.addColorStop(1, "#F4C542");
        context.fillStyle = colours;
        context.fillRect(0, 0, 400, 300);
    }
    return new Map([[PICTURE, canvas]]);
}

function Theme({ deck, fonts }: { deck: Deck; fonts: SlideFonts }) {
    const pictures = useMemo(makePicture, []);
    const slides = useMemo(
        () =>
            deck.slides.map((slide, index) =>
                layoutSlide(deck, slide, index, deck.slides.length, resources, fonts, "edit"),
            ),
        [deck, fonts],
    );
    return (
        <Panel title={deck.theme.name}>
            <div className="vm-row">
                {slides.map((slide, index) => (
                    <SlidePicture
                        key={deck.slides[index].id}
                        {...{ slide, fonts, pictures }}
                        width={280}
                        label={deck.slides[index].name}
                    />
                ))}
            </div>
        </Panel>
    );
}

// A slide for each kind of component, in every theme.
export function Slides() {
    const presets = useMethod("slides.presets", {}, { changes: [] });
    const fonts = useSlideFonts();
    return (
        <Loaded from={presets} label="Cargando los temas…">
            {({ formats, themes }) => (
                <Loaded from={fonts} label="Cargando tipografías…">
                    {(loaded) =>
                        themes.map((theme) => (
                            <Theme
                                key={theme.id}
                                fonts={loaded}
                                deck={
                                    {
                                        format: formats[0],
                                        theme: { ...theme, footer_text: "Dra. Ruiz" },
                                        slides: contents.map((content) => ({
                                            id: content.type,
                                            name: content.type,
                                            background: null,
                                            notes: "",
                                            hidden: false,
                                            elements: [
                                                {
                                                    id: "e",
                                                    frame: { x: 0.06, y: 0.1, w: 0.88, h: 0.6 },
                                                    content,
                                                    locked: false,
                                                },
                                            ],
                                        })),
                                    } as unknown as Deck
                                }
                            />
                        ))
                    }
                </Loaded>
            )}
        </Loaded>
    );
}
