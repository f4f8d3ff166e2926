import { expect, test } from "vitest";
import type { Derivatives, EdlItem, EdlTrack, EdlTrackKind } from "../../../api/contracts";
import { darknessAt, needsAt, planOf } from "./plan";

const SECOND = 1e9;

const copies = {
    preview: "previa.mp4",
    preview_track_id: "camera",
    tracks: [{ track_id: "screen", path: "pista-screen.mp4" }],
    waveforms: [{ track_id: "sound" }],
} as Derivatives;

function media(id: string, track: string, start: number, end: number, source: number): EdlItem {
    return {
        id,
        timeline: { start_ns: start * SECOND, end_ns: end * SECOND },
        kind: {
            type: "MEDIA",
            session_id: "",
            track_id: track,
            source: { start_ns: source * SECOND, end_ns: (source + end - start) * SECOND },
            crop: null,
            placement: null,
            shape: null,
            gain_db: 0,
            muted: false,
        },
        enabled: true,
    };
}

function transition(style: "FADE" | "CROSSFADE", at: number): EdlItem {
    const timeline = { start_ns: at * SECOND - 1, end_ns: at * SECOND + 1 };
    return { id: style, timeline, kind: { type: "TRANSITION", style, duration_ms: 1000 }, enabled: true };
}

const track = (kind: EdlTrackKind, items: EdlItem[]): EdlTrack => ({
    id: kind,
    kind,
    name: "",
    items,
    muted: false,
    locked: false,
    hidden: false,
});

// Ten seconds of a recording without what it shows from 4 to 6.
const cutTracks = [
    track("SCREEN", [media("s1", "screen", 0, 4, 0), media("s2", "screen", 4, 8, 6)]),
    track("WEBCAM", [media("c1", "camera", 0, 4, 0), media("c2", "camera", 4, 8, 6)]),
    track("AUDIO", [media("a1", "sound", 0, 4, 0), media("a2", "sound", 4, 8, 6)]),
];

const read = (needs: ReturnType<typeof needsAt>) =>
    needs.map(({ path, time, volume, isSeen }) => [path, time / SECOND, volume, isSeen]);

test("what was cut out together is read once, and goes on behind the cut", () => {
    const plan = planOf({ tracks: cutTracks, duration_ns: 8 * SECOND }, copies);
    expect(plan.starts).toEqual([0, 4 * SECOND]);
    expect(read(needsAt(plan, 3 * SECOND))).toEqual([
        ["previa.mp4", 3, 1, true],
        ["pista-screen.mp4", 3, 0, true],
    ]);
    expect(read(needsAt(plan, 4 * SECOND))).toEqual([
        ["previa.mp4", 6, 1, true],
        ["pista-screen.mp4", 6, 0, true],
    ]);
});

test("around a crossfade both pictures are there, and one of them stands still", () => {
    const tracks = [...cutTracks, track("TRANSITIONS", [transition("CROSSFADE", 4)])];
    const plan = planOf({ tracks, duration_ns: 8 * SECOND }, copies);
    const screens = (time: number) =>
        needsAt(plan, time * SECOND)
            .filter(({ path }) => path === "pista-screen.mp4")
            .map(({ time, moves }) => [Math.round(time / 1e6), moves]);
    expect(screens(3.4)).toEqual([[3400, true]]);
    expect(screens(3.75)).toEqual([
        [3750, true],
        [6000, false],
    ]);
    expect(screens(4.25)).toEqual([
        [4000, false],
        [6250, true],
    ]);
});

test("a piece begins and ends in black where it fades, and is half as bright in the middle of a fade", () => {
    const tracks = [
        track("TRANSITIONS", [transition("FADE", 0), transition("FADE", 4), transition("FADE", 8)]),
    ];
    const plan = planOf({ tracks, duration_ns: 8 * SECOND }, copies);
    const darkness = [0, 0.5, 2, 3.75, 4, 7.5, 8].map((time) => darknessAt(plan, time * SECOND));
    expect(darkness).toEqual([1, 0.5, 0, 0.5, 1, 0.5, 1]);
});
