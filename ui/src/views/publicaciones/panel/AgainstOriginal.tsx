import type { SyntheticEvent } from "react";
import { rpc } from "../../../api/rpc";
import { Certainty } from "../../../features/writing/Certainty";
import { insteadOf } from "../../../hooks/merge";
import { useAction } from "../../../hooks/useAction";
import { useDraft } from "../../../hooks/useDraft";
import { Button } from "../../../kit/Button";
import { TextArea } from "../../../kit/Field";
import { Notice } from "../../../kit/Notice";
import { Section } from "../../../kit/Section";
import { useDesk } from "../editor/desk";
import { useFamily } from "../editor/Family";

type ExplanationProps = { id: string; reason: string | null; isSaved: boolean };

// What the rules take for a change may be the same in other words. Only the author knows.
function Explanation({ id, reason, isSaved }: ExplanationProps) {
    const [text, setText] = useDraft(`motivo de la variante ${id}`, "");
    const explain = useAction(async (next: string) => {
        await rpc("editorial.publication_variant_explain", { piece_id: id, reason: next });
        setText(insteadOf(text, next ? "" : (reason ?? "")));
    });
    function submit(event: SyntheticEvent) {
        event.preventDefault();
        explain.run(text);
    }
    if (reason)
        return (
            <Notice
                tone="ok"
                title="Según el autor, los dos textos dicen lo mismo"
                body={`Motivo: ${reason}`}
                action={
                    <Button decides size="sm" busy={explain.busy} onClick={() => explain.run("")}>
                        Quitar el motivo
                    </Button>
                }
            />
        );
    return (
        <form className="vm-stack" onSubmit={submit}>
            <TextArea
                label="¿Por qué dicen lo mismo?"
                hint="Si lo que se ha notado no cambia el mensaje, explícalo y podrás seguir. Vale hasta que cambie uno de los dos textos."
                rows={2}
                maxLength={1000}
                value={text}
                onChange={(event) => setText(event.target.value)}
            />
            <Button type="submit" busy={explain.busy} disabled={!isSaved || text.trim().length < 3}>
                Guardar el motivo
            </Button>
        </form>
    );
}

export function AgainstOriginal() {
    const { draft, save, isReadOnly } = useDesk();
    const { id } = draft.stored.piece;
    const { data: family, error, refetch } = useFamily(id);
    const own = family?.find((member) => member.piece_id === id);
    if (!own?.check) return null;
    const canExplain = own.check.warnings.some(({ blocking, rule }) => blocking && rule !== "SOURCE_ADDED");
    return (
        <Section title={own.axis === "AUDIENCE" ? "Variante de audiencia" : "Variante de formato"}>
            <p className="vm-section__help">Comprobación de certeza frente a la original.</p>
            {error ? (
                <Notice
                    tone="warn"
                    title="No se ha podido comparar de nuevo con la original"
                    body={error.message}
                    action={
                        <Button size="sm" icon="refresh" onClick={() => refetch()}>
                            Reintentar
                        </Button>
                    }
                />
            ) : (
                <Certainty {...own.check} />
            )}
            {(own.reason || canExplain) && !isReadOnly && (
                <Explanation id={id} reason={own.reason} isSaved={save.state === "saved"} />
            )}
        </Section>
    );
}
