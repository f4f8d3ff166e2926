import type { EditDecisionList, EdlTrack, MediaItem, RecordingSession } from "../../../api/contracts";
import { PICTURES, withItems } from "./edits";
import type { PixelSize } from "./framing";
import { isWhole, wholeIn } from "./layout";

// How a picture fills a frame of another shape: cut off at its sides, or whole between two bars. The list keeps this as
// crop and placement, which each format works out anew.
export type Fit = "FILL" | "WHOLE";

export const fitNames: Record<Fit, string> = { FILL: "Llenar", WHOLE: "Encajar la imagen entera" };

export function sizeOf(session: RecordingSession, { track_id: id }: MediaItem): PixelSize | null {
    const track = session.tracks.find((other) => other.id === id);
    return track?.width && track.height ? { width: track.width, height: track.height } : null;
}

// Null for one that the user has placed otherwise.
export function fitOf(media: MediaItem, frame: PixelSize, source: PixelSize): Fit | null {
    if (isWhole(media, frame, source)) return "WHOLE";
    return media.placement ? null : "FILL";
}

export function fitted(fit: Fit, frame: PixelSize, source: PixelSize): Pick<MediaItem, "crop" | "placement"> {
    return { crop: null, placement: fit === "WHOLE" ? wholeIn(frame, source) : null };
}

// The pictures that have the frame for themselves. A recorded screen gets its place in each format by itself.
const isMain = ({ kind }: EdlTrack) => PICTURES.includes(kind) && kind !== "SCREEN";

export function fitOfPiece(list: EditDecisionList, session: RecordingSession): Fit | null {
    const fits = list.tracks.filter(isMain).flatMap(({ items }) =>
        items.flatMap(({ kind }) => {
            const source = kind.type === "MEDIA" && sizeOf(session, kind);
            const fit = source && fitOf(kind, list, source);
            return fit ? [fit] : [];
        }),
    );
    return fits.find((fit) => fit === "FILL") ?? fits[0] ?? null;
}

export function withFit(list: EditDecisionList, session: RecordingSession, fit: Fit, isWanted = isMain) {
    return withItems(list, (track) =>
        isWanted(track)
            ? track.items.map((item) => {
                  const source = item.kind.type === "MEDIA" && sizeOf(session, item.kind);
                  return source && item.kind.type === "MEDIA" && fitOf(item.kind, list, source)
                      ? { ...item, kind: { ...item.kind, ...fitted(fit, list, source) } }
                      : item;
              })
            : track.items,
    );
}
