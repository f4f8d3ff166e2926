import type { EdlItem, EdlItemKind, EdlTrack, SessionOverview } from "../../../api/contracts";
import type { PlayerControl } from "../../../kit/playerControl";
import type { OpenList } from "../editing/openList";

export type InspectorProps = { open: OpenList; overview: SessionOverview; player: PlayerControl };

export type ItemType = EdlItemKind["type"];

// What the controls of one kind of item are given.
export type ControlsOf<Type extends ItemType> = InspectorProps & {
    item: EdlItem;
    track: EdlTrack;
    kind: Extract<EdlItemKind, { type: Type }>;
    // Changes the item as one step. Quick changes of one field are one.
    change: (label: string, change: Partial<Extract<EdlItemKind, { type: Type }>>, field?: string) => void;
};
