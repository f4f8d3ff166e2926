import type { EdlTrack, EdlTrackKind, TimeRange } from "../../../api/contracts";

// Which stretches of the recording a piece lets us hear, or see where there is no sound, and when.
export type Heard = { source: TimeRange; timeline: TimeRange };

const IN_ORDER: EdlTrackKind[] = ["AUDIO", "VIDEO", "SCREEN", "WEBCAM"];

const heardOn = (track?: EdlTrack): Heard[] =>
    (track?.items ?? []).flatMap(({ enabled, kind: item, timeline }) =>
        enabled && item.type === "MEDIA" ? [{ source: item.source, timeline }] : [],
    );

// The track that lets us hear it; none in an empty piece.
export function speechTrack({ tracks }: { tracks: EdlTrack[] }) {
    return IN_ORDER.map((kind) => tracks.find((other) => other.kind === kind)).find(
        (track) => heardOn(track).length > 0,
    );
}

export const heardIn = (edl: { tracks: EdlTrack[] }) => heardOn(speechTrack(edl));
