import type { ConflictDisclosure, DeckTheme, SourceRecord, TextStyle } from "../../api/contracts";
import { mixColor } from "./colours";
import { type FontKey, fontKeyFor, type SlideFonts } from "./fonts";
import type { Pen, Rect } from "./primitives";

type SlideImage = {
    width: number;
    height: number;
    // What stands there, seen from far away. The part is in fractions of the picture.
    coloursIn?: (part: Rect) => string[];
};

// What slides show that isn't part of the deck.
export type SlideResources = {
    // By path, with the size in which they are shown: phones store upright photos lying down.
    images: Map<string, SlideImage>;
    sources: Map<string, SourceRecord>;
    conflicts: ConflictDisclosure[];
};

export const noResources: SlideResources = { images: new Map(), sources: new Map(), conflicts: [] };

// While a slide is edited, placeholders say what is still to come. What is exported has nothing but real content.
export type SlideMode = "edit" | "export";

export type SlideContext = {
    W: number;
    H: number;
    theme: DeckTheme;
    fonts: SlideFonts;
    res: SlideResources;
    mode: SlideMode;
    background: string;
    body: FontKey;
    bodyBold: FontKey;
    heading: FontKey;
};

export function fontsOf(theme: DeckTheme) {
    return {
        body: fontKeyFor(theme.body_font, false),
        bodyBold: fontKeyFor(theme.body_font, true),
        heading: fontKeyFor(theme.heading_font, true),
    };
}

// Where one element is drawn, and how large its letters are now.
export type Place = Rect & { pen: Pen; size: number; context: SlideContext };

export const colourOf = (style: TextStyle, { theme }: SlideContext) => style.color ?? theme.text;

type Placeholder = { font?: FontKey; size?: number; color?: string; x?: number; y?: number; w?: number };

// What the user is told while there is nothing to show yet. Gives the height that it takes.
export function guide({ pen, context, size, ...box }: Place, text: string, look: Placeholder = {}) {
    if (context.mode === "export") return 0;
    const color = mixColor(context.theme.muted, context.background, 0.35);
    return pen.text({ ...box, size, font: context.body, color, ...look, text, isChecked: false });
}
