import { useRef } from "react";
import type { EdlItem, EdlTrack } from "../../../api/contracts";
import { useKept } from "../../../hooks/useKept";
import { SidePanel } from "../../../kit/SplitPane";
import { TabPanel, Tabs } from "../../../kit/Tabs";
import { select, useCursor } from "../editing/cursor";
import { findItem } from "../list/items";
import { Add } from "./Add";
import { Elements } from "./Elements";
import { keepFocus, useHandedFocus } from "./handFocus";
import { ItemControls } from "./ItemControls";
import { MaskReview } from "./MaskReview";
import { longName } from "./names";
import { PatientData } from "./PatientData";
import { PieceControls } from "./PieceControls";
import type { InspectorProps } from "./props";
import "./inspector.css";

const parts = [
    { value: "anadir", label: "Añadir" },
    { value: "pieza", label: "Pieza" },
    { value: "elementos", label: "Elementos" },
    { value: "datos", label: "Datos" },
];

// What is selected, in fields; with nothing selected, what can be added and the piece as a whole.
export function Inspector(props: InspectorProps) {
    const selected = useCursor((cursor) => cursor.selected);
    const isReviewing = useCursor((cursor) => cursor.isReviewing);
    const found = findItem(props.open.list, selected);
    if (isReviewing) return <MaskReview {...props} />;
    return found ? <Selected key={found.item.id} {...props} {...found} /> : <Whole {...props} />;
}

function Selected(props: InspectorProps & { item: EdlItem; track: EdlTrack }) {
    const panel = useRef<HTMLDivElement>(null);
    useHandedFocus(panel);
    return (
        // biome-ignore lint/a11y/noStaticElementInteractions: its fields are what is worked with
        <div
            className="inspector__selected"
            ref={panel}
            onKeyDown={(event) => {
                // While typing, the view's own key for it isn't heard.
                if (event.key !== "Escape" || event.defaultPrevented) return;
                event.preventDefault();
                select(null);
            }}
        >
            <SidePanel title={longName(props.item, props.track)} onClose={() => select(null)}>
                <ItemControls {...props} />
            </SidePanel>
        </div>
    );
}

function Whole(props: InspectorProps) {
    const panel = useRef<HTMLElement>(null);
    const [part, setPart] = useKept("inspector", "anadir");
    useHandedFocus(panel);
    return (
        <section ref={panel} className="inspector" aria-label="Inspector" onMouseDown={keepFocus}>
            <Tabs label="Inspector" idPrefix="inspector" tabs={parts} value={part} onChange={setPart} />
            <TabPanel idPrefix="inspector" value={part}>
                {part === "anadir" && <Add {...props} />}
                {part === "pieza" && <PieceControls {...props} />}
                {part === "elementos" && <Elements {...props} />}
                {part === "datos" && <PatientData {...props} />}
            </TabPanel>
        </section>
    );
}
