import type { Derivatives, ThumbsRef } from "../../../api/contracts";
import { copyUrl, thumbnailPath } from "../player/copyUrl";

const MILLISECOND = 1_000_000;
const MOST_KEPT = 600;

// The small pictures of a recording, loaded as they come into sight.
export class Thumbnails {
    readonly #copies: Derivatives | null;
    readonly #loaded = new Map<string, HTMLImageElement>();
    readonly #aspects = new Map<string, number>();
    readonly #onLoad: () => void;

    constructor(copies: Derivatives | null, onLoad: () => void) {
        this.#copies = copies;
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
        const picture = this.#load(set, Math.min(Math.max(place, 0), set.count - 1));
        if (!picture.complete || picture.naturalWidth === 0) return undefined;
        this.#aspects.set(trackId, picture.naturalWidth / picture.naturalHeight);
        return picture;
    }

    #setOf(trackId: string) {
        return this.#copies?.thumbs.find((set) => set.track_id === trackId);
    }

    #load(set: ThumbsRef, index: number) {
        const path = thumbnailPath(set, index);
        const known = this.#loaded.get(path);
        const picture = known ?? new Image();
        // The last ones that were shown stay.
        this.#loaded.delete(path);
        this.#loaded.set(path, picture);
        if (known) return known;
        picture.onload = this.#onLoad;
        picture.src = copyUrl(path, this.#copies);
        const [oldest] = this.#loaded.keys();
        if (this.#loaded.size > MOST_KEPT) this.#loaded.delete(oldest);
        return picture;
    }
}
