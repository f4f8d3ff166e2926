import { useVirtualizer } from "@tanstack/react-virtual";
import {
    type KeyboardEvent,
    type MouseEvent,
    memo,
    type ReactNode,
    type RefObject,
    useEffect,
    useId,
    useLayoutEffect,
    useMemo,
    useRef,
    useState,
} from "react";
import { catchFocus } from "./focus";
import { Icon } from "./Icon";
import { arrangeStops } from "./listStops";
import { ContextMenu, type MenuItem } from "./Menu";
import { say, spokenText, useToldResult } from "./say";
import { choose, type Selection } from "./selection";
import { useKeptScroll } from "./useKeptScroll";
import "./data-table.css";

export type Column<Row> = {
    key: string;
    title: string;
    // As a track of a grid: "8rem", "2fr".
    width: string;
    align?: "end";
    cell: (row: Row) => ReactNode;
    // By what it is sorted; without it, it isn't.
    sort?: (row: Row) => string | number | null;
};

export type Sorting = { key: string; descending: boolean };

type Props<Row> = {
    label: string;
    columns: Column<Row>[];
    rows: Row[];
    selection: Selection;
    onSelect: (selection: Selection) => void;
    sorting: Sorting | null;
    onSort: (sorting: Sorting) => void;
    // Enter or a double click.
    onOpen?: (row: Row) => void;
    // For the rows that are selected.
    actions?: (rows: Row[]) => MenuItem[];
    // A column of checks for those who don't know the keys: what the one above all rows is called, and that of a row.
    checks?: { all: string; of: (row: Row) => string };
    empty?: ReactNode;
};

const ROW_HEIGHT = 34;
const HEAD_HEIGHT = 32;
const collator = new Intl.Collator("es", { numeric: true, sensitivity: "base" });

function compare(one: string | number | null, other: string | number | null) {
    if (one === null || other === null) return Number(one === null) - Number(other === null);
    return typeof one === "number" && typeof other === "number"
        ? one - other
        : collator.compare(String(one), String(other));
}

type RowProps<Row> = {
    id: string;
    row: Row;
    columns: Column<Row>[];
    index: number;
    tracks: string;
    top: number;
    isSelected: boolean;
    isActive: boolean;
    check?: string;
};

// Only what has changed is drawn again while the table scrolls.
const TableRow = memo(function TableRow<Row>({
    id,
    row,
    columns,
    index,
    tracks,
    top,
    isSelected,
    isActive,
    check,
}: RowProps<Row>) {
    const element = useRef<HTMLDivElement>(null);
    // Without a name of its own it isn't read when it becomes the active one. It needs it from the beginning.
    useLayoutEffect(() => {
        const label = element.current && spokenText(element.current);
        if (element.current && element.current.ariaLabel !== label) element.current.ariaLabel = label;
    });
    return (
        // biome-ignore lint/a11y/useFocusableInteractive: the grid has the focus and names the active row
        <div
            ref={element}
            role="row"
            id={id}
            className="vm-data__row"
            aria-rowindex={index + 2}
            aria-selected={isSelected}
            data-index={index}
            data-active={isActive || undefined}
            style={{ top, gridTemplateColumns: tracks }}
        >
            {check && (
                // biome-ignore lint/a11y/useFocusableInteractive: the rows are what is worked with
                <div role="gridcell" className="vm-check vm-data__check">
                    <input type="checkbox" tabIndex={-1} aria-label={check} checked={isSelected} readOnly />
                </div>
            )}
            {columns.map((column) => (
                // biome-ignore lint/a11y/useFocusableInteractive: the rows are what is worked with
                <div key={column.key} role="gridcell" data-align={column.align}>
                    {column.cell(row)}
                </div>
            ))}
        </div>
    );
}) as <Row>(props: RowProps<Row>) => ReactNode;

type RowsProps<Row> = {
    prefix: string;
    rows: Row[];
    columns: Column<Row>[];
    tracks: string;
    area: RefObject<HTMLDivElement | null>;
    selected: ReadonlySet<string>;
    active: string | null;
    checkOf?: (row: Row) => string;
};

// The only part that is drawn again while the table scrolls.
function Rows<Row extends { id: string }>({
    prefix,
    rows,
    columns,
    tracks,
    area,
    selected,
    active,
    checkOf,
}: RowsProps<Row>) {
    // What scrolls stands around these rows, and is there only once they are.
    const [, begin] = useState(false);
    useEffect(() => begin(true), []);
    const list = useVirtualizer({
        count: rows.length,
        getScrollElement: () => area.current,
        estimateSize: () => ROW_HEIGHT,
        overscan: 8,
        useFlushSync: false,
    });
    return (
        <div role="rowgroup" style={{ height: list.getTotalSize() }}>
            {list.getVirtualItems().map(({ index, start }) => {
                const row = rows[index];
                return (
                    <TableRow
                        key={row.id}
                        id={`${prefix}-${row.id}`}
                        {...{ row, columns, index, tracks }}
                        top={start}
                        isSelected={selected.has(row.id)}
                        isActive={row.id === active}
                        check={checkOf?.(row)}
                    />
                );
            })}
        </div>
    );
}

// Thousands of rows, of which only those in sight exist. It fills the height that it is given.
export function DataTable<Row extends { id: string }>({
    label,
    columns,
    rows,
    selection,
    onSelect,
    sorting,
    onSort,
    onOpen,
    actions,
    checks,
    empty,
}: Props<Row>) {
    const prefix = useId();
    const area = useRef<HTMLDivElement>(null);
    useKeptScroll(area, label);
    useToldResult(area, `${label}: ${rows.length}`);
    const sorted = useMemo(() => {
        const by = columns.find(({ key }) => key === sorting?.key)?.sort;
        if (!by) return rows;
        const direction = sorting?.descending ? -1 : 1;
        return rows
            .map((row) => ({ row, value: by(row) }))
            .sort((one, other) => direction * compare(one.value, other.value))
            .map(({ row }) => row);
    }, [rows, columns, sorting]);
    const order = useMemo(() => sorted.map(({ id }) => id), [sorted]);
    const active = selection.active === null ? -1 : order.indexOf(selection.active);

    // Whoever comes back from what a row has opened goes on there.
    // biome-ignore lint/correctness/useExhaustiveDependencies: once
    useEffect(() => {
        if (active >= 0) catchFocus(area.current);
    }, []);

    // Whoever works through the rows goes on beside one that has gone.
    const lastOrder = useRef(order);
    // biome-ignore lint/correctness/useExhaustiveDependencies: only rows that come and go count
    useEffect(() => {
        const last = lastOrder.current;
        lastOrder.current = order;
        const place = active < 0 && selection.active !== null ? last.indexOf(selection.active) : -1;
        if (place < 0) return;
        const left = new Set(order);
        const isLeft = (id: string) => left.has(id);
        const next = last.slice(place).find(isLeft) ?? last.slice(0, place).findLast(isLeft);
        onSelect({ ...selection, active: next ?? null });
    }, [order]);

    // With Tab one gets from the table to what can be done with its active row, and from there out of it.
    useLayoutEffect(() => {
        const element = area.current;
        if (!element) return;
        const arrange = () => {
            const rows = [...element.querySelectorAll<HTMLElement>("[data-index]")];
            arrangeStops(
                rows,
                rows.find((row) => Number(row.dataset.index) === active),
            );
        };
        arrange();
        const changes = new MutationObserver(arrange);
        changes.observe(element, { childList: true, subtree: true });
        return () => changes.disconnect();
    }, [active]);

    function show(index: number) {
        const element = area.current;
        if (!element) return;
        // The heading stays over the first rows.
        const top = index * ROW_HEIGHT;
        const room = element.clientHeight - HEAD_HEIGHT - ROW_HEIGHT;
        element.scrollTop = Math.min(top, Math.max(element.scrollTop, top - room));
    }

    function onKeyDown(event: KeyboardEvent) {
        // A button in a row is pressed, and the row isn't.
        const isPressed = [" ", "Enter"].includes(event.key);
        if (isPressed && (event.target as Element).closest("[data-index] :is(a, button)")) return;
        const page = Math.max(1, Math.floor((area.current?.clientHeight ?? 0) / ROW_HEIGHT) - 2);
        const last = order.length - 1;
        const targets: Record<string, number> = {
            ArrowDown: Math.min(last, active + 1),
            ArrowUp: Math.max(0, active - 1),
            PageDown: Math.min(last, active + page),
            PageUp: Math.max(0, active - page),
            Home: 0,
            End: last,
        };
        const target = targets[event.key];
        const isAll = event.key.toLowerCase() === "a" && (event.ctrlKey || event.metaKey);
        if (isAll) {
            onSelect({ ...selection, ids: new Set(order) });
        } else if (target !== undefined && order[target]) {
            if (event.ctrlKey) onSelect({ ...selection, active: order[target] });
            else onSelect(choose(selection, order, order[target], { range: event.shiftKey }));
            show(target);
        } else if (event.key === " " && order[active]) {
            onSelect(choose(selection, order, order[active], { toggle: true }));
        } else if (event.key === "Enter" && order[active] && onOpen) {
            onOpen(sorted[active]);
        } else {
            return;
        }
        event.preventDefault();
    }

    function rowAt(target: EventTarget) {
        const element = target instanceof Element ? target.closest<HTMLElement>("[data-index]") : null;
        return element ? sorted[Number(element.dataset.index)] : undefined;
    }

    // Whoever misses the little box by a hair still means it.
    const isCheck = (target: EventTarget) => (target as Element).closest(".vm-data__check") !== null;

    function onClick(event: MouseEvent) {
        const row = rowAt(event.target);
        if (!row || (event.target as Element).closest("a, button")) return;
        onSelect(
            choose(selection, order, row.id, {
                toggle: isCheck(event.target) || event.ctrlKey || event.metaKey,
                range: event.shiftKey,
            }),
        );
    }

    // What is clicked counts, together with the rest of the selection if it is part of it.
    function menuFor(target: Element) {
        const row = rowAt(target);
        if (row && !selection.ids.has(row.id)) {
            onSelect(choose(selection, order, row.id, {}));
            return actions?.([row]) ?? [];
        }
        return actions?.(sorted.filter(({ id }) => selection.ids.has(id))) ?? [];
    }

    const widths = [checks && "2.5rem", ...columns.map(({ width }) => width)];
    const tracks = widths.filter(Boolean).join(" ");
    const hasAll = order.length > 0 && order.every((id) => selection.ids.has(id));
    return (
        <ContextMenu className="vm-data" label={`Acciones de ${label}`} items={menuFor}>
            <div
                ref={area}
                role="grid"
                tabIndex={0}
                aria-label={label}
                aria-multiselectable
                aria-rowcount={sorted.length + 1}
                aria-activedescendant={active >= 0 ? `${prefix}-${order[active]}` : undefined}
                onKeyDown={onKeyDown}
                onMouseDown={(event) => {
                    // With Shift, the text of the rows would be marked too.
                    if (!event.shiftKey || !rowAt(event.target)) return;
                    event.preventDefault();
                    area.current?.focus();
                }}
                onClick={onClick}
                onDoubleClick={(event) => {
                    const row = rowAt(event.target);
                    if (row && !isCheck(event.target)) onOpen?.(row);
                }}
            >
                {/* biome-ignore lint/a11y/useFocusableInteractive: its buttons take the focus */}
                <div
                    role="row"
                    aria-rowindex={1}
                    className="vm-data__head"
                    style={{ gridTemplateColumns: tracks }}
                >
                    {checks && (
                        // biome-ignore lint/a11y/useFocusableInteractive: its check takes the focus
                        <div role="columnheader" className="vm-check vm-data__check">
                            <label>
                                <input
                                    type="checkbox"
                                    aria-label={checks.all}
                                    checked={hasAll}
                                    onChange={() =>
                                        onSelect({ ...selection, ids: new Set(hasAll ? [] : order) })
                                    }
                                    onKeyDown={(event) => event.stopPropagation()}
                                />
                            </label>
                        </div>
                    )}
                    {columns.map(({ key, title, align, sort }) => {
                        const isSorted = sorting?.key === key;
                        const direction = sorting?.descending ? "descending" : "ascending";
                        return (
                            // biome-ignore lint/a11y/useFocusableInteractive: its button takes the focus
                            <div
                                key={key}
                                role="columnheader"
                                data-align={align}
                                aria-sort={isSorted ? direction : undefined}
                            >
                                {sort ? (
                                    <button
                                        type="button"
                                        onClick={() => {
                                            const descending = isSorted && !sorting?.descending;
                                            onSort({ key, descending });
                                            say(`${title}: ${descending ? "descendente" : "ascendente"}`);
                                        }}
                                        onKeyDown={(event) => event.stopPropagation()}
                                    >
                                        {title}
                                        {isSorted && (
                                            <Icon
                                                size={12}
                                                name={sorting?.descending ? "chevronDown" : "chevronUp"}
                                            />
                                        )}
                                    </button>
                                ) : (
                                    title
                                )}
                            </div>
                        );
                    })}
                </div>
                <Rows
                    rows={sorted}
                    selected={selection.ids}
                    active={selection.active}
                    checkOf={checks?.of}
                    {...{ prefix, columns, tracks, area }}
                />
                {sorted.length === 0 && (
                    <div className="vm-data__empty">{empty ?? "No hay nada que mostrar."}</div>
                )}
            </div>
        </ContextMenu>
    );
}
