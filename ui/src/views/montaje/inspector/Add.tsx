import { useState } from "react";
import type { EdlItem } from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { AddSource } from "../../../features/sources/adding/AddSource";
import { useAction } from "../../../hooks/useAction";
import { useMethod } from "../../../hooks/useMethod";
import { Button } from "../../../kit/Button";
import { formatDuration } from "../../../kit/format";
import { say } from "../../../kit/say";
import { select } from "../editing/cursor";
import { itemsOf, stretchFrom, withNewItem } from "../list/items";
import { type Addition, additions } from "./additions";
import { focusNew } from "./handFocus";
import type { InspectorProps } from "./props";

// One button for each thing that can be put on the timeline, at the play head.
export function Add({ open, player }: InspectorProps) {
    const { list, edit, replace, busy } = open;
    const [isChoosing, setIsChoosing] = useState(false);
    const brand = useMethod("brand.get", {}, { changes: ["brand_kit", "brand_profile"] }).data?.kit;

    function add({ label, track, make }: Addition) {
        const item = make(list, player.now, {
            name: brand?.public_name ?? "",
            motto: brand?.tagline ?? "",
        });
        edit(`Añadir: ${label.toLowerCase()}`, (edl) => withNewItem(edl, track, item));
        if (["SUBTITLE", "TITLE"].includes(item.kind.type)) focusNew();
        select(item.id);
        say(`${label} en ${formatDuration(item.timeline.start_ns, { tenths: true })}`);
    }

    const cite = useAction(async (source: string) => {
        const timeline = stretchFrom(list, player.now, 4_000_000_000);
        const known = new Set(itemsOf(list).map(({ id }) => id));
        let label: EdlItem | undefined;
        await replace("Añadir: rótulo bibliográfico", async () => {
            const cited = await rpc("media.edl_add_citation", {
                edl_id: list.id,
                source_id: source,
                timeline,
            });
            label = itemsOf(cited).find(({ id, kind }) => kind.type === "CITATION" && !known.has(id));
            return cited;
        });
        focusNew();
        select(label?.id ?? null);
    });
    return (
        <div className="inspector__add">
            {additions.map((addition) => (
                <Button
                    key={addition.label}
                    size="sm"
                    icon={addition.icon}
                    disabled={busy}
                    onClick={() => add(addition)}
                >
                    {addition.label}
                </Button>
            ))}
            <Button
                size="sm"
                icon="quote"
                busy={cite.busy}
                disabled={busy}
                onClick={() => setIsChoosing(true)}
            >
                Rótulo bibliográfico
            </Button>
            {isChoosing && (
                <AddSource
                    tab="biblioteca"
                    onPick={({ id }) => cite.run(id)}
                    onClose={() => setIsChoosing(false)}
                />
            )}
        </div>
    );
}
