import {
    type Announcements,
    type CollisionDetection,
    closestCorners,
    DndContext,
    type DragEndEvent,
    type DragOverEvent,
    DragOverlay,
    type DragStartEvent,
    KeyboardSensor,
    PointerSensor,
    useDroppable,
    useSensor,
    useSensors,
} from "@dnd-kit/core";
import {
    rectSortingStrategy,
    SortableContext,
    sortableKeyboardCoordinates,
    useSortable,
    verticalListSortingStrategy,
} from "@dnd-kit/sortable";
import { type ReactNode, useCallback, useRef, useState } from "react";
import { createPortal } from "react-dom";
import { catchFocus } from "./focus";
import { Icon } from "./Icon";
import { oneStop } from "./listStops";
import { useOverlayRoot } from "./overlays";
import { say } from "./say";
import "./sortable.css";

export type Sorted = { id: string; label: string };

const instructions = {
    draggable:
        "Pulsa Espacio para coger el elemento, muévelo con las flechas y pulsa Espacio otra vez para soltarlo, o Escape para dejarlo donde estaba.",
};

type Describe = (id: unknown) => string;

// Whoever moves things on tells where they are in the end.
function announcements(labelOf: Describe, placeOf: Describe, isToldLater = false): Announcements {
    const back: Announcements["onDragCancel"] = ({ active }) =>
        void say(`${labelOf(active.id)} vuelve a su sitio.`);
    return {
        onDragStart: ({ active }) => void say(`Has cogido ${labelOf(active.id)}.`),
        onDragOver: ({ active, over }) =>
            over && over.id !== active.id
                ? void say(`${labelOf(active.id)} está ${placeOf(over.id)}.`)
                : undefined,
        onDragEnd: (event) =>
            event.over && isToldLater
                ? undefined
                : event.over
                  ? void say(`${labelOf(event.active.id)} queda ${placeOf(event.over.id)}.`)
                  : back(event),
        onDragCancel: back,
    };
}

// A click stays a click: only who moves on begins to drag.
function useDragging() {
    return useSensors(
        useSensor(PointerSensor, { activationConstraint: { distance: 5 } }),
        useSensor(KeyboardSensor, { coordinateGetter: sortableKeyboardCoordinates }),
    );
}

// What is moved by keyboard. In the next column its button is another one, to which the focus goes on.
let held: string | null = null;

function Entry({ item, children }: { item: Sorted; children: ReactNode }) {
    const { setNodeRef, setActivatorNodeRef, attributes, listeners, transform, transition, isDragging } =
        useSortable({
            id: item.id,
        });
    const setGrip = useCallback(
        (grip: HTMLElement | null) => {
            setActivatorNodeRef(grip);
            if (held === item.id) catchFocus(grip);
        },
        [setActivatorNodeRef, item.id],
    );
    return (
        <li
            ref={setNodeRef}
            className="vm-sortable__item"
            data-dragging={isDragging || undefined}
            style={{ translate: transform ? `${transform.x}px ${transform.y}px` : undefined, transition }}
        >
            <button
                type="button"
                ref={setGrip}
                className="vm-sortable__grip"
                {...attributes}
                {...listeners}
                aria-label={`Mover ${item.label}`}
            >
                <Icon name="grip" />
            </button>
            {children}
        </li>
    );
}

type ListProps<Item extends Sorted> = {
    label: string;
    items: Item[];
    onMove: (id: string, index: number) => void;
    // Side by side instead of one below the other.
    isGrid?: boolean;
    // There are fields in it, which one goes through with Tab.
    isForm?: boolean;
    children: (item: Item) => ReactNode;
};

// A list whose order the user decides, by pointer or by keyboard.
export function SortableList<Item extends Sorted>({
    label,
    items,
    onMove,
    isGrid,
    isForm,
    children,
}: ListProps<Item>) {
    const sensors = useDragging();
    const labelOf = (id: unknown) => items.find((item) => item.id === id)?.label ?? "el elemento";
    const placeOf = (id: unknown) => `en el puesto ${items.findIndex((item) => item.id === id) + 1}`;
    function drop({ active, over }: DragEndEvent) {
        const index = items.findIndex(({ id }) => id === over?.id);
        if (index >= 0 && active.id !== over?.id) onMove(String(active.id), index);
    }
    return (
        <DndContext
            sensors={sensors}
            collisionDetection={closestCorners}
            accessibility={{
                announcements: announcements(labelOf, placeOf),
                screenReaderInstructions: instructions,
            }}
            onDragEnd={drop}
        >
            <SortableContext
                items={items}
                strategy={isGrid ? rectSortingStrategy : verticalListSortingStrategy}
            >
                <ul
                    ref={isForm ? undefined : oneStop}
                    className={isGrid ? "vm-sortable vm-sortable--grid" : "vm-sortable"}
                    aria-label={label}
                >
                    {items.map((item) => (
                        <Entry key={item.id} item={item}>
                            {children(item)}
                        </Entry>
                    ))}
                </ul>
            </SortableContext>
        </DndContext>
    );
}

export type BoardColumn<Item extends Sorted> = {
    id: string;
    title: string;
    items: Item[];
    // Where there are more than are shown, all of them, and what shows the rest.
    total?: number;
    more?: ReactNode;
    // Nothing can be moved here.
    isClosed?: boolean;
};

function BoardList<Item extends Sorted>({
    column,
    isTarget,
    children,
}: {
    column: BoardColumn<Item>;
    isTarget: boolean;
    children: (item: Item) => ReactNode;
}) {
    const { setNodeRef } = useDroppable({ id: column.id, disabled: column.isClosed });
    const total = column.total ?? column.items.length;
    const setList = useCallback(
        (list: HTMLElement | null) => {
            setNodeRef(list);
            return oneStop(list);
        },
        [setNodeRef],
    );
    return (
        <section
            className="vm-board__column"
            aria-label={`${column.title}: ${total}`}
            data-target={isTarget || undefined}
        >
            <h2>
                {column.title} <span className="muted">{total}</span>
            </h2>
            <SortableContext id={column.id} items={column.items} strategy={verticalListSortingStrategy}>
                <ul ref={setList}>
                    {column.items.map((item) => (
                        <Entry key={item.id} item={item}>
                            {children(item)}
                        </Entry>
                    ))}
                    {column.more && <li>{column.more}</li>}
                </ul>
            </SortableContext>
        </section>
    );
}

type BoardProps<Item extends Sorted> = {
    columns: BoardColumn<Item>[];
    onMove: (id: string, column: string, index: number) => void;
    children: (item: Item) => ReactNode;
};

// Columns between which the user moves things.
export function SortableBoard<Item extends Sorted>({ columns, onMove, children }: BoardProps<Item>) {
    const sensors = useDragging();
    const overlay = useOverlayRoot();
    // Where things stand while one is being moved.
    const [shown, setShown] = useState<BoardColumn<Item>[] | null>(null);
    const [moved, setMoved] = useState<Item | null>(null);
    // The same, for a key that comes before it is drawn, and until the next thing is taken.
    const latest = useRef(shown);
    const columnOf = (id: unknown, among = latest.current ?? columns) =>
        among.find((column) => column.id === id || column.items.some((item) => item.id === id));
    const itemOf = (id: unknown) => columnOf(id)?.items.find((item) => item.id === id);
    const labelOf = (id: unknown) => itemOf(id)?.label ?? "el elemento";
    const placeOf = (id: unknown) => `en ${columnOf(id)?.title ?? "su sitio"}`;

    // With the mouse, the column below the pointer is meant, however much of the card still lies over another.
    function meet(request: Parameters<CollisionDetection>[0]) {
        const { pointerCoordinates: pointer, droppableRects, droppableContainers } = request;
        const isBelow = ({ id }: BoardColumn<Item>) => {
            const list = droppableRects.get(id);
            return pointer && list && pointer.x >= list.left && pointer.x <= list.right;
        };
        const column = columns.find(isBelow);
        if (!column) return closestCorners(request);
        const there = droppableContainers.filter(({ id }) => columnOf(id)?.id === column.id);
        return closestCorners({ ...request, droppableContainers: there });
    }

    function pass({ active, over }: DragOverEvent) {
        const from = columnOf(active.id);
        const to = columnOf(over?.id);
        const item = itemOf(active.id);
        if (!over || !from || !to || !item || from === to || to.isClosed) return;
        const index = to.items.findIndex(({ id }) => id === over.id);
        latest.current = (latest.current ?? columns).map((column) => {
            if (column === from) return { ...column, items: column.items.filter((other) => other !== item) };
            if (column !== to) return column;
            const items = [...column.items];
            items.splice(index < 0 ? items.length : index, 0, item);
            return { ...column, items };
        });
        setShown(latest.current);
    }

    function start({ active, activatorEvent }: DragStartEvent) {
        held = activatorEvent instanceof KeyboardEvent ? String(active.id) : null;
        latest.current = null;
        setMoved(itemOf(active.id) ?? null);
    }

    function end() {
        setShown(null);
        setMoved(null);
    }

    function drop({ active, over }: DragEndEvent) {
        const column = columnOf(active.id);
        end();
        if (!column || !over) return;
        if (columnOf(over.id)?.isClosed && columnOf(over.id) !== column) return;
        const place = column.items.findIndex(({ id }) => id === over.id);
        const index = place < 0 ? column.items.findIndex(({ id }) => id === active.id) : place;
        const before = columnOf(active.id, columns);
        if (before?.id !== column.id || before?.items[index]?.id !== active.id)
            onMove(String(active.id), column.id, index);
    }

    return (
        <DndContext
            sensors={sensors}
            collisionDetection={meet}
            accessibility={{
                announcements: announcements(labelOf, placeOf, true),
                screenReaderInstructions: instructions,
            }}
            onDragStart={start}
            onDragOver={pass}
            onDragEnd={drop}
            onDragCancel={end}
        >
            <div className="vm-board">
                {(shown ?? columns).map((column) => (
                    <BoardList
                        key={column.id}
                        column={column}
                        isTarget={moved !== null && column.items.includes(moved)}
                    >
                        {children}
                    </BoardList>
                ))}
            </div>
            {createPortal(
                <DragOverlay>
                    {moved && <div className="vm-sortable__item vm-sortable__moved">{children(moved)}</div>}
                </DragOverlay>,
                overlay,
            )}
        </DndContext>
    );
}
