import type { EditDecisionList, EdlItem, TimeRange } from "../../../api/contracts";
import type { Sound } from "../../../kit/paintPeaks";
import type { PlayerControl } from "../../../kit/playerControl";
import { select, useCursor } from "../editing/cursor";
import type { OpenList } from "../editing/openList";
import type { Edge } from "../list/arrange";
import { findItem } from "../list/items";
import { type Drag, dragOf, type Place } from "./drags";
import { followPointer } from "./follow";
import { boxOf, type Lane } from "./lanes";
import { Painter, type Palette, readPalette, type Sight } from "./paint";
import type { Thumbnails } from "./thumbnails";
import { Viewport } from "./viewport";

const SNAPS_WITHIN = 8;
const EDGE_WITHIN = 6;
const DRAGS_FROM = 3;

export type Parts = {
    scroller: HTMLElement;
    room: HTMLElement;
    lanes: HTMLCanvasElement;
    ruler: HTMLCanvasElement;
    playHead: HTMLElement;
};

export type Content = {
    open: OpenList;
    // The list as it is drawn, which a drag may have changed already.
    drawn: EditDecisionList;
    lanes: Lane[];
    selected: string | null;
    marked: { from: number | null; to: number | null };
    player: PlayerControl;
    recorded: number;
    gaps: number[];
    soundOf: (trackId: string) => Sound | undefined;
    pictures: Thumbnails;
};

type Hit = { lane: Lane; item: EdlItem; edge: Edge | null };

// The drawn timeline. React says what lies on it; time, scrolling and dragging change it without React.
export class Board {
    readonly view: Viewport;
    readonly #parts: Parts;
    readonly #palette: Palette;
    readonly #stopping = new AbortController();
    #content: Content | null = null;
    #painting = 0;
    // Of what is being dragged.
    #place: Place | null = null;
    #giveUp: (() => void) | null = null;

    constructor(parts: Parts) {
        const { scroller, lanes, ruler } = parts;
        const { signal } = this.#stopping;
        this.#parts = parts;
        this.#palette = readPalette(scroller);
        this.view = new Viewport(parts, () => this.paint(), signal);
        lanes.addEventListener("pointerdown", (event) => this.#onPress(event), { signal });
        lanes.addEventListener("pointermove", (event) => this.#onHover(event), { signal });
        ruler.addEventListener("pointerdown", (event) => this.#onScrub(event), { signal });
        window.addEventListener("keydown", (event) => this.#onKey(event), { signal, capture: true });
    }

    stop() {
        this.#giveUp?.();
        this.#stopping.abort();
        cancelAnimationFrame(this.#painting);
    }

    show(content: Content) {
        this.#content = content;
        this.view.show(content.drawn);
        this.paint();
    }

    paint() {
        cancelAnimationFrame(this.#painting);
        this.#painting = requestAnimationFrame(() => this.#paint());
    }

    #hit(event: PointerEvent): Hit | null {
        const at = this.view.timeAt(event);
        const y = event.clientY - this.#parts.lanes.getBoundingClientRect().top;
        const lane = this.#content?.lanes.find(({ top, height }) => y >= top && y < top + height);
        const isUnder = (item: EdlItem) => {
            const box = lane && boxOf(lane, item);
            const { start_ns: start, end_ns: end } = item.timeline;
            const last = Math.max(end, start + 3 * this.view.perPixel);
            return box && y >= box.top && y < box.top + box.height && at >= start && at < last;
        };
        const item = lane?.track.items.find(isUnder);
        return lane && item ? { lane, item, edge: this.#edgeAt(at, item.timeline) } : null;
    }

    #edgeAt(at: number, { start_ns: start, end_ns: end }: TimeRange): Edge | null {
        const reach = Math.min(EDGE_WITHIN * this.view.perPixel, (end - start) / 4);
        if (at - start < reach) return "start";
        return end - at < reach ? "end" : null;
    }

    #onHover(event: PointerEvent) {
        if (event.buttons !== 0) return;
        const hit = this.#hit(event);
        const isFree = hit && !hit.lane.track.locked && !this.#content?.open.busy;
        this.#parts.lanes.style.cursor = hit && isFree ? (hit.edge ? "ew-resize" : "grab") : "default";
    }

    #onScrub(event: PointerEvent) {
        if (event.button !== 0) return;
        const seek = (moved: PointerEvent) =>
            this.#content?.player.seek(Math.max(0, this.view.timeAt(moved)));
        seek(event);
        this.#follow(event, seek, () => {});
    }

    #onPress(event: PointerEvent) {
        if (event.button !== 0 || !this.#content) return;
        const { open, player, recorded, gaps } = this.#content;
        const hit = this.#hit(event);
        select(hit?.item.id ?? null);
        if (!hit || hit.lane.track.locked || open.busy) return;
        const from = this.view.timeAt(event);
        const situation = { edl: open.list, playHead: player.now, from, recorded, gaps };
        let drag: Drag | null = null;
        const move = (moved: PointerEvent) => {
            if (!drag && Math.abs(moved.clientX - event.clientX) < DRAGS_FROM) return;
            drag ??= dragOf(situation, hit.item, hit.edge);
            if (!hit.edge) this.#parts.lanes.style.cursor = "grabbing";
            const reach = moved.altKey ? 0 : SNAPS_WITHIN * this.view.perPixel;
            this.#settle(drag.placeAt(this.view.timeAt(moved), reach));
        };
        this.#follow(event, move, (isDropped) => {
            const place = this.#place;
            this.#settle(null);
            if (!isDropped || !place || !drag) return;
            this.#content?.open.edit(drag.label, place.change);
            // What lies behind the edge stays where it was drawn.
            if (place.shift !== 0) this.view.look(this.view.from - place.shift);
        });
    }

    #follow(
        pressed: PointerEvent,
        onMove: (event: PointerEvent) => void,
        onEnd: (isDropped: boolean) => void,
    ) {
        const { view } = this;
        this.#giveUp = followPointer(pressed, {
            onMove,
            onEnd: (isDropped) => {
                this.#giveUp = null;
                onEnd(isDropped);
            },
            scrollBy: (pixels) => {
                const before = view.from;
                view.look(before + pixels * view.perPixel);
                return view.from !== before;
            },
        });
    }

    // Shows what letting go would do, here and in the picture.
    #settle(place: Place | null) {
        this.#place = place;
        const list = this.#content?.open.list;
        const draft = place && list ? place.change(list) : null;
        useCursor.setState({ draft, shown: (draft && place?.shown(draft)) ?? null });
        this.paint();
    }

    #onKey(event: KeyboardEvent) {
        if (event.key !== "Escape" || !this.#giveUp) return;
        event.preventDefault();
        event.stopPropagation();
        this.#giveUp();
    }

    #paint() {
        if (!this.#content || this.view.width === 0) return;
        const { drawn, lanes, selected, marked, soundOf, pictures } = this.#content;
        const scene = {
            lanes,
            duration: drawn.duration_ns,
            frame: 1e9 / drawn.fps,
            selected: findItem(drawn, selected)?.item ?? null,
            marked,
            guide: this.#place?.guide ?? null,
            soundOf,
            pictures,
        };
        const from = this.view.from - (this.#place?.shift ?? 0);
        const painterOf = (canvas: HTMLCanvasElement) => {
            const { clientWidth: width, clientHeight: height } = canvas;
            const sight = { from, perPixel: this.view.perPixel, width, height };
            const context = prepare(canvas, sight);
            return context && new Painter(context, this.#palette, sight, scene);
        };
        painterOf(this.#parts.lanes)?.paintLanes();
        painterOf(this.#parts.ruler)?.paintRuler();
    }
}

function prepare(canvas: HTMLCanvasElement, { width, height }: Sight) {
    const ratio = window.devicePixelRatio;
    const [wide, high] = [Math.round(width * ratio), Math.round(height * ratio)];
    if (canvas.width !== wide || canvas.height !== high) {
        canvas.width = wide;
        canvas.height = high;
    }
    const context = canvas.getContext("2d");
    context?.setTransform(ratio, 0, 0, ratio, 0, 0);
    return context;
}
