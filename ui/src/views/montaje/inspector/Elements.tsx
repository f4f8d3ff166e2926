import { useMemo } from "react";
import { formatDuration } from "../../../kit/format";
import { Icon } from "../../../kit/Icon";
import { names } from "../../../kit/names";
import { VirtualList } from "../../../kit/VirtualList";
import { select } from "../editing/cursor";
import { needsReview } from "../list/names";
import { iconOf, longName } from "./names";
import type { InspectorProps } from "./props";

// The timeline as a list, for whoever looks for something or can't see it. What needs a look comes first.
export function Elements({ open, player }: InspectorProps) {
    const { tracks } = open.list;
    const all = useMemo(
        () =>
            tracks
                .flatMap((track) => track.items.map((item) => ({ track, item })))
                .sort(
                    (one, other) =>
                        Number(needsReview(other.item.kind)) - Number(needsReview(one.item.kind)) ||
                        one.item.timeline.start_ns - other.item.timeline.start_ns,
                ),
        [tracks],
    );
    return (
        <VirtualList label="Elementos de la pieza" items={all} height={36} keyOf={({ item }) => item.id}>
            {({ track, item }) => (
                <button
                    type="button"
                    className={names("inspector__element", !item.enabled && "inspector__element--off")}
                    onClick={() => {
                        player.seek(item.timeline.start_ns);
                        select(item.id);
                    }}
                >
                    <Icon name={needsReview(item.kind) ? "triangle" : iconOf(item, track)} size={14} />
                    <span>
                        {longName(item, track)}
                        {!item.enabled && " (desactivado)"}
                    </span>
                    <span className="mono">{formatDuration(item.timeline.start_ns, { tenths: true })}</span>
                </button>
            )}
        </VirtualList>
    );
}
