import type { ExportReviewFinding, NormRect } from "../../api/contracts";
import { isPending } from "./findings";

const LONGEST_UNREAD = 15_000_000_000;

function covers(one: NormRect, other: NormRect) {
    const width = Math.min(one.x + one.w, other.x + other.w) - Math.max(one.x, other.x);
    const height = Math.min(one.y + one.h, other.y + other.h) - Math.max(one.y, other.y);
    const smaller = Math.min(one.w * one.h, other.w * other.h);
    return width > 0 && height > 0 && width * height >= smaller / 2;
}

const placeOf = ({ finding: { location } }: ExportReviewFinding) =>
    location.type === "FRAME" ? location : null;

// Letters that stand still are read in one picture and not in the next, so that one text becomes many findings. All that
// stand in the same place, with no longer gap between them, are hidden at once.
export function seenTogether(item: ExportReviewFinding, all: ExportReviewFinding[]): ExportReviewFinding[] {
    const place = placeOf(item);
    if (!place) return [item];
    const beside = all
        .flatMap((other) => {
            const at = placeOf(other);
            const isThere = at && other.format === item.format && covers(place.rect, at.rect);
            return isThere && (other === item || isPending(other.finding))
                ? [{ other, range: at.range }]
                : [];
        })
        .sort((one, other) => one.range.start_ns - other.range.start_ns);
    const isNext = (index: number) =>
        beside[index].range.start_ns - beside[index - 1].range.end_ns <= LONGEST_UNREAD;
    let first = beside.findIndex(({ other }) => other === item);
    let end = first + 1;
    while (first > 0 && isNext(first)) first--;
    while (end < beside.length && isNext(end)) end++;
    return beside.slice(first, end).map(({ other }) => other);
}
