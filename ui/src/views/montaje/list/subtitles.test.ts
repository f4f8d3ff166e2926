import { expect, test } from "vitest";
import type { EdlItem, EdlTrack, Word } from "../../../api/contracts";
import { cutsOf, move, switched, trim } from "./arrange";
import { cut, insertGap, type List, split } from "./edits";
import { heardIn } from "./heard";
import { withReturned } from "./returned";

const MS = 1e6;
const WORDS = 400;
const LENGTH = 350;
const PAUSE = 50;

const item = (id: string, start: number, end: number, kind: object) =>
    ({ id, timeline: { start_ns: start * MS, end_ns: end * MS }, kind, enabled: true }) as EdlItem;

const track = (kind: EdlTrack["kind"], items: EdlItem[]) =>
    ({ id: kind, kind, name: kind, items, muted: false, locked: false, hidden: false }) as EdlTrack;

const talk: Word[] = Array.from({ length: WORDS }, (_, index) => ({
    text: `p${index}`,
    start_ns: index * LENGTH * MS,
    end_ns: (index * LENGTH + LENGTH - PAUSE) * MS,
    confidence: null,
}));

// A subtitle for each five words, each shown until the next.
function piece(): List {
    const end = WORDS * LENGTH;
    const media = (id: string) =>
        item(id, 0, end, { type: "MEDIA", source: { start_ns: 0, end_ns: end * MS } });
    const subtitles = Array.from({ length: WORDS / 5 }, (_, index) => {
        const heard = talk.slice(index * 5, index * 5 + 5);
        const texts = heard.map(({ text }) => text);
        return item(`s${index}`, heard[0].start_ns / MS, (index + 1) * 5 * LENGTH - 40, {
            type: "SUBTITLE",
            text: `${texts.slice(0, 3).join(" ")}\n${texts.slice(3).join(" ")}`,
            heard,
        });
    });
    return {
        duration_ns: end * MS,
        tracks: [track("WEBCAM", [media("v")]), track("AUDIO", [media("a")]), track("SUBTITLES", subtitles)],
    };
}

// The words that the piece lets us hear, and when.
const heardWords = (edl: List) =>
    heardIn(edl).flatMap(({ source, timeline }) =>
        talk.flatMap(({ text, start_ns, end_ns }) => {
            const middle = (start_ns + end_ns) / 2;
            const by = timeline.start_ns - source.start_ns;
            return source.start_ns <= middle && middle < source.end_ns
                ? [{ text, start: start_ns + by, end: end_ns + by, middle: middle + by }]
                : [];
        }),
    );

function expectTrue(edl: List, after: string) {
    const heard = heardWords(edl);
    for (const { timeline, kind } of edl.tracks[2].items) {
        if (kind.type !== "SUBTITLE") continue;
        const said = kind.text.split(/\s+/).map((text) => text.replace(/[.]$/, "").toLowerCase());
        const close = 100 * MS;
        const shown = heard.filter(
            ({ middle }) => middle > timeline.start_ns - close && middle < timeline.end_ns + close,
        );
        // At its edges a neighbour may still be heard.
        const inside = shown.filter(
            ({ start, end }) => start >= timeline.start_ns - close && end <= timeline.end_ns + close,
        );
        const all = shown.map(({ text }) => text);
        expect(all, `${after}: ${kind.text}`).toEqual(expect.arrayContaining(said));
        expect(said, `${after}: ${kind.text}`).toEqual(
            expect.arrayContaining(inside.map(({ text }) => text)),
        );
    }
}

// The same numbers in every run.
function numbers(seed: number) {
    let last = seed;
    return () => {
        last = (last * 48271) % 2147483647;
        return last / 2147483647;
    };
}

test("after any cuts, moves and undos, each subtitle says what is heard while it is shown", () => {
    for (let seed = 1; seed <= 20; seed++) {
        const random = numbers(seed);
        const states = [piece()];
        for (let step = 0; step < 50; step++) {
            const edl = states[states.length - 1];
            const at = random() * edl.duration_ns;
            const cuts = cutsOf(edl);
            const media = edl.tracks[1].items;
            const chosen = media[Math.floor(random() * media.length)];
            const edge = random() < 0.5 ? "start" : "end";
            const kinds: Record<string, () => List> = {
                cut: () => cut(edl, { start_ns: at, end_ns: at + random() * 3000 * MS }),
                move: () => move(edl, chosen.timeline, cuts[Math.floor(random() * cuts.length)]),
                trim: () => trim(edl, chosen, edge, at, WORDS * LENGTH * MS),
                insert: () => insertGap(edl, at, 1000 * MS),
                undo: () => states.at(-2) ?? edl,
            };
            const names = Object.keys(kinds);
            const name = names[Math.floor(random() * names.length)];
            const next = kinds[name]();
            if (heardIn(next).length === 0 || next.duration_ns < 5000 * MS) continue;
            states.push(next);
            expectTrue(next, `${seed}/${step} ${name}`);
        }
    }
});

test("with a stretch that is switched off goes what is said there, and comes back with it", () => {
    const parted = split(piece(), 7 * LENGTH * MS);
    const [, rest] = parted.tracks[1].items;
    const off = switched(parted, rest, false);
    const shown = (edl: List) =>
        edl.tracks[2].items.flatMap(({ enabled, kind }) =>
            enabled && kind.type === "SUBTITLE" ? kind.text.replace("\n", " ") : [],
        );
    expect(shown(off)).toEqual(["p0 p1 p2 p3 p4", "p5 p6"]);
    expect(shown(switched(off, { ...rest, enabled: false }, true)).slice(0, 4)).toEqual([
        "p0 p1 p2 p3 p4",
        "p5 p6",
        "p7 p8 p9",
        "p10 p11 p12 p13 p14",
    ]);
});

test("speech that is brought back has its subtitles again, and none twice", () => {
    const edl = piece();
    const speech = edl.tracks[1].items[0];
    const end = speech.timeline.end_ns;
    const shorter = trim(edl, speech, "end", end - 20 * LENGTH * MS, end);
    const back = (list: List) => trim(list, list.tracks[1].items[0], "end", end, end);
    const saidIn = (list: List) =>
        list.tracks[2].items.flatMap(({ kind }) => (kind.type === "SUBTITLE" ? kind.text.split(/\s+/) : []));
    const whole = withReturned(shorter, back(shorter), talk);
    expect(saidIn(whole)).toEqual(saidIn(edl));
    expectTrue(whole, "brought back");
    expect(withReturned(edl, edl, talk)).toBe(edl);
    // Who wants none gets none.
    const bare = { ...shorter, tracks: shorter.tracks.slice(0, 2) };
    expect(withReturned(bare, back(bare), talk).tracks).toHaveLength(2);
});
