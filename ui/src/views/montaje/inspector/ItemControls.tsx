import type { EdlItem, EdlItemKind, EdlTrack } from "../../../api/contracts";
import { Button } from "../../../kit/Button";
import { Notice } from "../../../kit/Notice";
import { say } from "../../../kit/say";
import { TimecodeField } from "../../../kit/TimecodeField";
import { Switch } from "../../../kit/Toggle";
import { FieldsOf } from "../../../kit/unread";
import { select } from "../editing/cursor";
import { type Edge, missingBeyond, stretchItem, switched, trim } from "../list/arrange";
import { SHORTEST } from "../list/edits";
import { withItem, withoutItem } from "../list/items";
import { MediaControls } from "./MediaControls";
import { MaskControls, RegionControls, ZoomControls } from "./PlaceControls";
import type { ControlsOf, InspectorProps, ItemType } from "./props";
import { ClicksControls, MarkerControls, TransitionControls } from "./SmallControls";
import { SubtitleControls, TitleControls, WordsControls } from "./TextControls";

const controls: { [Type in ItemType]?: (props: ControlsOf<Type>) => React.ReactNode } = {
    MEDIA: MediaControls,
    SUBTITLE: SubtitleControls,
    SUBTITLE_EMPHASIS: WordsControls,
    TITLE: TitleControls,
    CITATION: ({ kind }) => <p>{kind.label}</p>,
    MASK: MaskControls,
    ZOOM: ZoomControls,
    REGION_HIGHLIGHT: RegionControls,
    CURSOR_HIGHLIGHT: ClicksControls,
    TRANSITION: TransitionControls,
    MARKER: MarkerControls,
};

type Props = InspectorProps & { item: EdlItem; track: EdlTrack };

export function ItemControls(props: Props) {
    const { open, overview, item, track } = props;
    const { list, edit, busy } = open;
    const { id, kind, timeline, enabled } = item;
    const isMedia = kind.type === "MEDIA";
    const Controls = controls[kind.type] as ((props: ControlsOf<ItemType>) => React.ReactNode) | undefined;

    function change(label: string, what: Partial<EdlItemKind>, field?: string) {
        edit(
            label,
            (edl) => withItem(edl, { ...item, kind: { ...kind, ...what } as EdlItemKind }),
            field && `${id} ${field}`,
        );
    }

    function moveEdge(edge: Edge, to: number) {
        edit("Cambiar el tramo", (edl) =>
            isMedia
                ? trim(edl, item, edge, to, overview.end_ns)
                : withItem(edl, stretchItem(edl, item, edge, to)),
        );
    }

    const { start_ns: start, end_ns: end } = timeline;
    const missing = (edge: Edge) => missingBeyond(list, item, edge, overview.end_ns);
    return (
        <fieldset className="inspector__controls" disabled={busy || track.locked}>
            <legend className="sr-only">Elemento seleccionado</legend>
            {track.locked && <Notice role="none" title={`La pista «${track.name}» está bloqueada`} />}
            <FieldsOf value={id}>
                {Controls?.({ ...props, kind, change })}
                <div className="inspector__pair">
                    <TimecodeField
                        label="Inicio"
                        hint={isMedia && "Lo de antes se quita y el resto se adelanta."}
                        value={start}
                        min={isMedia ? Math.max(0, start - missing("start")) : 0}
                        max={end - SHORTEST}
                        frame={1e9 / list.fps}
                        onChange={(time) => moveEdge("start", time)}
                    />
                    <TimecodeField
                        label="Fin"
                        value={end}
                        min={start + SHORTEST}
                        max={isMedia ? end + missing("end") : list.duration_ns}
                        frame={1e9 / list.fps}
                        onChange={(time) => moveEdge("end", time)}
                    />
                </div>
            </FieldsOf>
            <div className="vm-row">
                <Switch
                    label="Activo"
                    checked={enabled}
                    onCheckedChange={(isOn) =>
                        edit(isOn ? "Activar" : "Desactivar", (edl) => switched(edl, item, isOn))
                    }
                />
                {!isMedia && (
                    <Button
                        size="sm"
                        variant="ghost"
                        icon="trash"
                        onClick={() => {
                            edit("Quitar", (edl) => withoutItem(edl, id));
                            select(null);
                            say("Quitado");
                        }}
                    >
                        Quitar
                    </Button>
                )}
            </div>
        </fieldset>
    );
}
