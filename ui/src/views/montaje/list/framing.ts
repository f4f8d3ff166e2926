import type { MediaItem, NormRect } from "../../../api/contracts";

// How a recorded picture stands in the frame of a piece. Each format frames it anew, so what lies on a picture
// is carried through it: from the frame of the list into the picture, and from there into another frame. The
// backend works it out in the same way (src/domain/timeline, whose cases.json holds both to it).

const WHOLE: NormRect = { x: 0, y: 0, w: 1, h: 1 };

export type PixelSize = { width: number; height: number };

// The part of the picture that is seen fills the place in the frame. Both are fractions.
export type Framing = { part: NormRect; place: NormRect };

// A picture covers its place. What doesn't fit is cut off on both sides.
export function framing(
    media: Pick<MediaItem, "crop" | "placement">,
    source: PixelSize,
    frame: PixelSize,
): Framing {
    const place = media.placement ?? WHOLE;
    const part = media.crop ?? WHOLE;
    // Wider than its place, or higher.
    const excess =
        (part.w * source.width * place.h * frame.height) / (part.h * source.height * place.w * frame.width);
    if (excess > 1)
        return { part: { ...part, x: part.x + (part.w * (1 - 1 / excess)) / 2, w: part.w / excess }, place };
    return { part: { ...part, y: part.y + (part.h * (1 - excess)) / 2, h: part.h * excess }, place };
}

// Where a rectangle lies that stands in one as it stands in the other.
function carry(rect: NormRect, from: NormRect, to: NormRect): NormRect {
    const across = to.w / from.w;
    const down = to.h / from.h;
    return {
        x: to.x + (rect.x - from.x) * across,
        y: to.y + (rect.y - from.y) * down,
        w: rect.w * across,
        h: rect.h * down,
    };
}

// Rectangles may reach beyond what is seen.
export function toPicture(framing: Framing, inFrame: NormRect): NormRect {
    return carry(inFrame, framing.place, framing.part);
}

export function toFrame(framing: Framing, inPicture: NormRect): NormRect {
    return carry(inPicture, framing.part, framing.place);
}
