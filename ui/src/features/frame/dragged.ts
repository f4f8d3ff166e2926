import type { NormRect } from "../../api/contracts";

// Rectangles on a picture that the user drags, in fractions of it.

export type Corner = { x: 0 | 1; y: 0 | 1 };

export const LEAST = 0.02;
const MOST_ZOOM = 8;

export const clamp = (value: number, least: number, most: number) => Math.min(most, Math.max(least, value));

// Where a rectangle may go.
export type Room = {
    // How far its sides may be dragged.
    sides: [number, number];
    // Where one of this width may begin.
    places: (length: number) => [number, number];
};

const inside: Room = { sides: [0, 1], places: (length) => [0, Math.max(0, 1 - length)] };

type Options = {
    room?: Room;
    // It keeps its proportions, and stays inside the picture.
    isWindow?: boolean;
};

// The rectangle after the pointer has moved by some part of the picture, holding it in the middle or by a corner.
export function dragged(
    rect: NormRect,
    corner: Corner | null,
    by: { x: number; y: number },
    { room = inside, isWindow = false }: Options = {},
): NormRect {
    const { x, y, w, h } = rect;
    if (!corner)
        return { x: clamp(x + by.x, ...room.places(w)), y: clamp(y + by.y, ...room.places(h)), w, h };
    const [from, to] = room.sides;
    const sideOf = (start: number, length: number, end: 0 | 1, move: number): [number, number] => {
        const fixed = end ? start : start + length;
        const [least, most] = end ? [fixed + LEAST, to] : [from, fixed - LEAST];
        const moved = clamp(start + end * length + move, least, most);
        return [Math.min(fixed, moved), Math.abs(moved - fixed)];
    };
    const [left, width] = sideOf(x, w, corner.x, by.x);
    const [top, height] = sideOf(y, h, corner.y, by.y);
    if (!isWindow) return { x: left, y: top, w: width, h: height };
    // As large as there is room for on both sides of the corner that stays.
    const [fixedX, fixedY] = [corner.x ? x : x + w, corner.y ? y : y + h];
    const free = Math.min(corner.x ? 1 - fixedX : fixedX, corner.y ? 1 - fixedY : fixedY);
    const size = Math.min(Math.max(width, height, 1 / MOST_ZOOM), free);
    return { x: corner.x ? fixedX : fixedX - size, y: corner.y ? fixedY : fixedY - size, w: size, h: size };
}
