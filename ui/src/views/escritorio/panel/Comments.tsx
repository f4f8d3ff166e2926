import { useState } from "react";
import type { ScriptComment } from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { insteadOf } from "../../../hooks/merge";
import { useAction } from "../../../hooks/useAction";
import { useDraft } from "../../../hooks/useDraft";
import { useKept } from "../../../hooks/useKept";
import { Badge } from "../../../kit/Badge";
import { Button } from "../../../kit/Button";
import { ConfirmDialog } from "../../../kit/Dialog";
import { TextArea } from "../../../kit/Field";
import { formatDate } from "../../../kit/format";
import { oneStop } from "../../../kit/listStops";
import { Notice } from "../../../kit/Notice";
import { Section } from "../../../kit/Section";
import { Checkbox } from "../../../kit/Toggle";
import { scriptBlocks } from "../../../labels/scripts";
import { useDesk, useSelection } from "../desk";

export const COMMENT_FIELD = "escritorio-comentario";
const LONGEST_QUOTE = 40;

export function NewComment() {
    const { script, isReadOnly, flush, sheet } = useDesk();
    const block = useSelection((selection) => selection?.block?.id);
    const kind = useSelection((selection) => selection?.block?.kind);
    const [text, setText] = useDraft(`comentario ${script.id}`, "");
    const [isOnBlock, setIsOnBlock] = useKept("comentario sobre el bloque", true);
    const add = useAction(async () => {
        // The block may be so new that only the sheet knows it.
        await flush();
        await rpc("editorial.comment_add", {
            script_id: script.id,
            body: text,
            block_id: isOnBlock ? block : undefined,
        });
        setText(insteadOf(text, ""));
        // The button has nothing more to add: the writer goes on where he was, unless he writes already.
        if (!isReadOnly && !document.activeElement?.matches("input, textarea")) sheet.current?.focus();
    });
    return (
        <Section title="Nuevo comentario">
            <TextArea
                id={COMMENT_FIELD}
                label="Comentario"
                hideLabel
                rows={3}
                placeholder="Nota de revisión para ti o para quien revise contigo en este equipo."
                value={text}
                onChange={({ target }) => setText(target.value)}
            />
            <Checkbox
                label={`Sobre el bloque seleccionado (${kind ? scriptBlocks[kind].label : "ninguno ahora: irá al guion entero"})`}
                checked={isOnBlock}
                onCheckedChange={setIsOnBlock}
            />
            <Button variant="primary" busy={add.busy} disabled={!text.trim()} onClick={() => add.run()}>
                Añadir comentario
            </Button>
        </Section>
    );
}

function quote(text: string) {
    const letters = [...text];
    return `«${letters.slice(0, LONGEST_QUOTE).join("")}${letters.length > LONGEST_QUOTE ? "…" : ""}»`;
}

function Target({ id }: { id: string | null }) {
    const { script, sheet } = useDesk();
    if (!id) return "guion entero";
    const block = script.scenes.flatMap(({ blocks }) => blocks).find((candidate) => candidate.id === id);
    if (!block) return "bloque eliminado";
    return (
        <button type="button" className="desk-target" onClick={() => sheet.current?.select({ id })}>
            {scriptBlocks[block.kind].label}: {quote(block.text)}
        </button>
    );
}

function Comment({ comment }: { comment: ScriptComment }) {
    const { id, resolved, body } = comment;
    const resolve = useAction(() => rpc("editorial.comment_resolve", { id, resolved: !resolved }));
    const [isLeaving, setIsLeaving] = useState(false);
    const remove = useAction(() => rpc("editorial.comment_delete", { id }));
    return (
        <li data-resolved={resolved || undefined}>
            <p className="muted">
                {formatDate(comment.created_at, { time: true })} · <Target id={comment.block_id} />{" "}
                {resolved && <Badge>Resuelto</Badge>}
            </p>
            <p className="desk-comment">{body}</p>
            <div className="vm-row">
                <Button decides size="sm" busy={resolve.busy} onClick={() => resolve.run()}>
                    {resolved ? "Reabrir" : "Marcar como resuelto"}
                </Button>
                <Button decides size="sm" onClick={() => setIsLeaving(true)}>
                    Eliminar
                </Button>
            </div>
            <ConfirmDialog
                open={isLeaving}
                danger
                title="Eliminar comentario"
                confirmLabel="Eliminar comentario"
                busy={remove.busy}
                onConfirm={() => remove.run()}
                onClose={() => setIsLeaving(false)}
            >
                Se eliminará {quote(body)}.
            </ConfirmDialog>
        </li>
    );
}

export function Comments() {
    const { comments, commentsError: error } = useDesk();
    if (error)
        return (
            <Notice
                tone="warn"
                title="No se han podido leer los comentarios"
                body={error.message}
                recovery={error.recovery}
            />
        );
    const pending = comments.filter(({ resolved }) => !resolved);
    const resolved = comments.filter((comment) => comment.resolved);
    return (
        <Section title={`Abiertos (${pending.length})`}>
            {pending.length === 0 && <p className="muted">No hay comentarios pendientes.</p>}
            <ul ref={oneStop} className="desk-entries">
                {[...pending, ...resolved].map((comment) => (
                    <Comment key={comment.id} comment={comment} />
                ))}
            </ul>
        </Section>
    );
}
