import { defaultRangeExtractor, type Range, useVirtualizer } from "@tanstack/react-virtual";
import {
    type KeyboardEvent,
    memo,
    type ReactNode,
    type Ref,
    useCallback,
    useEffect,
    useImperativeHandle,
    useLayoutEffect,
    useMemo,
    useRef,
    useState,
} from "react";
import { flushSync } from "react-dom";
import { arrangeStops, controlsIn, describeRow, hasOwnArrows, stopAmong } from "./listStops";
import { useToldResult } from "./say";
import { useKeptScroll } from "./useKeptScroll";
import "./data-table.css";

// In milliseconds, until items that have come into sight have their real height.
const MEASURING = 100;

export type ListHandle = { show: (index: number, align?: "auto" | "start") => void };

type Props<Item> = {
    label: string;
    items: Item[];
    // The usual height of an item; the real one is measured.
    height: number;
    keyOf: (item: Item) => string;
    // The item that somebody reads: it stays where it is on the screen while others come and go above it.
    steady?: string | null;
    // Brings an item into sight.
    handle?: Ref<ListHandle>;
    // Where the arrows open what they lead to.
    onGo?: (item: Item) => void;
    // Whoever shows the list hears the keys, while the list itself has the focus.
    hasOwnKeys?: boolean;
    children: (item: Item, index: number) => ReactNode;
};

type ContentProps<Item> = { item: Item; index: number; draw: Props<Item>["children"] };

// Scrolling draws only those again that come into sight.
const Content = memo(function Content<Item>({ item, index, draw }: ContentProps<Item>) {
    return draw(item, index);
}) as <Item>(props: ContentProps<Item>) => ReactNode;

// A list of which only what is in sight exists. It fills the height that it is given. Tab leads to one of its rows, and the
// arrows, Home, End and the page keys to the others.
export function VirtualList<Item>({
    label,
    items,
    height,
    keyOf,
    steady,
    handle,
    onGo,
    hasOwnKeys = false,
    children,
}: Props<Item>) {
    const area = useRef<HTMLElement>(null);
    useKeptScroll(area, label);
    useToldResult(area, `${label}: ${items.length}`);
    // While the items are the same, their places needn't be counted again at every step of the scrolling.
    const [toKey] = useState(() => keyOf);
    const { keys, top } = useMemo(
        () => ({ keys: items.map(toKey), top: area.current?.scrollTop ?? 0 }),
        [items, toKey],
    );
    // The row where the keyboard was last exists wherever the list is scrolled to, and so does the one that is open.
    const [visited, setVisited] = useState<string | null>(null);
    // Or only that one, when it was opened from elsewhere.
    // biome-ignore lint/correctness/useExhaustiveDependencies: it says when something else is open
    useEffect(() => {
        if (!area.current?.contains(document.activeElement)) setVisited(null);
    }, [steady]);
    const [atVisited, atSteady] = [visited, steady].map((key) => (key ? keys.indexOf(key) : -1));
    const last = atVisited < 0 ? atSteady : atVisited;
    const getItemKey = useCallback((index: number) => keys[index], [keys]);
    const list = useVirtualizer({
        count: items.length,
        getScrollElement: () => area.current,
        estimateSize: () => height,
        getItemKey,
        overscan: 4,
        rangeExtractor: useCallback(
            (range: Range) => {
                const kept = [atVisited, atSteady].filter((index) => index >= 0);
                return [...new Set([...defaultRangeExtractor(range), ...kept])].sort((a, b) => a - b);
            },
            [atVisited, atSteady],
        ),
    });
    const before = useRef<{ items: Item[]; steady?: string | null; start?: number }>({ items });
    // How far below the upper edge the steady item stays while those that have come are measured, unless the user scrolls.
    const held = useRef<number | null>(null);
    const letGo = () => {
        held.current = null;
    };
    useLayoutEffect(() => {
        const index = steady ? keys.indexOf(steady) : -1;
        const start = list.measurementsCache[index]?.start;
        const was = before.current;
        before.current = { items, steady, start };
        if (was.steady !== steady || start === undefined) held.current = null;
        else if (was.items !== items && was.start !== undefined) held.current = was.start - top;
        if (held.current !== null && start !== undefined && area.current)
            area.current.scrollTop = start - held.current;
    });
    // biome-ignore lint/correctness/useExhaustiveDependencies: with each change of the items it begins anew
    useEffect(() => {
        const timer = setTimeout(letGo, MEASURING);
        return () => clearTimeout(timer);
    }, [items]);
    useImperativeHandle(
        handle,
        () => ({ show: (index, align = "auto") => list.scrollToIndex(index, { align }) }),
        [list],
    );

    // Rows are drawn by themselves too, with other buttons than before.
    useLayoutEffect(() => {
        const element = area.current;
        if (!element) return;
        const arrange = () => {
            const rows = [...element.querySelectorAll<HTMLElement>("[data-index]")];
            const inSight = rows
                .filter((row) => row.offsetTop >= element.scrollTop)
                .sort((one, other) => one.offsetTop - other.offsetTop);
            const visitedRow = rows.find((row) => Number(row.dataset.index) === last);
            const stop = hasOwnKeys ? undefined : stopAmong([...inSight, ...rows], visitedRow);
            arrangeStops(rows, stop);
            if (!hasOwnKeys)
                for (const row of rows) describeRow(row, Number(row.dataset.index) + 1, keys.length);
            // Without the focus, the keys would not scroll what holds nothing else.
            element.tabIndex = stop ? -1 : 0;
        };
        arrange();
        const changes = new MutationObserver(arrange);
        changes.observe(element, { childList: true, subtree: true, attributeFilter: ["aria-current"] });
        return () => changes.disconnect();
    }, [last, hasOwnKeys, keys]);

    const rowAt = (index: number) => area.current?.querySelector<HTMLElement>(`[data-index="${index}"]`);

    // To the next row with something in it, since headings have nothing.
    function goTo(wanted: number, step: number) {
        for (let index = wanted; keys[index] !== undefined; index += step) {
            // Out of sight, it exists only now.
            flushSync(() => setVisited(keys[index]));
            const row = rowAt(index);
            const [first] = row ? controlsIn(row) : [];
            if (!first) continue;
            first.focus({ preventScroll: true });
            list.scrollToIndex(index, { align: "auto" });
            return onGo?.(items[index]);
        }
    }

    function onKeyDown(event: KeyboardEvent) {
        letGo();
        const target = event.target as HTMLElement;
        const at = Number(target.closest<HTMLElement>("[data-index]")?.dataset.index ?? -1);
        const isOther = event.ctrlKey || event.altKey || event.metaKey || event.shiftKey;
        if (hasOwnKeys || event.defaultPrevented || isOther || hasOwnArrows(target, event.key)) return;
        const page = Math.max(1, Math.floor((area.current?.clientHeight ?? 0) / height) - 1);
        const end = keys.length - 1;
        const next: Record<string, [index: number, step: number]> = {
            ArrowDown: [at + 1, 1],
            ArrowUp: [at - 1, -1],
            PageDown: [Math.min(end, at + page), -1],
            PageUp: [Math.max(0, at - page), 1],
            Home: [0, 1],
            End: [end, -1],
        };
        if (!next[event.key]) return;
        event.preventDefault();
        goTo(...next[event.key]);
    }

    return (
        <section
            ref={area}
            className="vm-virtual"
            aria-label={label}
            onWheel={letGo}
            onPointerDown={letGo}
            onKeyDown={onKeyDown}
            onFocus={({ target }) => {
                const index = target.closest<HTMLElement>("[data-index]")?.dataset.index;
                if (index) setVisited(keys[Number(index)]);
            }}
        >
            <ul style={{ height: list.getTotalSize() }}>
                {list.getVirtualItems().map(({ key, index, start }) => (
                    <li
                        key={key}
                        ref={list.measureElement}
                        data-index={index}
                        aria-setsize={items.length}
                        aria-posinset={index + 1}
                        style={{ top: start }}
                    >
                        <Content item={items[index]} index={index} draw={children} />
                    </li>
                ))}
            </ul>
        </section>
    );
}
