import type { EdlTrackKind, MediaItem, MediaShape, NormRect, RecordingSession } from "../../../api/contracts";
import type { PixelSize } from "./framing";

// How the recorded pictures of a piece stand in its frame before anybody moves them, as the backend lays them out
// (src/domain/timeline, whose cases.json holds both to it).

type Look = { placement: NormRect | null; shape: MediaShape };
export type Layout = { screen: Look; camera: Look };

const whole: Look = { placement: null, shape: "RECTANGLE" };

export function screenOf({ tracks }: Pick<RecordingSession, "tracks">): PixelSize | null {
    const screen = tracks.find(({ kind, segments }) => kind === "SCREEN" && segments.length > 0);
    return screen ? { width: screen.width ?? 1920, height: screen.height ?? 1080 } : null;
}

export function layoutOf({ width, height }: PixelSize, screen: PixelSize | null): Layout {
    if (!screen) return { screen: whole, camera: whole };
    if (width > height)
        return {
            screen: whole,
            camera: { placement: { x: 0.79, y: 0.62, w: 0.18, h: 0.32 }, shape: "CIRCLE" },
        };
    const y = height > 1.5 * width ? 0.12 : 0.06;
    const screenHeight = Math.min((screen.height * width) / screen.width / height, 0.6);
    const h = Math.max(Math.min(496.8 / height, 1 - y - screenHeight - 0.2), 0.12);
    const w = (h * height) / width;
    return {
        screen: { placement: { x: 0, y, w: 1, h: screenHeight }, shape: "RECTANGLE" },
        camera: { placement: { x: (1 - w) / 2, y: y + screenHeight + 0.03, w, h }, shape: "ROUNDED" },
    };
}

function standsAs({ placement, shape }: Pick<MediaItem, "placement" | "shape">, look: Look) {
    if ((shape ?? "RECTANGLE") !== look.shape) return false;
    if (!placement || !look.placement) return !placement && !look.placement;
    const { x, y, w, h } = look.placement;
    const { x: left, y: top, w: width, h: height } = placement;
    return Math.abs(left - x) + Math.abs(top - y) + Math.abs(width - w) + Math.abs(height - h) < 1e-6;
}

// The picture in another frame. What the user has placed stays as it is.
export function laidOutAnew<Media extends Pick<MediaItem, "placement" | "shape">>(
    media: Media,
    track: EdlTrackKind,
    before: Layout,
    after: Layout,
): Media {
    if (track !== "SCREEN" && track !== "WEBCAM") return media;
    const part = track === "SCREEN" ? "screen" : "camera";
    return standsAs(media, before[part]) ? { ...media, ...after[part] } : media;
}
