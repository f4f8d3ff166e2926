import { useEffect, useRef, useState } from "react";
import type { TimeRange } from "../../../api/contracts";
import { Button } from "../../../kit/Button";
import { type Column, DataTable, type Sorting } from "../../../kit/DataTable";
import { count, formatDuration } from "../../../kit/format";
import { Icon } from "../../../kit/Icon";
import type { PlayerControl } from "../../../kit/playerControl";
import { SidePanel } from "../../../kit/SplitPane";
import { say } from "../../../kit/say";
import { nothing, type Selection } from "../../../kit/selection";
import { useCursor } from "../editing/cursor";
import { type MaskGroup, maskGroups, timesOf, withSeen } from "../list/maskGroups";
import { effects } from "./names";
import type { InspectorProps } from "./props";

const startOf = ({ items }: MaskGroup) => items[0].timeline.start_ns;

const columns: Column<MaskGroup>[] = [
    {
        key: "mask",
        title: "Máscara",
        width: "minmax(0, 1fr)",
        cell: ({ kind, isSeen }) => (
            <span className="mask-review__name">
                <Icon name={isSeen ? "check" : "triangle"} size={14} />
                {effects[kind.effect]}
                <span className="sr-only">{isSeen ? " (revisada)" : " (sin revisar)"}</span>
            </span>
        ),
    },
    {
        key: "parts",
        title: "Tramos",
        width: "5rem",
        align: "end",
        cell: (group) => timesOf(group).length,
    },
    {
        key: "start",
        title: "Desde",
        width: "4.5rem",
        align: "end",
        sort: startOf,
        cell: (group) => <span className="mono">{formatDuration(startOf(group))}</span>,
    },
];

// One stretch after the other, unless the user stops.
function playAll(player: PlayerControl, [next, ...others]: TimeRange[]) {
    if (!next) return;
    player.playRange({ start: next.start_ns, end: next.end_ns });
    const leave = player.subscribe(() => {
        if (player.state.isPlaying) return;
        leave();
        if (player.now >= next.end_ns - player.frame) playAll(player, others);
    });
}

// All that the masks hide, each thing once: looked at and ticked one after the other, or several together.
export function MaskReview({ open, player }: InspectorProps) {
    const groups = maskGroups(open.list);
    const [selection, setSelection] = useState<Selection>(nothing);
    const [sorting, setSorting] = useState<Sorting>({ key: "start", descending: false });
    const chosen = groups.filter(({ id }) => selection.ids.has(id));
    const unseen = groups.filter(({ isSeen }) => !isSeen);

    function look(group: MaskGroup) {
        useCursor.setState({ selected: group.items[0].id, isReviewing: true });
        playAll(player, timesOf(group));
    }

    function choose(next: Selection) {
        setSelection(next);
        const [id, ...others] = next.ids;
        const only = others.length === 0 && groups.find((group) => group.id === id);
        if (only) look(only);
    }

    const first = useRef(unseen[0]);
    // biome-ignore lint/correctness/useExhaustiveDependencies: once, when it opens
    useEffect(() => {
        const { current: group } = first;
        if (group) choose({ ids: new Set([group.id]), active: group.id, anchor: group.id });
    }, []);

    function tick() {
        const isSeen = chosen.some((group) => !group.isSeen);
        open.edit(isSeen ? "Máscaras revisadas" : "Máscaras sin revisar", (edl) =>
            withSeen(edl, chosen, isSeen),
        );
        if (!isSeen) return;
        const rest = unseen.filter((group) => !chosen.includes(group));
        say(rest.length ? `Revisado. ${count(rest.length, "queda una", "quedan")}` : "Todas revisadas");
        const next = rest.find((group) => startOf(group) >= startOf(chosen[0])) ?? rest[0];
        if (next) choose({ ids: new Set([next.id]), active: next.id, anchor: next.id });
    }

    return (
        <SidePanel
            title="Revisar máscaras"
            onClose={() => useCursor.setState({ selected: null, isReviewing: false })}
        >
            <div className="mask-review">
                <p className="muted">
                    {unseen.length === 0
                        ? "Todas están revisadas."
                        : "Mira si tapa lo que debe en todos sus tramos. Con Mayús y Ctrl eliges varias."}
                </p>
                <div className="vm-row">
                    <Button
                        size="sm"
                        variant="primary"
                        icon="check"
                        disabled={chosen.length === 0 || open.busy}
                        onClick={tick}
                    >
                        {chosen.length > 0 && chosen.every(({ isSeen }) => isSeen)
                            ? "Volver a revisar"
                            : chosen.length > 1
                              ? `Marcar ${chosen.length} como revisadas`
                              : "Revisada: siguiente"}
                    </Button>
                    <Button
                        size="sm"
                        icon="play"
                        disabled={chosen.length === 0}
                        onClick={() => playAll(player, chosen.flatMap(timesOf))}
                    >
                        Ver de nuevo
                    </Button>
                </div>
                <div className="mask-review__list">
                    <DataTable
                        label="Máscaras de la pieza"
                        columns={columns}
                        rows={groups}
                        selection={selection}
                        onSelect={choose}
                        sorting={sorting}
                        onSort={setSorting}
                        onOpen={look}
                    />
                </div>
            </div>
        </SidePanel>
    );
}
