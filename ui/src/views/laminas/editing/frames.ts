import type { NormRect, SlideFormat } from "../../../api/contracts";
import { clamp, LEAST, type Room } from "../../../features/frame/dragged";

// A component may reach beyond the slide, but part of it always stays where it can be caught again.
export const room: Room = {
    sides: [-0.5, 1.5],
    places: (length) => [Math.max(-0.5, LEAST - length), 1 - LEAST],
};

const MOST = 2;

// Of a width or a height.
export const lengths = [LEAST, MOST] as const;
const NEAR = 0.006;

const rounded = (value: number) => Math.round(value * 10_000) / 10_000;

// As it can be stored, whatever it was made by.
export function tidyFrame({ x, y, w, h }: NormRect): NormRect {
    const size = { w: rounded(clamp(w, LEAST, MOST)), h: rounded(clamp(h, LEAST, MOST)) };
    return {
        x: rounded(clamp(x, ...room.places(size.w))),
        y: rounded(clamp(y, ...room.places(size.h))),
        ...size,
    };
}

// What is moved near the safe area or the middle goes there.
export function snapped({ x, y, w, h }: NormRect, { safe }: SlideFormat): NormRect {
    const snap = (value: number, places: number[]) =>
        places.find((place) => Math.abs(value - place) < NEAR) ?? value;
    return {
        x: rounded(snap(x, [safe.left, 1 - safe.right - w, 0.5 - w / 2])),
        y: rounded(snap(y, [safe.top, 1 - safe.bottom - h, 0.5 - h / 2])),
        w,
        h,
    };
}

const STEP = 0.005;
const LARGE_STEP = 0.025;

const directions: Record<string, { x: number; y: number }> = {
    ArrowLeft: { x: -1, y: 0 },
    ArrowRight: { x: 1, y: 0 },
    ArrowUp: { x: 0, y: -1 },
    ArrowDown: { x: 0, y: 1 },
};

type Keys = Pick<KeyboardEvent, "key" | "shiftKey" | "altKey">;

// The arrows move a frame, and with Alt they change its size. Nothing for other keys.
export function framePushed(frame: NormRect, { key, shiftKey, altKey }: Keys): NormRect | null {
    const direction = directions[key];
    if (!direction) return null;
    const step = shiftKey ? LARGE_STEP : STEP;
    const [x, y] = [direction.x * step, direction.y * step];
    return tidyFrame(
        altKey ? { ...frame, w: frame.w + x, h: frame.h + y } : { ...frame, x: frame.x + x, y: frame.y + y },
    );
}
