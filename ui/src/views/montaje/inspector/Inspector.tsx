import type { SessionOverview } from "../../../api/contracts";
import { findItem } from "../../../features/timeline/items";
import { useKept } from "../../../hooks/useKept";
import type { PlayerControl } from "../../../kit/playerControl";
import { SidePanel } from "../../../kit/SplitPane";
import { TabPanel, Tabs } from "../../../kit/Tabs";
import { select, useCursor } from "../editing/cursor";
import type { OpenList } from "../editing/openList";
import { Add } from "./Add";
import { Elements } from "./Elements";
import { ItemControls } from "./ItemControls";
import { longName } from "./names";
import { PieceControls } from "./PieceControls";
import "./inspector.css";

const parts = [
    { value: "anadir", label: "Añadir" },
    { value: "pieza", label: "Pieza" },
    { value: "elementos", label: "Elementos" },
];

export type InspectorProps = { open: OpenList; overview: SessionOverview; player: PlayerControl };

// What is selected, in fields; with nothing selected, what can be added and the piece as a whole.
export function Inspector(props: InspectorProps) {
    const selected = useCursor((cursor) => cursor.selected);
    const [part, setPart] = useKept("inspector", "anadir");
    const found = findItem(props.open.list, selected);
    if (found)
        return (
            <SidePanel title={longName(found.item, found.track)} onClose={() => select(null)}>
                <ItemControls key={found.item.id} {...props} {...found} />
            </SidePanel>
        );
    return (
        <section className="inspector" aria-label="Inspector">
            <Tabs label="Inspector" idPrefix="inspector" tabs={parts} value={part} onChange={setPart} />
            <TabPanel idPrefix="inspector" value={part}>
                {part === "anadir" && <Add {...props} />}
                {part === "pieza" && <PieceControls {...props} />}
                {part === "elementos" && <Elements {...props} />}
            </TabPanel>
        </section>
    );
}
