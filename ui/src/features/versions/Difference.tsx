import type { BlockChange, BlockDiff, ScriptDiff } from "../../api/contracts";
import { Badge } from "../../kit/Badge";
import { count } from "../../kit/format";
import { Notice } from "../../kit/Notice";
import { scriptBlocks } from "../../labels/scripts";

const changes: Record<BlockChange, string> = {
    UNCHANGED: "",
    CHANGED: "Cambiado",
    ADDED: "Añadido",
    REMOVED: "Eliminado",
};

const marks = { EQUAL: "span", INSERT: "ins", DELETE: "del" } as const;

function Block({ block }: { block: BlockDiff }) {
    const { sources_added: added, sources_removed: removed } = block;
    return (
        <li>
            <p>
                {block.is_title ? "Título de una escena" : scriptBlocks[block.kind].label}{" "}
                <Badge>{changes[block.change]}</Badge>
            </p>
            <p className="versions-difference__text">
                {block.segments.map(({ op, text }, index) => {
                    const Mark = marks[op];
                    // biome-ignore lint/suspicious/noArrayIndexKey: the stretches never change
                    return <Mark key={index}>{text}</Mark>;
                })}
            </p>
            {added.length + removed.length > 0 && (
                <p className="muted">
                    Fuentes: {count(added.length, "añadida", "añadidas")},{" "}
                    {count(removed.length, "retirada", "retiradas")}.
                </p>
            )}
        </li>
    );
}

// What has changed in a text, block by block.
export function Difference({ difference }: { difference: ScriptDiff }) {
    const { title_from: before, title_to: after } = difference;
    const changed = difference.blocks.filter(({ change }) => change !== "UNCHANGED");
    return (
        <div className="versions-difference">
            <p>
                De «{difference.from_label}» a «{difference.to_label}»:{" "}
                {count(difference.changed, "bloque cambiado", "bloques cambiados")},{" "}
                {count(difference.added, "añadido", "añadidos")},{" "}
                {count(difference.removed, "eliminado", "eliminados")} · {difference.words_from} →{" "}
                {difference.words_to} palabras.
            </p>
            {before !== after && (
                <p>
                    Título: <del>{before}</del> <ins>{after}</ins>
                </p>
            )}
            {difference.is_reordered && <Notice title="Hay partes que están en otro orden." />}
            {changed.length === 0 ? (
                !difference.is_reordered && <Notice title="El texto de los bloques es idéntico." />
            ) : (
                <ul>
                    {changed.map((block) => (
                        <Block key={block.block_id} block={block} />
                    ))}
                </ul>
            )}
        </div>
    );
}
