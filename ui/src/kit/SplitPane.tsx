import {
    type CSSProperties,
    type KeyboardEvent,
    type PointerEvent,
    type ReactNode,
    useLayoutEffect,
    useRef,
} from "react";
import { IconButton } from "./Button";
import { catchFocus } from "./focus";
import { names } from "./names";
import { useRememberedSize } from "./remembered";
import "./split-pane.css";

type Props = {
    // Under which its size is remembered.
    name: string;
    label: string;
    // Where the pane stands whose size can be changed. The other one takes what is left.
    side: "left" | "right" | "top" | "bottom";
    size: number;
    min?: number;
    max?: number;
    pane: ReactNode;
    // Without it there is only the rest.
    isOpen?: boolean;
    children: ReactNode;
};

const LEAST_FOR_THE_REST = 200;
const STEP = 16;

export function SplitPane({
    name,
    label,
    side,
    size: usual,
    min = 160,
    max = 900,
    pane,
    isOpen = true,
    children,
}: Props) {
    const root = useRef<HTMLDivElement>(null);
    const [size, setSize] = useRememberedSize(name, usual);
    const isRow = side === "left" || side === "right";
    const isFirst = side === "left" || side === "top";
    const rest = useRef<HTMLDivElement>(null);
    // Only who was in the pane has to be led out of it.
    const isInPane = useRef(false);
    useLayoutEffect(() => {
        if (isOpen || !isInPane.current) return;
        isInPane.current = false;
        catchFocus(rest.current);
    }, [isOpen]);

    function change(wanted: number) {
        const box = root.current?.getBoundingClientRect();
        const room = box ? (isRow ? box.width : box.height) - LEAST_FOR_THE_REST : max;
        setSize(Math.max(min, Math.min(wanted, max, Math.max(min, room))));
    }

    function drag(event: PointerEvent<HTMLElement>) {
        if (event.button !== 0) return;
        event.currentTarget.setPointerCapture(event.pointerId);
        event.currentTarget.dataset.dragging = "";
    }

    function move(event: PointerEvent<HTMLElement>) {
        const box = root.current?.getBoundingClientRect();
        if (!box || event.currentTarget.dataset.dragging === undefined) return;
        const position = isRow ? event.clientX - box.left : event.clientY - box.top;
        change(isFirst ? position : (isRow ? box.width : box.height) - position);
    }

    function onKeyDown(event: KeyboardEvent) {
        const keys = isRow ? ["ArrowLeft", "ArrowRight"] : ["ArrowUp", "ArrowDown"];
        const direction = [-1, 1][keys.indexOf(event.key)];
        const next = direction
            ? size + direction * STEP * (isFirst ? 1 : -1)
            : { Home: min, End: max, Enter: usual }[event.key];
        if (next === undefined) return;
        event.preventDefault();
        change(next);
    }

    // In the order in which they are seen, for the keyboard too, which meets the bar between them last: from a list, the
    // next Tab leads to what was opened.
    const parts = [
        <div key="rest" ref={rest} className="vm-split__rest" tabIndex={-1}>
            {children}
        </div>,
    ];
    if (isOpen)
        parts.push(
            // biome-ignore lint/a11y/noStaticElementInteractions: what is inside takes the focus
            <div
                key="pane"
                className="vm-split__pane"
                onFocus={() => {
                    isInPane.current = true;
                }}
                onBlur={() => {
                    isInPane.current = false;
                }}
            >
                {pane}
            </div>,
        );
    if (isFirst) parts.reverse();
    if (isOpen)
        parts.push(
            <div
                key="bar"
                role="separator"
                tabIndex={0}
                aria-label={`Tamaño de ${label}`.replace("de el ", "del ")}
                aria-orientation={isRow ? "vertical" : "horizontal"}
                aria-valuenow={size}
                aria-valuemin={min}
                aria-valuemax={max}
                className="vm-split__bar"
                onPointerDown={drag}
                onMouseDown={(event) => {
                    // Whoever drags it would mark the texts beside it.
                    event.preventDefault();
                    event.currentTarget.focus();
                }}
                onPointerMove={move}
                onLostPointerCapture={(event) => delete event.currentTarget.dataset.dragging}
                onDoubleClick={() => change(usual)}
                onKeyDown={onKeyDown}
            />,
        );
    return (
        <div
            ref={root}
            className={names("vm-split", `vm-split--${side}`)}
            style={{ "--pane": `${size}px`, "--least": `${min}px` } as CSSProperties}
        >
            {parts}
        </div>
    );
}

type SidePanelProps = {
    title: string;
    actions?: ReactNode;
    onClose?: () => void;
    flush?: boolean;
    children: ReactNode;
};

// What stands in a pane beside the work.
export function SidePanel({ title, actions, onClose, flush, children }: SidePanelProps) {
    return (
        <section className="vm-side" aria-label={title}>
            <header>
                <h2>{title}</h2>
                {actions}
                {onClose && <IconButton size="sm" icon="x" label={`Cerrar ${title}`} onClick={onClose} />}
            </header>
            <div className={names("vm-side__body", flush && "vm-side__body--flush")}>{children}</div>
        </section>
    );
}
