import type { EdlItem, EdlTrackKind, TimeRange } from "../../../api/contracts";
import { formatDuration } from "../../../kit/format";
import { icons } from "../../../kit/icons";
import { paintPeaks, type Sound } from "../../../kit/paintPeaks";
import { needsReview, shortName } from "../list/names";
import { boxOf, type Lane } from "./lanes";
import type { Thumbnails } from "./thumbnails";

const SECOND = 1_000_000_000;
const PADDING = 6;
const ICON = 14;

// What is in sight: a time and how long a pixel lasts.
export type Sight = { from: number; perPixel: number; width: number; height: number };

export type Scene = {
    lanes: Lane[];
    duration: number;
    frame: number;
    selected: EdlItem | null;
    marked: { from: number | null; to: number | null };
    // Where something that is dragged has snapped to.
    guide: number | null;
    soundOf: (trackId: string) => Sound | undefined;
    pictures: Thumbnails;
};

const names = [
    "bg",
    "surface",
    "surface-raised",
    "surface-sunken",
    "surface-hover",
    "text",
    "muted",
    "faint",
    "border",
    "border-strong",
    "yellow",
    "yellow-wash",
    "warn",
    "insufficient",
    "ok",
] as const;

export type Palette = Record<(typeof names)[number] | "font" | "mono", string>;

export function readPalette(element: Element): Palette {
    const style = getComputedStyle(element);
    const read = (name: string) => style.getPropertyValue(`--${name}`).trim();
    const size = (name: string) => `${Number.parseFloat(read(name)) * 16}px`;
    return {
        ...(Object.fromEntries(names.map((name) => [name, read(name)])) as Palette),
        font: `${size("size-xs")} ${read("sans")}`,
        mono: `${size("size-2xs")} ${read("mono")}`,
    };
}

// A line on the left edge tells the kinds apart, besides their lanes and texts.
const accents: Partial<Record<EdlTrackKind, keyof Palette>> = {
    MARKERS: "yellow",
    CITATIONS: "ok",
    TITLES: "insufficient",
    SUBTITLES: "muted",
    TRANSITIONS: "faint",
    OVERLAYS: "insufficient",
    MASKS: "muted",
};

const triangle = new Path2D(icons.triangle);
const off = new Path2D(icons.circleDashed);

function paintIcon(context: CanvasRenderingContext2D, icon: Path2D, x: number, y: number, color: string) {
    context.save();
    context.translate(x, y);
    context.scale(ICON / 24, ICON / 24);
    context.lineWidth = 2;
    context.lineCap = context.lineJoin = "round";
    context.strokeStyle = color;
    context.stroke(icon);
    context.restore();
}

type Box = { x: number; y: number; width: number; height: number };

const letterWidths = new Map<string, number>();

// As many letters as there is room for. To draw hundreds of names and clip them takes much longer.
function fitting(context: CanvasRenderingContext2D, text: string, room: number) {
    let end = 0;
    let width = 0;
    for (const letter of text) {
        const known = letterWidths.get(letter) ?? context.measureText(letter).width;
        letterWidths.set(letter, known);
        width += known;
        if (width > room) break;
        end += letter.length;
    }
    return text.slice(0, end);
}

export class Painter {
    readonly #context: CanvasRenderingContext2D;
    readonly #colors: Palette;
    readonly #sight: Sight;
    readonly #scene: Scene;

    constructor(context: CanvasRenderingContext2D, colors: Palette, sight: Sight, scene: Scene) {
        this.#context = context;
        this.#colors = colors;
        this.#sight = sight;
        this.#scene = scene;
    }

    paintLanes() {
        const { width, height } = this.#sight;
        const { lanes, selected, marked } = this.#scene;
        this.#context.clearRect(0, 0, width, height);
        this.#context.textBaseline = "middle";
        this.#context.font = this.#colors.font;
        for (const lane of lanes) this.#paintLane(lane);
        // What was cut together goes together.
        if (selected?.kind.type === "MEDIA") this.#paintStretch(selected.timeline);
        if (marked.from !== null && marked.to !== null)
            this.#paintStretch({ start_ns: marked.from, end_ns: marked.to });
        for (const edge of [marked.from, marked.to]) this.#paintLine(edge, "yellow");
        this.#paintLine(this.#scene.guide, "text");
    }

    paintRuler() {
        const { from, perPixel, width, height } = this.#sight;
        const { frame, duration, marked } = this.#scene;
        const context = this.#context;
        context.clearRect(0, 0, width, height);
        context.font = this.#colors.mono;
        context.textBaseline = "middle";
        const { step, parts } = spacing(perPixel, frame);
        const first = Math.max(0, Math.floor(from / step));
        for (let tick = first; tick * step <= from + width * perPixel; tick++) {
            const x = Math.round(this.#x(tick * step));
            context.fillStyle = tick * step > duration ? this.#colors.faint : this.#colors.muted;
            context.fillRect(x, height - 8, 1, 8);
            context.fillText(
                formatDuration(tick * step + 1, { tenths: step < SECOND }),
                x + 4,
                height / 2 - 2,
            );
            for (let part = 1; part < parts; part++)
                context.fillRect(Math.round(this.#x((tick + part / parts) * step)), height - 4, 1, 4);
        }
        if (marked.from === null && marked.to === null) return;
        const start = this.#x(marked.from ?? 0);
        const end = this.#x(marked.to ?? duration);
        context.fillStyle = this.#colors.yellow;
        context.fillRect(start, height - 3, end - start, 3);
    }

    #x(time: number) {
        return (time - this.#sight.from) / this.#sight.perPixel;
    }

    #paintLane(lane: Lane) {
        const { from, perPixel, width } = this.#sight;
        const context = this.#context;
        context.fillStyle = this.#colors["surface-sunken"];
        context.fillRect(0, lane.top, width, lane.height);
        const until = from + width * perPixel;
        context.globalAlpha = lane.track.hidden || lane.track.muted ? 0.45 : 1;
        const { selected } = this.#scene;
        const isInSight = ({ timeline }: EdlItem) => timeline.end_ns > from && timeline.start_ns < until;
        for (const item of lane.track.items)
            if (item !== selected && isInSight(item)) this.#paintItem(lane, item);
        // What is dragged lies over the others.
        if (selected && lane.track.items.includes(selected)) this.#paintItem(lane, selected);
        context.globalAlpha = 1;
    }

    #boxOf(lane: Lane, item: EdlItem): Box {
        const { top, height } = boxOf(lane, item);
        const x = Math.round(this.#x(item.timeline.start_ns));
        return { x, y: top, width: Math.max(3, Math.round(this.#x(item.timeline.end_ns)) - x), height };
    }

    #paintItem(lane: Lane, item: EdlItem) {
        const context = this.#context;
        const { track } = lane;
        const box = this.#boxOf(lane, item);
        const { x, y, width, height } = box;
        const isSelected = item === this.#scene.selected;
        context.fillStyle = this.#colors[isSelected ? "surface-hover" : "surface-raised"];
        context.fillRect(x, y + 1, width - 1, height - 2);
        if (item.kind.type === "MEDIA" && item.enabled) {
            if (track.kind === "AUDIO") this.#paintSound(item, box);
            else this.#paintPictures(item, box);
        }
        const accent = accents[track.kind];
        if (accent && width > 6) {
            context.fillStyle = this.#colors[needsReview(item.kind) ? "warn" : accent];
            context.fillRect(x, y + 1, 2, height - 2);
        }
        if (width > 20) this.#paintName(item, box);
        if (!isSelected) return;
        context.strokeStyle = this.#colors.yellow;
        context.lineWidth = 2;
        context.strokeRect(x + 1, y + 2, Math.max(1, width - 3), height - 4);
    }

    #paintName(item: EdlItem, box: Box) {
        const context = this.#context;
        const { y, height } = box;
        // In sight for as long as any of the item is.
        const x = Math.max(box.x, 0) + PADDING;
        const room = box.x + box.width - 3 - x;
        const isUnseen = needsReview(item.kind);
        const icon = item.enabled ? (isUnseen ? triangle : null) : off;
        const text = shortName(item.kind) || (item.enabled ? "" : "Desactivado");
        const color = this.#colors[isUnseen ? "warn" : item.enabled ? "text" : "muted"];
        const beside = icon ? ICON + 4 : 0;
        if (icon && room >= ICON) paintIcon(context, icon, x, y + (height - ICON) / 2, color);
        if (!text || room <= beside) return;
        context.fillStyle = color;
        context.fillText(fitting(context, text, room - beside), x + beside, y + height / 2 + 1);
    }

    // The stretch of an item that is in sight, in pixels and in the time of the recording.
    #shown({ kind, timeline }: EdlItem, { x, width }: Box) {
        if (kind.type !== "MEDIA") return null;
        const left = Math.max(x, 0);
        const right = Math.min(x + width - 1, this.#sight.width);
        if (right <= left) return null;
        const recordedAt = (pixel: number) =>
            this.#sight.from + pixel * this.#sight.perPixel - timeline.start_ns + kind.source.start_ns;
        return { trackId: kind.track_id, left, right, recordedAt };
    }

    #paintSound(item: EdlItem, box: Box) {
        const shown = this.#shown(item, box);
        const sound = shown && this.#scene.soundOf(shown.trackId);
        if (!sound || (item.kind.type === "MEDIA" && item.kind.muted)) return;
        const { left, right, recordedAt } = shown;
        this.#context.fillStyle = this.#colors.insufficient;
        paintPeaks(
            this.#context,
            { x: left, y: box.y + 3, width: right - left, height: box.height - 6, least: 1 },
            { ...sound, from: recordedAt(left), to: recordedAt(right) },
        );
    }

    // Side by side from the start of the item on, so that they stay in place while the timeline scrolls.
    #paintPictures(item: EdlItem, box: Box) {
        const shown = this.#shown(item, box);
        if (!shown) return;
        const context = this.#context;
        const height = box.height - 2;
        const tile = Math.round(height * this.#scene.pictures.aspectOf(shown.trackId));
        const first = Math.floor((shown.left - box.x) / tile);
        for (let x = box.x + first * tile; x < shown.right; x += tile) {
            const picture = this.#scene.pictures.at(shown.trackId, shown.recordedAt(x + tile / 2));
            if (!picture) continue;
            const left = Math.max(x, shown.left);
            const width = Math.min(x + tile, shown.right) - left;
            const scale = picture.naturalWidth / tile;
            const part = [(left - x) * scale, 0, width * scale, picture.naturalHeight] as const;
            context.drawImage(picture, ...part, left, box.y + 1, width, height);
        }
    }

    #paintStretch({ start_ns: start, end_ns: end }: TimeRange) {
        this.#context.fillStyle = this.#colors["yellow-wash"];
        this.#context.fillRect(this.#x(start), 0, (end - start) / this.#sight.perPixel, this.#sight.height);
    }

    #paintLine(at: number | null, color: keyof Palette) {
        if (at === null) return;
        this.#context.fillStyle = this.#colors[color];
        this.#context.fillRect(Math.round(this.#x(at)), 0, 1, this.#sight.height);
    }
}

const LEAST_BETWEEN_TIMES = 72;

// How far the times on the ruler are apart, and into how many parts their distance is divided.
function spacing(perPixel: number, frame: number) {
    const steps = [0.1, 0.2, 0.5, 1, 2, 5, 10, 15, 30, 60, 120, 300, 600, 1800].map((step) => step * SECOND);
    const step = steps.find((length) => length / perPixel >= LEAST_BETWEEN_TIMES) ?? 3600 * SECOND;
    const isInFrames = frame / perPixel >= 8 && step <= SECOND;
    return { step, parts: isInFrames ? Math.round(step / frame) : step === 15 * SECOND ? 3 : 5 };
}
