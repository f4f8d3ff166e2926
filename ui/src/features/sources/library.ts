import type { SourceSummary } from "../../api/contracts";
import { useMethod } from "../../hooks/useMethod";
import { plainText } from "../../kit/text";

// The whole library, the last added first.
export function useLibrary() {
    return useMethod("store.source_summaries", {}, { changes: ["source"], some: (ids) => ({ ids }) });
}

const texts = new WeakMap<SourceSummary, string>();

function textOf(source: SourceSummary) {
    const known = texts.get(source);
    if (known !== undefined) return known;
    const { title, authors, doi, pmid, journal } = source;
    const text = plainText([title, ...authors.map(({ family }) => family), doi, pmid, journal].join(" "));
    texts.set(source, text);
    return text;
}

const AT_ONCE = 400;

// Makes ready what the filter looks through, a little at a time, so that the first letter finds it done.
export function prepareFilter(sources: SourceSummary[]) {
    const unknown = sources.filter((source) => !texts.has(source));
    let timer = setTimeout(function prepare() {
        for (const source of unknown.splice(0, AT_ONCE)) textOf(source);
        if (unknown.length > 0) timer = setTimeout(prepare);
    });
    return () => clearTimeout(timer);
}

// Those that have every word of it, wherever: "muller walking" is an author and his title.
export function filterSources(sources: SourceSummary[], search: string) {
    const words = plainText(search).split(/\s+/).filter(Boolean);
    return words.length > 0
        ? sources.filter((source) => words.every((word) => textOf(source).includes(word)))
        : sources;
}
