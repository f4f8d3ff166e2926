import type { TimeRange, Track } from "../../api/contracts";

// What is left between two cuts and lasts no longer would only flash by.
const SCRAP = 500_000_000;
const LONGEST_REST = 2_000_000_000;

const isHeard = (words: TimeRange[], { start_ns: start, end_ns: end }: TimeRange) =>
    words.some((word) => word.start_ns < end && word.end_ns > start);

// Two cuts with next to nothing between them become one.
export function withoutScraps(cuts: TimeRange[], words: TimeRange[]): TimeRange[] {
    const joined: TimeRange[] = [];
    for (const cut of cuts.toSorted((one, other) => one.start_ns - other.start_ns)) {
        const last = joined.at(-1);
        const rest = last && { start_ns: last.end_ns, end_ns: cut.start_ns };
        if (last && rest && rest.end_ns - rest.start_ns < SCRAP && !isHeard(words, rest))
            last.end_ns = Math.max(last.end_ns, cut.end_ns);
        else joined.push({ ...cut });
    }
    return joined;
}

// Where the first picture or sound ends, if only a silence follows.
export function commonEnd(tracks: Track[], end: number, words: TimeRange[]) {
    const ends = tracks
        .filter(({ kind, segments }) => kind !== "CLICKS" && segments.length > 0)
        .map(({ segments }) => Math.max(...segments.map(({ end_ns }) => end_ns)))
        // One that failed long before is missed, and doesn't end the piece.
        .filter((last) => end - last < LONGEST_REST);
    const first = Math.min(end, ...ends);
    return isHeard(words, { start_ns: first, end_ns: end }) ? end : first;
}
