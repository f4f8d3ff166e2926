import type { Deck } from "../../../api/contracts";
import { isSame } from "../../../hooks/merge";

const without = (ids: string[], one: string) => ids.filter((id) => id !== one);

// The slide that a step has changed, added or moved. Nothing if that is the open one, or none.
export function changedSlide(before: Deck, after: Deck, open: string | undefined) {
    const known = new Map(before.slides.map((slide) => [slide.id, slide]));
    const changed = after.slides.filter((slide) => !isSame(known.get(slide.id), slide)).map(({ id }) => id);
    if (changed.length > 0) return changed.includes(open ?? "") ? undefined : changed[0];
    const [old, now] = [before, after].map(({ slides }) => slides.map(({ id }) => id));
    if (old.length !== now.length || isSame(old, now)) return undefined;
    const moved = now.filter((id) => isSame(without(old, id), without(now, id)));
    return moved.includes(open ?? "") ? undefined : moved[0];
}
