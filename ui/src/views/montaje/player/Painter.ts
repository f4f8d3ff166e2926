import type {
    ClickEvent,
    EditDecisionList,
    EdlItem,
    EdlItemKind,
    EdlTrackKind,
    MaskItem,
    RecordingSession,
    RegionHighlightItem,
    TimeRange,
    ZoomItem,
} from "../../../api/contracts";
import type { ScriptEvent } from "../../../features/videoTexts/subtitleScript";
import { paintTexts } from "../../../features/videoTexts/textPainter";
import { framing } from "../list/framing";
import { clamp, isBesideFrame, maskBox, type PixelBox, regionBox, zoomWindow } from "../list/windows";
import type { Moment } from "./PieceMedia";
import { darknessAt, type PictureStretch, picturesAt } from "./plan";
import { type Ripples, ripplesOf } from "./ripples";

type Context = CanvasRenderingContext2D;
type Timed<Content> = Content & TimeRange;

const MILLISECOND = 1_000_000;
const A_FRAME = 40 * MILLISECOND;

// What a piece is painted with besides its list.
export type Material = {
    session: RecordingSession;
    clicks: ClickEvent[];
    // The colour of regions that have none of their own.
    accent: string;
};

function newContext() {
    const context = document.createElement("canvas").getContext("2d", { alpha: false });
    if (!context) throw new Error("no canvas");
    return context;
}

function itemsOf<Type extends EdlItemKind["type"]>(
    { tracks }: EditDecisionList,
    type: Type,
    on?: EdlTrackKind[],
): Timed<Extract<EdlItemKind, { type: Type }>>[] {
    const isWanted = (item: EdlItem) => item.enabled && item.kind.type === type;
    return tracks
        .filter(({ hidden, kind }) => !hidden && (!on || on.includes(kind)))
        .flatMap(({ items }) => items.filter(isWanted))
        .map(({ kind, timeline }) => ({ ...(kind as Extract<EdlItemKind, { type: Type }>), ...timeline }));
}

const isSame = (one: TimeRange, other: TimeRange | null) =>
    one.start_ns === other?.start_ns && one.end_ns === other.end_ns;

const isAt = (time: number) => (range: TimeRange) => range.start_ns <= time && time < range.end_ns;

// Paints the frame of a piece as a render does, layer upon layer: pictures, masks, clicks, regions, all of them through
// the zoom; then transitions and texts. Each unit of its canvas is a pixel of the piece, however large it is shown.
export class Painter {
    #list: EditDecisionList | null = null;
    #ripples: Ripples | null = null;
    readonly #context: Context;
    // What is seen through a zoom.
    readonly #stage = newContext();
    // One picture of a crossfade.
    readonly #alone = newContext();
    readonly #small = newContext();
    readonly #halved = newContext();
    #frame = { width: 1, height: 1 };
    #masks: Timed<MaskItem>[] = [];
    #regions: Timed<RegionHighlightItem>[] = [];
    #zooms: Timed<ZoomItem>[] = [];

    constructor(
        canvas: HTMLCanvasElement,
        private readonly material: Material,
    ) {
        const context = canvas.getContext("2d", { alpha: false });
        if (!context) throw new Error("no canvas");
        this.#context = context;
    }

    #setList(list: EditDecisionList) {
        this.#list = list;
        this.#frame = { width: list.width, height: list.height };
        this.#masks = itemsOf(list, "MASK", ["MASKS"]).filter((mask) => !isBesideFrame(mask));
        this.#regions = itemsOf(list, "REGION_HIGHLIGHT");
        // Of those that overlap the later one counts.
        this.#zooms = itemsOf(list, "ZOOM", ["OVERLAYS"]).reverse();
        this.#ripples = ripplesOf(list, this.material);
    }

    // What is worked on at this moment is seen as it is in its middle, and not as it comes in. A zoom is framed on the
    // whole picture.
    paint(moment: Moment, texts: ScriptEvent[], selected?: EdlItem) {
        const { time, plan, list } = moment;
        if (list !== this.#list) this.#setList(list);
        const { kind, timeline } = selected ?? {};
        const isHere = timeline && timeline.start_ns - A_FRAME <= time && time < timeline.end_ns;
        const held = isHere ? timeline : null;
        const zoom = kind?.type === "ZOOM" ? undefined : this.#zooms.find(isAt(time));
        const seen = zoom && zoomWindow(zoom, time);
        const isZoomed = seen !== undefined && seen.w < 1;
        const stage = isZoomed ? this.#stage : this.#context;
        if (isZoomed) this.#resize(this.#stage);

        this.#measure(stage);
        this.#paintPictures(stage, moment);
        this.#paintRipples(stage, time);
        for (const region of this.#regions.filter(isAt(time)))
            this.#paintRegion(stage, region, time, plan.duration, isSame(region, held));

        const context = this.#context;
        this.#measure(context);
        const { width, height } = this.#frame;
        if (isZoomed) {
            const { canvas } = this.#stage;
            const [x, y] = [seen.x * canvas.width, seen.y * canvas.height];
            context.drawImage(
                canvas,
                x,
                y,
                seen.w * canvas.width,
                seen.h * canvas.height,
                0,
                0,
                width,
                height,
            );
        }
        const darkness = darknessAt(plan, time);
        if (darkness > 0) {
            context.globalAlpha = darkness;
            context.fillStyle = "#000";
            context.fillRect(0, 0, width, height);
            context.globalAlpha = 1;
        }
        paintTexts(context, texts, time, this.#frame, held);
    }

    #resize({ canvas }: Context) {
        const { width, height } = this.#context.canvas;
        if (canvas.width !== width || canvas.height !== height) Object.assign(canvas, { width, height });
    }

    #measure(context: Context) {
        const { width, height } = context.canvas;
        context.setTransform(width / this.#frame.width, 0, 0, height / this.#frame.height, 0, 0);
    }

    #paintPictures(context: Context, moment: Moment) {
        const { time, plan } = moment;
        const { width, height } = this.#frame;
        context.fillStyle = "#000";
        context.fillRect(0, 0, width, height);
        const pictures = picturesAt(plan, time);
        const areJoined = pictures.some(({ start, end }) => time < start || time >= end);
        for (const picture of pictures) {
            const video = moment.pictureOf(picture);
            if (!video?.videoWidth) continue;
            if (areJoined) this.#joinPicture(context, picture, video, time);
            else {
                this.#paintPicture(context, picture, video);
                this.#paintMasksOf(context, picture, time);
            }
        }
        if (!areJoined) this.#paintMasks(context, time);
    }

    // In a crossfade each picture keeps the masks of its own time: what one of them hides must not show through the
    // other.
    #joinPicture(context: Context, picture: PictureStretch, video: HTMLVideoElement, time: number) {
        const { start, end, before } = picture;
        const { width, height } = this.#frame;
        const alone = this.#alone;
        this.#resize(alone);
        this.#measure(alone);
        this.#paintPicture(alone, picture, video);
        this.#paintMasksOf(alone, picture, clamp(time, start, end - 1));
        this.#paintMasks(alone, clamp(time, start, end - 1));
        context.save();
        this.#outline(context, picture);
        context.clip();
        if (before > 0) context.globalAlpha = clamp((time - start + before) / (2 * before), 0, 1);
        context.drawImage(alone.canvas, 0, 0, width, height);
        context.restore();
    }

    #paintPicture(context: Context, picture: PictureStretch, video: HTMLVideoElement) {
        const size = { width: video.videoWidth, height: video.videoHeight };
        const { part } = framing(picture.media, size, this.#frame);
        const { x, y, width, height } = this.#placeOf(picture);
        context.save();
        if ((picture.media.shape ?? "RECTANGLE") !== "RECTANGLE") {
            this.#outline(context, picture);
            context.clip();
        }
        const source = [part.x * size.width, part.y * size.height, part.w * size.width, part.h * size.height];
        context.drawImage(video, ...(source as [number, number, number, number]), x, y, width, height);
        context.restore();
    }

    #placeOf({ media: { placement } }: PictureStretch): PixelBox {
        const { width, height } = this.#frame;
        const { x, y, w, h } = placement ?? { x: 0, y: 0, w: 1, h: 1 };
        return {
            x: Math.round(x * width),
            y: Math.round(y * height),
            width: Math.round(w * width),
            height: Math.round(h * height),
        };
    }

    #outline(context: Context, picture: PictureStretch) {
        const { x, y, width, height } = this.#placeOf(picture);
        const shorter = Math.min(width, height);
        const { shape } = picture.media;
        context.beginPath();
        if (shape === "CIRCLE") context.arc(x + width / 2, y + height / 2, shorter / 2, 0, 2 * Math.PI);
        else context.roundRect(x, y, width, height, shape === "ROUNDED" ? 0.12 * shorter : 0);
    }

    // Those that hide whatever is there, or a part of one recorded picture.
    #paintMasks(context: Context, time: number, track?: string) {
        for (const mask of this.#masks.filter(isAt(time)))
            if ((mask.track_id ?? undefined) === track) this.#paintMask(context, mask, time);
    }

    #paintMasksOf(context: Context, picture: PictureStretch, time: number) {
        context.save();
        this.#outline(context, picture);
        context.clip();
        this.#paintMasks(context, time, picture.media.track_id);
        context.restore();
    }

    #paintMask(context: Context, mask: Timed<MaskItem>, time: number) {
        const box = maskBox(mask, time, this.#frame.width, this.#frame.height);
        if (mask.effect === "SOLID") {
            context.fillStyle = "#000";
            context.fillRect(box.x, box.y, box.width, box.height);
            return;
        }
        const strength = clamp(mask.strength, 0, 1);
        // Of what is drawn small and stretched again: blocks of this size, or a blur as wide as this.
        const isBlur = mask.effect === "BLUR";
        const block = isBlur
            ? 2 * (strength * 40 + 8)
            : Math.max(4, Math.round((Math.min(box.width, box.height) / 3) * strength + 8));
        const columns = Math.max(2, Math.trunc(box.width / block));
        const rows = Math.max(2, Math.trunc(box.height / block));
        const small = this.#shrink(context, box, columns, rows);
        context.imageSmoothingEnabled = isBlur;
        context.drawImage(small, box.x, box.y, box.width, box.height);
        context.imageSmoothingEnabled = true;
    }

    // By halves, so that every pixel counts.
    #shrink(context: Context, box: PixelBox, columns: number, rows: number) {
        const { a: across, d: down } = context.getTransform();
        let [from, to] = [this.#halved, this.#small];
        let source: [HTMLCanvasElement, number, number, number, number] = [
            context.canvas,
            box.x * across,
            box.y * down,
            box.width * across,
            box.height * down,
        ];
        for (;;) {
            const width = Math.max(columns, Math.ceil(source[3] / 2));
            const height = Math.max(rows, Math.ceil(source[4] / 2));
            Object.assign(to.canvas, { width, height });
            to.drawImage(...source, 0, 0, width, height);
            if (width === columns && height === rows) return to.canvas;
            source = [to.canvas, 0, 0, width, height];
            [from, to] = [to, from];
        }
    }

    #paintRipples(context: Context, time: number) {
        if (!this.#ripples) return;
        const { clicks, radius, color } = this.#ripples;
        const { width, height } = this.#frame;
        context.fillStyle = /^#*[\da-f]{6}$/i.test(color) ? color : "#fff";
        for (const { at, x, y } of clicks) {
            const age = (time - at) / MILLISECOND;
            if (age < 0 || age >= 500) continue;
            context.globalAlpha = 0.56 * Math.min(1, age / 40, (500 - age) / 220);
            context.beginPath();
            context.arc(
                x * width,
                y * height,
                Math.min(width, height) * clamp(radius, 0.005, 0.2),
                0,
                2 * Math.PI,
            );
            context.fill();
        }
        context.globalAlpha = 1;
    }

    #paintRegion(
        context: Context,
        region: Timed<RegionHighlightItem>,
        time: number,
        duration: number,
        isHeld: boolean,
    ) {
        const { width, height } = this.#frame;
        const { start_ns: start, color } = region;
        const end = Math.min(region.end_ns, duration);
        const ramp = clamp((end - start) / 2, 1, 200 * MILLISECOND);
        const strength = isHeld ? 1 : clamp(Math.min(time - start, end - time) / ramp, 0, 1);
        const box = regionBox(region, time, width, height);
        const border = Math.max(Math.round(Math.min(width, height) * 0.006), 4);
        const around = (x: number, y: number, right: number, bottom: number) => {
            context.beginPath();
            context.rect(x, y, right - x, bottom - y);
            context.rect(box.x, box.y, box.width, box.height);
            context.fill("evenodd");
        };
        if (region.focus) {
            context.globalAlpha = clamp(region.dim_opacity, 0, 0.9) * strength;
            context.fillStyle = "#000";
            around(0, 0, width, height);
        }
        context.globalAlpha = strength;
        context.fillStyle = color && /^#[\da-f]{6}$/i.test(color) ? color : this.material.accent;
        around(
            Math.max(box.x - border, 0),
            Math.max(box.y - border, 0),
            Math.min(box.x + box.width + border, width),
            Math.min(box.y + box.height + border, height),
        );
        context.globalAlpha = 1;
    }
}
