import type { EditDecisionList } from "../../../api/contracts";
import { whereLeft } from "../editing/cursor";

const ZOOM_STEP = 1.5;
const WIDEST_FRAME = 24;
// Of the timeline, left free behind the end.
const MARGIN = 0.04;
// Milliseconds without another zoom.
const PAUSE = 100;

type Parts = {
    // Scrolls both ways, and holds everything else.
    scroller: HTMLElement;
    // As wide as the whole piece.
    room: HTMLElement;
    // As wide as what is in sight.
    lanes: HTMLElement;
    playHead: HTMLElement;
};

// Which part of the piece is in sight, and where the play head stands in it.
export class Viewport {
    from = 0;
    // How long a pixel lasts. Zero until there is something to show.
    perPixel = 0;
    width = 0;
    readonly #parts: Parts;
    readonly #onChange: () => void;
    #besideLanes = 0;
    #list = "";
    #duration = 0;
    #frame = 0;
    #head = 0;
    #isHeadInSight = true;
    // Runs while the scrollbar doesn't know yet what is in sight.
    #settling = 0;

    constructor(parts: Parts, onChange: () => void, signal: AbortSignal) {
        this.#parts = parts;
        this.#onChange = onChange;
        parts.scroller.addEventListener("scroll", () => this.#onScroll(), { signal });
        parts.scroller.addEventListener("wheel", (event) => this.#onWheel(event), { signal, passive: false });
        const size = new ResizeObserver(() => this.#measure());
        size.observe(parts.scroller);
        size.observe(parts.lanes);
        signal.addEventListener("abort", () => {
            size.disconnect();
            clearTimeout(this.#settling);
            const { from, perPixel } = this;
            if (perPixel > 0) whereLeft(this.#list).sight = { from, perPixel };
        });
        this.#measure();
    }

    show({ id, duration_ns: duration, fps }: EditDecisionList) {
        this.#list = id;
        this.#duration = duration;
        this.#frame = 1e9 / fps;
        if (this.perPixel === 0) this.#begin();
        this.#setRoom();
    }

    timeAt({ clientX }: { clientX: number }) {
        return this.from + (clientX - this.#parts.lanes.getBoundingClientRect().left) * this.perPixel;
    }

    showAll() {
        this.look(0, this.#widest);
    }

    // Around the play head, or the middle of what is in sight.
    zoom(direction: 1 | -1) {
        const x = this.#isHeadInSight ? (this.#head - this.from) / this.perPixel : this.width / 2;
        this.#zoomAt(ZOOM_STEP ** -direction, x);
    }

    look(from: number, perPixel = this.perPixel) {
        this.perPixel = perPixel;
        this.from = Math.max(0, Math.min(from, (this.#widest - perPixel) * this.width));
        clearTimeout(this.#settling);
        this.#settling = window.setTimeout(() => this.#settle(), PAUSE);
        this.#change();
    }

    // Turns the page when the play head leaves what is in sight. Where the user has scrolled away from it, the timeline
    // stays until the user moves it too.
    moveHead(now: number, isPlaying: boolean) {
        const wasInSight = this.#isHeadInSight;
        const hasMoved = now !== this.#head;
        this.#head = now;
        this.#placeHead();
        if (this.#isHeadInSight || !hasMoved || this.perPixel === 0 || (isPlaying && !wasInSight)) return;
        this.look(isPlaying ? now : now - (this.width / 2) * this.perPixel);
    }

    // How long a pixel lasts when the whole piece is in sight.
    get #widest() {
        return (this.#duration * (1 + MARGIN)) / this.width;
    }

    // Where the user left it.
    #begin() {
        if (this.#duration === 0 || this.width === 0) return;
        const { sight } = whereLeft(this.#list);
        if (sight) this.look(sight.from, sight.perPixel);
        else this.showAll();
    }

    #change() {
        this.#placeHead();
        this.#onChange();
    }

    #placeHead() {
        const { playHead } = this.#parts;
        const x = (this.#head - this.from) / this.perPixel;
        this.#isHeadInSight = x >= 0 && x <= this.width;
        playHead.hidden = !this.#isHeadInSight;
        playHead.style.translate = `${x}px`;
    }

    // Everything is laid out anew for the scrollbar: too much for every step of a zoom.
    #settle() {
        clearTimeout(this.#settling);
        this.#settling = 0;
        this.#setRoom();
        this.#parts.scroller.scrollLeft = Math.round(this.from / this.perPixel);
    }

    #setRoom() {
        const width = this.perPixel > 0 ? (this.#widest * this.width) / this.perPixel : 0;
        this.#parts.room.style.width = `${Math.max(Math.floor(width), this.width) + this.#besideLanes}px`;
    }

    #measure() {
        const { scroller, lanes } = this.#parts;
        this.width = lanes.clientWidth;
        this.#besideLanes = scroller.clientWidth - this.width;
        if (this.perPixel === 0) this.#begin();
        this.#setRoom();
        this.#change();
    }

    #onScroll() {
        const { scrollLeft } = this.#parts.scroller;
        // Its own rounding is none of the user's doing.
        if (this.#settling || Math.abs(scrollLeft - this.from / this.perPixel) <= 1) return;
        this.from = scrollLeft * this.perPixel;
        this.#change();
    }

    #onWheel(event: WheelEvent) {
        const { scroller, lanes } = this.#parts;
        if (event.ctrlKey || event.metaKey) {
            event.preventDefault();
            this.#zoomAt(
                1.0015 ** event.deltaY,
                Math.max(0, event.clientX - lanes.getBoundingClientRect().left),
            );
            return;
        }
        if (this.#settling) this.#settle();
        // Where there is nothing to scroll up and down, the wheel goes through time.
        if (event.shiftKey || event.deltaX !== 0 || scroller.scrollHeight > scroller.clientHeight) return;
        event.preventDefault();
        scroller.scrollLeft += event.deltaY;
    }

    #zoomAt(factor: number, x: number) {
        const at = this.from + x * this.perPixel;
        const closest = this.#frame / WIDEST_FRAME;
        const perPixel = Math.max(closest, Math.min(this.perPixel * factor, this.#widest));
        this.look(at - x * perPixel, perPixel);
    }
}
