import { useState } from "react";
import { moved } from "../editing/editor";

// Texts of a list have no ids. While they are edited they need some, or the focus would stay behind when one moves.
export function useItemIds(count: number) {
    const [ids, setIds] = useState<string[]>([]);
    const missing = Array.from({ length: Math.max(0, count - ids.length) }, () => crypto.randomUUID());
    const current = ids.length === count ? ids : [...ids.slice(0, count), ...missing];
    if (current !== ids) setIds(current);
    return {
        ids: current,
        insert: (index: number) => setIds(current.toSpliced(index, 0, crypto.randomUUID())),
        remove: (index: number) => setIds(current.toSpliced(index, 1)),
        move: (id: string, index: number) =>
            setIds(
                moved(
                    current.map((one) => ({ id: one })),
                    id,
                    index,
                ).map((one) => one.id),
            ),
    };
}
