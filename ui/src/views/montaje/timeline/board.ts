import type { EditDecisionList, EdlItem, TimeRange } from "../../../api/contracts";
import type { Edge } from "../../../features/timeline/arrange";
import { itemsOf } from "../../../features/timeline/items";
import type { Sound } from "../../../kit/paintPeaks";
import type { PlayerControl } from "../../../kit/playerControl";
import { select, useCursor } from "../editing/cursor";
import type { OpenList } from "../editing/openList";
import { type Drag, dragOf, type Place } from "./drags";
import { boxOf, type Lane } from "./lanes";
import { Painter, type Palette, readPalette, type Sight } from "./paint";
import type { Thumbnails } from "./thumbnails";

const SNAPS_WITHIN = 8;
const EDGE_WITHIN = 6;
const DRAGS_FROM = 3;
const ZOOM_STEP = 1.5;
const WIDEST_FRAME = 24;
// Of the timeline, left free behind the end.
const MARGIN = 0.04;

export type Parts = {
    // Scrolls both ways, and holds everything else.
    scroller: HTMLElement;
    // As wide as the whole piece.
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
    content: Content | null = null;
    readonly #parts: Parts;
    readonly #palette: Palette;
    readonly #stopping = new AbortController();
    #from = 0;
    // How long a pixel lasts. Zero until there is something to show.
    #perPixel = 0;
    #width = 0;
    #painting = 0;
    #wasInSight = true;
    #place: Place | null = null;
    #cancelDrag: (() => void) | null = null;

    constructor(parts: Parts) {
        this.#parts = parts;
        this.#palette = readPalette(parts.scroller);
        const { scroller, lanes, ruler } = parts;
        const { signal } = this.#stopping;
        scroller.addEventListener("scroll", () => this.#onScroll(), { signal });
        scroller.addEventListener("wheel", (event) => this.#onWheel(event), { signal, passive: false });
        lanes.addEventListener("pointerdown", (event) => this.#onPress(event), { signal });
        lanes.addEventListener("pointermove", (event) => this.#onHover(event), { signal });
        ruler.addEventListener("pointerdown", (event) => this.#onScrub(event), { signal });
        window.addEventListener("keydown", (event) => this.#onKey(event), { signal, capture: true });
        const size = new ResizeObserver(() => this.#measure());
        size.observe(scroller);
        size.observe(lanes);
        signal.addEventListener("abort", () => size.disconnect());
        this.#measure();
    }

    stop() {
        this.#cancelDrag?.();
        if (this.#perPixel > 0) useCursor.setState({ sight: { from: this.#from, perPixel: this.#perPixel } });
        this.#stopping.abort();
        cancelAnimationFrame(this.#painting);
    }

    show(content: Content) {
        this.content = content;
        if (this.#perPixel === 0) this.#begin();
        this.#setRoom();
        this.paint();
    }

    paint() {
        cancelAnimationFrame(this.#painting);
        this.#painting = requestAnimationFrame(() => this.#paint());
    }

    showAll() {
        this.#look(0, this.#widest());
    }

    // Around the play head, or the middle of what is in sight.
    zoom(direction: 1 | -1) {
        const now = this.content?.player.now ?? 0;
        const isInSight = now >= this.#from && now <= this.#from + this.#width * this.#perPixel;
        this.#zoomAt(
            ZOOM_STEP ** -direction,
            isInSight ? (now - this.#from) / this.#perPixel : this.#width / 2,
        );
    }

    // Follows the player, and turns the page when it leaves what is in sight.
    moveHead(now: number, isPlaying: boolean) {
        const x = (now - this.#from) / this.#perPixel;
        const isInSight = x >= 0 && x <= this.#width;
        if (!isInSight && this.#perPixel > 0 && (this.#wasInSight || !isPlaying)) {
            const margin = isPlaying ? 0 : this.#width / 2;
            this.#look(now - margin * this.#perPixel, this.#perPixel);
            return;
        }
        this.#wasInSight = isInSight;
        this.#parts.playHead.hidden = !isInSight;
        this.#parts.playHead.style.translate = `${x}px`;
    }

    // Where the user left it.
    #begin() {
        if (!this.content || this.#width === 0) return;
        const { sight } = useCursor.getState();
        if (sight) this.#look(sight.from, sight.perPixel);
        else this.showAll();
    }

    #followHead() {
        const now = this.content?.player.now ?? 0;
        const x = (now - this.#from) / this.#perPixel;
        this.#wasInSight = x >= 0 && x <= this.#width;
        this.#parts.playHead.hidden = !this.#wasInSight;
        this.#parts.playHead.style.translate = `${x}px`;
    }

    #look(from: number, perPixel: number) {
        this.#perPixel = perPixel;
        this.#from = Math.max(0, Math.min(from, (this.#widest() - perPixel) * this.#width));
        this.#setRoom();
        this.#parts.scroller.scrollLeft = Math.round(this.#from / this.#perPixel);
        this.#followHead();
        this.paint();
    }

    // How long a pixel lasts when the whole piece is in sight.
    #widest() {
        return ((this.content?.drawn.duration_ns ?? 0) * (1 + MARGIN)) / this.#width;
    }

    #setRoom() {
        const beside = this.#parts.scroller.clientWidth - this.#width;
        const width = this.#perPixel > 0 ? (this.#widest() * this.#width) / this.#perPixel : 0;
        this.#parts.room.style.width = `${Math.max(Math.floor(width), this.#width) + beside}px`;
    }

    #measure() {
        const width = this.#parts.lanes.clientWidth;
        this.#width = width;
        if (this.#perPixel === 0) this.#begin();
        this.#setRoom();
        this.#followHead();
        this.paint();
    }

    #onScroll() {
        const { scrollLeft } = this.#parts.scroller;
        // Its own rounding is none of the user's doing.
        if (Math.abs(scrollLeft - this.#from / this.#perPixel) <= 1) return;
        this.#from = scrollLeft * this.#perPixel;
        this.#followHead();
        this.paint();
    }

    #onWheel(event: WheelEvent) {
        if (event.ctrlKey || event.metaKey) {
            event.preventDefault();
            const x = event.clientX - this.#parts.lanes.getBoundingClientRect().left;
            this.#zoomAt(1.0015 ** event.deltaY, Math.max(0, x));
            return;
        }
        const { scroller } = this.#parts;
        if (event.shiftKey || event.deltaX !== 0 || scroller.scrollHeight > scroller.clientHeight) return;
        event.preventDefault();
        scroller.scrollLeft += event.deltaY;
    }

    #zoomAt(factor: number, x: number) {
        const at = this.#from + x * this.#perPixel;
        const closest = 1e9 / (this.content?.drawn.fps ?? 30) / WIDEST_FRAME;
        const perPixel = Math.max(closest, Math.min(this.#perPixel * factor, this.#widest()));
        this.#look(at - x * perPixel, perPixel);
    }

    #timeAt(event: PointerEvent) {
        return this.#from + (event.clientX - this.#parts.lanes.getBoundingClientRect().left) * this.#perPixel;
    }

    #hit(event: PointerEvent): Hit | null {
        const at = this.#timeAt(event);
        const y = event.clientY - this.#parts.lanes.getBoundingClientRect().top;
        const lane = this.content?.lanes.find(({ top, height }) => y >= top && y < top + height);
        const isUnder = (item: EdlItem) => {
            const box = lane && boxOf(lane, item);
            const { start_ns: start, end_ns: end } = item.timeline;
            const last = Math.max(end, start + 3 * this.#perPixel);
            return box && y >= box.top && y < box.top + box.height && at >= start && at < last;
        };
        const item = lane?.track.items.find(isUnder);
        return lane && item ? { lane, item, edge: this.#edgeAt(at, item.timeline) } : null;
    }

    #edgeAt(at: number, { start_ns: start, end_ns: end }: TimeRange): Edge | null {
        const reach = Math.min(EDGE_WITHIN * this.#perPixel, (end - start) / 4);
        if (at - start < reach) return "start";
        return end - at < reach ? "end" : null;
    }

    #onHover(event: PointerEvent) {
        if (event.buttons !== 0) return;
        const hit = this.#hit(event);
        const isFree = hit && !hit.lane.track.locked && !this.content?.open.busy;
        this.#parts.lanes.style.cursor = hit && isFree ? (hit.edge ? "ew-resize" : "grab") : "default";
    }

    #onScrub(event: PointerEvent) {
        if (event.button !== 0) return;
        const { ruler } = this.#parts;
        ruler.setPointerCapture(event.pointerId);
        const seek = (moved: PointerEvent) => this.content?.player.seek(Math.max(0, this.#timeAt(moved)));
        const done = new AbortController();
        ruler.addEventListener("pointermove", seek, { signal: done.signal });
        ruler.addEventListener("lostpointercapture", () => done.abort(), { signal: done.signal });
        seek(event);
    }

    #onPress(event: PointerEvent) {
        if (event.button !== 0 || !this.content) return;
        const { open, player, recorded, gaps } = this.content;
        const hit = this.#hit(event);
        select(hit?.item.id ?? null);
        if (!hit || hit.lane.track.locked || open.busy) return;
        const from = this.#timeAt(event);
        const situation = { edl: open.list, playHead: player.now, from, recorded, gaps };
        this.#follow(event, () => dragOf(situation, hit.item, hit.edge));
    }

    #follow(pressed: PointerEvent, begin: () => Drag) {
        const { lanes } = this.#parts;
        const done = new AbortController();
        const { signal } = done;
        let drag: Drag | null = null;
        lanes.setPointerCapture(pressed.pointerId);
        this.#cancelDrag = () => {
            done.abort();
            this.#cancelDrag = null;
            this.#settle(null);
        };
        const move = (event: PointerEvent) => {
            if (!drag && Math.abs(event.clientX - pressed.clientX) < DRAGS_FROM) return;
            drag ??= begin();
            const reach = event.altKey ? 0 : SNAPS_WITHIN * this.#perPixel;
            this.#settle(drag.placeAt(this.#timeAt(event), reach));
        };
        lanes.addEventListener("pointermove", move, { signal });
        lanes.addEventListener("pointercancel", () => this.#cancelDrag?.(), { signal });
        lanes.addEventListener(
            "pointerup",
            () => {
                const place = this.#place;
                this.#cancelDrag?.();
                if (!place || !drag) return;
                this.content?.open.edit(drag.label, place.change);
                // What lies behind the edge stays where it was drawn.
                if (place.shift !== 0) this.#look(this.#from - place.shift, this.#perPixel);
            },
            { signal },
        );
    }

    // Shows what letting go would do, here and in the picture.
    #settle(place: Place | null) {
        this.#place = place;
        const list = this.content?.open.list;
        const draft = place && list ? place.change(list) : null;
        useCursor.setState({ draft, shown: (draft && place?.shown(draft)) ?? null });
        this.paint();
    }

    #onKey(event: KeyboardEvent) {
        if (event.key !== "Escape" || !this.#cancelDrag) return;
        event.preventDefault();
        event.stopPropagation();
        this.#cancelDrag();
    }

    #paint() {
        const { content } = this;
        if (!content || this.#width === 0) return;
        const { drawn, lanes, selected, marked, soundOf, pictures } = content;
        const scene = {
            lanes,
            duration: drawn.duration_ns,
            frame: 1e9 / drawn.fps,
            selected: itemsOf(drawn).find(({ id }) => id === selected) ?? null,
            marked,
            guide: this.#place?.guide ?? null,
            soundOf,
            pictures,
        };
        const from = this.#from - (this.#place?.shift ?? 0);
        const painter = (canvas: HTMLCanvasElement) => {
            const sight = {
                from,
                perPixel: this.#perPixel,
                width: canvas.clientWidth,
                height: canvas.clientHeight,
            };
            const context = prepare(canvas, sight);
            return context && new Painter(context, this.#palette, sight, scene);
        };
        painter(this.#parts.lanes)?.paintLanes();
        painter(this.#parts.ruler)?.paintRuler();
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
