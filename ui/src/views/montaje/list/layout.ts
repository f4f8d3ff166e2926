import type { EdlTrackKind, MediaItem, MediaShape, NormRect, RecordingSession } from "../../../api/contracts";
import type { PixelSize } from "./framing";

// How the recorded pictures of a piece stand in its frame before anybody moves them, as the backend lays them out
// (src/domain/timeline, whose cases.json holds both to it).

type Look = { placement: NormRect | null; shape: MediaShape };
export type Layout = { screen: Look; camera: Look; frame: PixelSize };

const whole: Look = { placement: null, shape: "RECTANGLE" };

export function screenOf({ tracks }: Pick<RecordingSession, "tracks">): PixelSize | null {
    const screen = tracks.find(({ kind, segments }) => kind === "SCREEN" && segments.length > 0);
    return screen ? { width: screen.width ?? 1920, height: screen.height ?? 1080 } : null;
}

export function layoutOf(frame: PixelSize, screen: PixelSize | null): Layout {
    const { width, height } = frame;
    if (!screen) return { screen: whole, camera: whole, frame };
    if (width > height)
        return {
            screen: whole,
            camera: { placement: { x: 0.79, y: 0.62, w: 0.18, h: 0.32 }, shape: "CIRCLE" },
            frame,
        };
    const y = height > 1.5 * width ? 0.12 : 0.06;
    const screenHeight = Math.min((screen.height * width) / screen.width / height, 0.6);
    const h = Math.max(Math.min((0.46 * width) / height, 1 - y - screenHeight - 0.2), 0.12);
    const w = (h * height) / width;
    return {
        screen: { placement: { x: 0, y, w: 1, h: screenHeight }, shape: "RECTANGLE" },
        camera: { placement: { x: (1 - w) / 2, y: y + screenHeight + 0.03, w, h }, shape: "ROUNDED" },
        frame,
    };
}

// Where a picture stands that is seen as a whole, with bars beside it.
export function wholeIn(frame: PixelSize, source: PixelSize): NormRect {
    const excess = (source.width * frame.height) / (source.height * frame.width);
    return excess > 1
        ? { x: 0, y: (1 - 1 / excess) / 2, w: 1, h: 1 / excess }
        : { x: (1 - excess) / 2, y: 0, w: excess, h: 1 };
}

function isSame(one: NormRect, other: NormRect) {
    const sides = ["x", "y", "w", "h"] as const;
    return sides.reduce((sum, side) => sum + Math.abs(one[side] - other[side]), 0) < 1e-6;
}

type Placed = Pick<MediaItem, "crop" | "placement">;

export function isWhole({ crop, placement }: Placed, frame: PixelSize, source: PixelSize) {
    return !crop && Boolean(placement && isSame(placement, wholeIn(frame, source)));
}

function standsAs({ placement, shape }: Pick<MediaItem, "placement" | "shape">, look: Look) {
    if ((shape ?? "RECTANGLE") !== look.shape) return false;
    if (!placement || !look.placement) return !placement && !look.placement;
    return isSame(placement, look.placement);
}

// The picture in another frame. One that is seen as a whole stays whole there; what the user has placed otherwise
// stays as it is.
export function laidOutAnew<Media extends Pick<MediaItem, "crop" | "placement" | "shape">>(
    media: Media,
    track: EdlTrackKind,
    source: PixelSize,
    before: Layout,
    after: Layout,
): Media {
    if (isWhole(media, before.frame, source)) return { ...media, placement: wholeIn(after.frame, source) };
    if (track !== "SCREEN" && track !== "WEBCAM") return media;
    const part = track === "SCREEN" ? "screen" : "camera";
    return standsAs(media, before[part]) ? { ...media, ...after[part] } : media;
}
