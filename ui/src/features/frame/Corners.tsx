import type { PointerEvent } from "react";
import type { Corner } from "./dragged";
import "./frame.css";

const corners: Corner[] = [
    { x: 0, y: 0 },
    { x: 1, y: 0 },
    { x: 0, y: 1 },
    { x: 1, y: 1 },
];

// For an element of the class "frame-handles". Whatever can be dragged has fields too.
export function Corners({ onPointerDown }: { onPointerDown: (event: PointerEvent, corner: Corner) => void }) {
    return corners.map((corner) => (
        <span
            key={`${corner.x}${corner.y}`}
            data-corner={`${corner.x}${corner.y}`}
            onPointerDown={(event) => onPointerDown(event, corner)}
        />
    ));
}
