import { expect, test } from "vitest";
import type {
    EditDecisionList,
    EdlItem,
    EdlItemKind,
    EdlTrackKind,
    MaskProposal,
    RecordingSession,
} from "../../../api/contracts";
import { masksFor } from "./findingMasks";

const SECOND = 1_000_000_000;
const size = { width: 1920, height: 1080 };
const session = {
    tracks: [
        { id: "screen", ...size },
        { id: "camera", ...size },
    ],
} as unknown as RecordingSession;

type Entry = [kind: EdlTrackKind, from: number, to: number, content: object];

// Times are in seconds.
function listOf(frame: typeof size, ...entries: Entry[]) {
    const tracks = entries.map(([kind, from, to, content], index) => ({
        kind,
        items: [
            {
                id: `${index}`,
                enabled: true,
                timeline: { start_ns: from * SECOND, end_ns: to * SECOND },
                kind: content as EdlItemKind,
            },
        ],
    }));
    return { ...frame, duration_ns: 10 * SECOND, tracks } as unknown as EditDecisionList;
}

const media = (track_id: string, from: number, to: number, more = {}) => ({
    type: "MEDIA",
    track_id,
    source: { start_ns: from * SECOND, end_ns: to * SECOND },
    ...more,
});

const key = (value: number, at = 0) => ({ at_ns: at * SECOND, value, easing: "LINEAR" as const });

function proposal(from: number, to: number, [x, y, w, h]: number[], more: Partial<MaskProposal> = {}) {
    return {
        finding_id: "found",
        range: { start_ns: from * SECOND, end_ns: to * SECOND },
        effect: "BLUR",
        x: [key(x, from)],
        y: [key(y, from)],
        w: [key(w, from)],
        h: [key(h, from)],
        ...more,
    } as MaskProposal;
}

// The seconds of a mask and the place that it begins with.
function shape({ timeline, kind }: EdlItem) {
    if (kind.type !== "MASK") throw new Error("no mask");
    const { x, y, w, h } = kind;
    return [
        timeline.start_ns / SECOND,
        timeline.end_ns / SECOND,
        ...[x, y, w, h].map(([first]) => Number(first.value.toFixed(4))),
    ];
}

test("each use of a recorded stretch gets a mask at its own time", () => {
    const list = listOf(
        size,
        ["SCREEN", 0, 4, media("screen", 10, 14)],
        ["SCREEN", 4, 8, media("screen", 12, 16, { crop: { x: 0, y: 0, w: 0.5, h: 0.5 } })],
        ["SCREEN", 8, 10, media("screen", 12, 14, { crop: { x: 0.5, y: 0, w: 0.5, h: 0.5 } })],
        ["VIDEO", 0, 10, media("camera", 10, 20)],
    );
    const moving = proposal(13, 15, [0.1, 0.1, 0.1, 0.1], {
        track_id: "screen",
        x: [key(0.1, 13), key(0.3, 15)],
    });
    const masks = masksFor(list, session, moving);
    expect(masks.map(shape)).toEqual([
        [3, 4, 0.1, 0.1, 0.1, 0.1],
        [5, 7, 0.2, 0.2, 0.2, 0.2],
    ]);
    expect(masks[1].kind).toMatchObject({
        x: [{ value: 0.2 }, { at_ns: 7 * SECOND, value: expect.closeTo(0.6, 6) }],
    });
});
