import { useState } from "react";
import type { Claim, EvidenceRelation } from "../../api/contracts";
import { rpc } from "../../api/rpc";
import { useAction } from "../../hooks/useAction";
import { useMethod } from "../../hooks/useMethod";
import { FormDialog } from "../../kit/Dialog";
import { TextArea } from "../../kit/Field";
import { Loaded } from "../../kit/Loaded";
import { Segmented } from "../../kit/Segmented";
import { evidenceRelations } from "../../labels/claims";
import { optionsOf } from "../../labels/codes";
import { Failure } from "../sources/adding/Failure";

const LONGEST_QUOTE = 600;

type Props = {
    claim: Claim;
    source: string;
    // What is known of a link that is there already.
    relation?: EvidenceRelation;
    quote?: string;
    onLinked: (claim: Claim) => void;
    onClose: () => void;
};

// Says how a source bears on a claim, and which of its words back it.
export function LinkDialog({ claim, source: id, onLinked, onClose, ...known }: Props) {
    const source = useMethod("store.source", { id }, { changes: ["source"] });
    const [relation, setRelation] = useState(known.relation ?? "SUPPORTS");
    const [quote, setQuote] = useState(known.quote ?? "");
    const length = [...quote.trim()].length;
    const link = useAction(
        async () => {
            onLinked(
                await rpc("evidence.claim_link", { claim_id: claim.id, source_id: id, relation, quote }),
            );
            onClose();
        },
        { quiet: true },
    );
    function take({ currentTarget: text }: React.SyntheticEvent<HTMLTextAreaElement>) {
        const selected = text.value.slice(text.selectionStart, text.selectionEnd).trim();
        if (selected) setQuote(selected);
    }
    return (
        <FormDialog
            open
            wide
            title="Enlazar una fuente"
            confirmLabel="Enlazar"
            busy={link.busy}
            disabled={!source.data || length > LONGEST_QUOTE}
            onSubmit={link.run}
            onClose={onClose}
        >
            <Failure error={link.error} />
            <blockquote className="claim-quote">{claim.text}</blockquote>
            <Segmented
                label="Relación de la fuente con la frase"
                options={optionsOf(evidenceRelations)}
                value={relation}
                onChange={setRelation}
            />
            <Loaded from={source} label="Cargando la fuente…">
                {({ title, abstract_text: abstract }) => (
                    <>
                        <p>
                            <strong>{title || "(sin título)"}</strong>
                        </p>
                        <div className="claim-passage">
                            {abstract && (
                                <TextArea
                                    label="Resumen de la fuente"
                                    hint="Lo que selecciones aquí será el pasaje."
                                    // Of a field that is read-only, the keys can't select anything.
                                    aria-readonly
                                    onChange={() => {}}
                                    rows={12}
                                    value={abstract}
                                    onSelect={take}
                                />
                            )}
                            <TextArea
                                label="Pasaje que lo dice (opcional)"
                                hint="Palabra por palabra, como está en el título, en el resumen o en el texto completo que hayas añadido."
                                error={
                                    length > LONGEST_QUOTE &&
                                    `Tiene ${length} caracteres. Cita solo el pasaje breve que respalda la frase: ${LONGEST_QUOTE} como mucho.`
                                }
                                rows={5}
                                value={quote}
                                onChange={({ target }) => setQuote(target.value)}
                            />
                        </div>
                    </>
                )}
            </Loaded>
        </FormDialog>
    );
}
