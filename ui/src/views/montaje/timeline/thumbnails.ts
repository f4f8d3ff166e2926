import { mediaUrl } from "../../../api/connection";
import type { ThumbsRef } from "../../../api/contracts";

const MILLISECOND = 1_000_000;
const MOST_KEPT = 600;

// The small pictures of a recording, loaded as they come into sight.
export class Thumbnails {
    readonly #sets: ThumbsRef[];
    readonly #loaded = new Map<string, HTMLImageElement>();
    readonly #aspects = new Map<string, number>();
    readonly #onLoad: () => void;

    constructor(sets: ThumbsRef[], onLoad: () => void) {
        this.#sets = sets;
        this.#onLoad = onLoad;
    }

    // Width through height. Known once the first picture is there.
    aspectOf(trackId: string) {
        return this.#aspects.get(trackId) ?? 16 / 9;
    }

    at(trackId: string, time: number) {
        const set = this.#setOf(trackId);
        if (!set || set.count === 0) return undefined;
        const place = Math.floor(time / (set.interval_ms * MILLISECOND));
        const number = Math.min(Math.max(place, 0), set.count - 1) + 1;
        const picture = this.#load(`${set.dir}/m_${String(number).padStart(5, "0")}.jpg`);
        if (!picture.complete || picture.naturalWidth === 0) return undefined;
        this.#aspects.set(trackId, picture.naturalWidth / picture.naturalHeight);
        return picture;
    }

    #setOf(trackId: string) {
        return this.#sets.find((set) => set.track_id === trackId);
    }

    #load(path: string) {
        const known = this.#loaded.get(path);
        const picture = known ?? new Image();
        // The last ones that were shown stay.
        this.#loaded.delete(path);
        this.#loaded.set(path, picture);
        if (known) return known;
        picture.onload = this.#onLoad;
        picture.src = mediaUrl(path);
        const [oldest] = this.#loaded.keys();
        if (this.#loaded.size > MOST_KEPT) this.#loaded.delete(oldest);
        return picture;
    }
}
