import type { EditDecisionList, Keyframe, MediaItem } from "../../../api/contracts";

// What a value or a picture becomes when somebody changes it by hand.

// The only key changes wherever it stands; of several, the one at this moment, which is made if there is none.
export function withValue(keys: Keyframe[], at: number, value: number, fps: number): Keyframe[] {
    if (keys.length === 0) return [{ at_ns: at, value, easing: "LINEAR" }];
    if (keys.length === 1) return [{ ...keys[0], value }];
    const isHere = (key: Keyframe) => Math.abs(key.at_ns - at) < 0.5e9 / fps;
    if (keys.some(isHere)) return keys.map((key) => (isHere(key) ? { ...key, value } : key));
    const inOrder = keys.toSorted((a, b) => a.at_ns - b.at_ns);
    const place = inOrder.filter((key) => key.at_ns < at).length;
    const easing = inOrder[Math.max(0, place - 1)].easing;
    return inOrder.toSpliced(place, 0, { at_ns: at, value, easing });
}

export type Framed = Partial<Pick<MediaItem, "crop" | "placement" | "shape" | "gain_db" | "muted">>;

// Nobody frames twenty stretches one by one: the whole track changes, unless it is about this one only.
export function withMedia<Edited extends Pick<EditDecisionList, "tracks">>(
    edl: Edited,
    id: string,
    change: Framed,
    onlyThis: boolean,
): Edited {
    const tracks = edl.tracks.map((track) =>
        track.items.some((item) => item.id === id)
            ? {
                  ...track,
                  items: track.items.map((item) =>
                      item.kind.type === "MEDIA" && (!onlyThis || item.id === id)
                          ? { ...item, kind: { ...item.kind, ...change } }
                          : item,
                  ),
              }
            : track,
    );
    return { ...edl, tracks };
}
