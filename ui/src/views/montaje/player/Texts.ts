import type { EditDecisionList, EdlItemKind } from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { readScript, type ScriptEvent } from "../../../features/videoTexts/subtitleScript";
import { loadFonts } from "../../../features/videoTexts/textPainter";

const TEXTS: EdlItemKind["type"][] = ["SUBTITLE", "SUBTITLE_EMPHASIS", "TITLE", "CITATION"];

// All that the texts of a list depend on.
function onlyTexts(list: EditDecisionList): EditDecisionList {
    const tracks = list.tracks.map((track) => ({
        ...track,
        items: track.items.filter(({ kind }) => TEXTS.includes(kind.type)),
    }));
    return { ...list, tracks: tracks.filter(({ items }) => items.length > 0) };
}

// What was heard is of no use for drawing it, and long.
function onlyShown(list: EditDecisionList): EditDecisionList {
    const tracks = list.tracks.map((track) => ({
        ...track,
        items: track.items.map((item) =>
            item.kind.type === "SUBTITLE"
                ? { ...item, kind: { type: item.kind.type, text: item.kind.text } }
                : item,
        ),
    }));
    return { ...list, tracks };
}

function isSame(one: EditDecisionList, other: EditDecisionList) {
    return (
        one.duration_ns === other.duration_ns &&
        one.burn_subtitles === other.burn_subtitles &&
        one.tracks.length === other.tracks.length &&
        one.tracks.every(
            ({ id, hidden, items }, index) =>
                id === other.tracks[index].id &&
                hidden === other.tracks[index].hidden &&
                items.length === other.tracks[index].items.length &&
                items.every((item, place) => item === other.tracks[index].items[place]),
        )
    );
}

// The texts of a piece as a render lays them out. While the answer for one list is on its way, only the newest of those
// that follow is asked for.
export class Texts {
    events: ScriptEvent[] = [];
    #seen: EditDecisionList | null = null;
    #asked: EditDecisionList | null = null;
    #next: EditDecisionList | null = null;
    #isAsking = false;

    constructor(private readonly onChange: () => void) {}

    follow(list: EditDecisionList) {
        if (list === this.#seen) return;
        this.#seen = list;
        const texts = onlyTexts(list);
        if (this.#asked && isSame(texts, this.#next ?? this.#asked)) return;
        this.#next = texts;
        if (!this.#isAsking) void this.#ask();
    }

    async #ask() {
        this.#isAsking = true;
        while (this.#next) {
            const edl = this.#next;
            [this.#asked, this.#next] = [edl, null];
            const script =
                edl.tracks.length > 0
                    ? await rpc("media.preview_texts", { edl: onlyShown(edl) }).catch(() => null)
                    : "";
            // The next change asks again.
            if (script === null) {
                this.#asked = null;
                continue;
            }
            const events = readScript(script);
            await loadFonts(events);
            this.events = events;
            this.onChange();
        }
        this.#isAsking = false;
    }
}
