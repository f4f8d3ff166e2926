import { Link } from "react-router";
import { useMethod } from "../../../hooks/useMethod";
import { IconButton } from "../../../kit/Button";
import { formatDuration } from "../../../kit/format";
import { Section } from "../../../kit/Section";
import { addresses } from "../../../labels/addresses";
import { scriptBlocks } from "../../../labels/scripts";
import { useDesk, useSelection } from "../desk";

function Origin({ block }: { block: string }) {
    const { script } = useDesk();
    const provenance = useMethod("editorial.script_provenance", { id: script.id }, { changes: [] });
    const row = provenance.data?.find(({ block_id: id }) => id === block);
    if (!row) return null;
    return (
        <p className="muted">
            Procede de la transcripción, tramo{" "}
            <Link className="mono" to={addresses.recording(row.session_id)}>
                {formatDuration(row.start_ns)}–{formatDuration(row.end_ns)}
            </Link>
            .
        </p>
    );
}

// What the caret stands in.
export function BlockKind() {
    const { isReadOnly, sheet } = useDesk();
    const block = useSelection((selection) => selection?.block?.id);
    const kind = useSelection((selection) => selection?.block?.kind);
    const scene = useSelection((selection) => selection?.scene.title);
    if (!block || !kind)
        return (
            <Section
                title={
                    scene === undefined ? "Ningún bloque seleccionado" : `Escena: ${scene || "sin título"}`
                }
                help="Coloca el cursor en un párrafo del guion para ver su tipo, enlazar fuentes, marcar una pausa o indicar cómo se pronuncia un término. Cada párrafo es un bloque con identidad propia: las afirmaciones y las fuentes se enlazan a él."
            />
        );
    const { label, guidance } = scriptBlocks[kind];
    return (
        <Section
            title={label}
            help={guidance}
            actions={
                !isReadOnly && (
                    <IconButton
                        size="sm"
                        icon="trash"
                        label="Eliminar este bloque"
                        onClick={() => sheet.current?.removeBlock(block)}
                    />
                )
            }
        >
            <Origin block={block} />
        </Section>
    );
}
