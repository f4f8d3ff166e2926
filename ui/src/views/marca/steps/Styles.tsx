import type {
    BarColor,
    FontRole,
    FooterMode,
    LowerThirdOptions,
    SlideOptions,
    SubtitleLook,
    SubtitleOptions,
    VerticalPosition,
} from "../../../api/contracts";
import { Range } from "../../../kit/Field";
import { writeNumber } from "../../../kit/numbers";
import { Panel } from "../../../kit/Page";
import { Switch } from "../../../kit/Toggle";
import { optionsOf } from "../../../labels/codes";
import { Labelled } from "./Labelled";
import type { StepProps } from "./step";

const looks: Record<SubtitleLook, string> = {
    OUTLINE: "Contorno",
    BRAND_BOX: "Caja de marca",
    DARK_BOX: "Caja oscura",
};

const positions: Record<VerticalPosition, string> = { BOTTOM: "Abajo", MIDDLE: "Centro", TOP: "Arriba" };

const bars: Record<BarColor, string> = { PRIMARY: "Primario", ACCENT: "Acento", DARK: "Oscuro" };

const footers: Record<FooterMode, string> = {
    NAME_AND_TAGLINE: "Nombre y lema",
    NAME: "Solo el nombre",
    NONE: "Sin pie",
};

const percent = (value: number) => `${writeNumber(value)} %`;

export function Styles({ kit, set, derived }: StepProps) {
    const { subtitles, lower_third: lowerThird, slide } = kit;
    const setSubtitles = (changes: Partial<SubtitleOptions>) =>
        set({ subtitles: { ...subtitles, ...changes } });
    const setLowerThird = (changes: Partial<LowerThirdOptions>) =>
        set({ lower_third: { ...lowerThird, ...changes } });
    const setSlide = (changes: Partial<SlideOptions>) => set({ slide: { ...slide, ...changes } });
    const fonts: Record<FontRole, string> = {
        BODY: derived ? `Texto · ${derived.body_font.family}` : "La de texto",
        HEADING: derived ? `Titulares · ${derived.heading_font.family}` : "La de titulares",
    };
    return (
        <>
            <Panel
                title="Subtítulos"
                description="Se derivan de tu paleta y siempre quedan legibles: si un color no da contraste, se usa blanco o negro."
            >
                <div className="vm-stack">
                    <Labelled
                        label="Estilo"
                        options={optionsOf(looks)}
                        value={subtitles.look}
                        onChange={(look) => setSubtitles({ look: look as SubtitleLook })}
                    />
                    <Labelled
                        label="Tipografía"
                        options={optionsOf(fonts)}
                        value={subtitles.font}
                        onChange={(font) => setSubtitles({ font: font as FontRole })}
                    />
                    <Labelled
                        label="Posición"
                        options={optionsOf(positions)}
                        value={subtitles.position}
                        onChange={(position) => setSubtitles({ position: position as VerticalPosition })}
                    />
                    <Range
                        label="Tamaño (porcentaje de la altura del vídeo)"
                        min={3}
                        max={7}
                        step={0.5}
                        format={percent}
                        value={Math.round(subtitles.size_rel * 1000) / 10}
                        onChange={(size) => setSubtitles({ size_rel: size / 100 })}
                    />
                    <Range
                        label="Caracteres por línea"
                        min={20}
                        max={42}
                        value={subtitles.max_chars_per_line}
                        onChange={(most) => setSubtitles({ max_chars_per_line: most })}
                    />
                    <Range
                        label="Líneas"
                        min={1}
                        max={3}
                        value={subtitles.max_lines}
                        onChange={(most) => setSubtitles({ max_lines: most })}
                    />
                    <Switch
                        label="Subtítulos en mayúsculas"
                        checked={subtitles.uppercase}
                        onCheckedChange={(uppercase) => setSubtitles({ uppercase })}
                    />
                </div>
            </Panel>
            <Panel
                title="Rótulo inferior"
                description="Tu nombre y tu lema sobre una barra de color, con tu tipografía de titulares."
            >
                <Labelled
                    label="Color de la barra"
                    options={optionsOf(bars)}
                    value={lowerThird.bar}
                    onChange={(bar) => setLowerThird({ bar: bar as BarColor })}
                />
            </Panel>
            <Panel
                title="Zona segura"
                description="Subtítulos y rótulos nunca se acercan más al borde. En vídeo vertical se reservan además un 10 % arriba y un 16 % abajo para la interfaz de las redes."
            >
                <Range
                    label="Margen seguro (porcentaje del lado corto)"
                    min={6}
                    max={15}
                    step={0.5}
                    format={percent}
                    value={kit.safe_margin_pct}
                    onChange={(margin) => set({ safe_margin_pct: margin })}
                />
            </Panel>
            <Panel
                title="Plantilla de lámina"
                description="Con lo que nace cada mazo nuevo de Láminas que use el tema «Mi marca»."
            >
                <div className="vm-stack">
                    <Labelled
                        label="Pie de las láminas"
                        options={optionsOf(footers)}
                        value={slide.footer}
                        onChange={(footer) => setSlide({ footer: footer as FooterMode })}
                    />
                    <Switch
                        label="Logotipo en la esquina"
                        checked={slide.show_logo}
                        onCheckedChange={(shown) => setSlide({ show_logo: shown })}
                    />
                    <Switch
                        label="Número de página"
                        checked={slide.show_page_number}
                        onCheckedChange={(shown) => setSlide({ show_page_number: shown })}
                    />
                </div>
            </Panel>
        </>
    );
}
