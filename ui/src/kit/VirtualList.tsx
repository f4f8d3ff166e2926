import { useVirtualizer } from "@tanstack/react-virtual";
import {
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
    children: (item: Item, index: number) => ReactNode;
};

type ContentProps<Item> = { item: Item; index: number; draw: Props<Item>["children"] };

// Scrolling draws only those again that come into sight.
const Content = memo(function Content<Item>({ item, index, draw }: ContentProps<Item>) {
    return draw(item, index);
}) as <Item>(props: ContentProps<Item>) => ReactNode;

// A list of which only what is in sight exists. It fills the height that it is given.
export function VirtualList<Item>({ label, items, height, keyOf, steady, handle, children }: Props<Item>) {
    const area = useRef<HTMLElement>(null);
    useKeptScroll(area, label);
    // While the items are the same, their places needn't be counted again at every step of the scrolling.
    const [toKey] = useState(() => keyOf);
    const { keys, top } = useMemo(
        () => ({ keys: items.map(toKey), top: area.current?.scrollTop ?? 0 }),
        [items, toKey],
    );
    const getItemKey = useCallback((index: number) => keys[index], [keys]);
    const list = useVirtualizer({
        count: items.length,
        getScrollElement: () => area.current,
        estimateSize: () => height,
        getItemKey,
        overscan: 4,
    });
    const last = useRef<{ items: Item[]; steady?: string | null; start?: number }>({ items });
    // How far below the upper edge the steady item stays while those that have come are measured, unless the user scrolls.
    const held = useRef<number | null>(null);
    const letGo = () => {
        held.current = null;
    };
    useLayoutEffect(() => {
        const index = steady ? keys.indexOf(steady) : -1;
        const start = list.measurementsCache[index]?.start;
        const before = last.current;
        last.current = { items, steady, start };
        if (before.steady !== steady || start === undefined) held.current = null;
        else if (before.items !== items && before.start !== undefined) held.current = before.start - top;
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
    return (
        <section
            ref={area}
            className="vm-virtual"
            aria-label={label}
            // biome-ignore lint/a11y/noNoninteractiveTabindex: without the focus the keys would not scroll it
            tabIndex={0}
            onWheel={letGo}
            onPointerDown={letGo}
            onKeyDown={letGo}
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
