import { useState } from "react";
import type { SourceRecord } from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { FindingsPanel } from "../../../features/privacy/FindingsPanel";
import { useFindings } from "../../../features/privacy/findings";
import { SourceCard } from "../../../features/sources/SourceCard";
import { useAction } from "../../../hooks/useAction";
import { useMethod } from "../../../hooks/useMethod";
import { Button } from "../../../kit/Button";
import { ConfirmDialog } from "../../../kit/Dialog";
import { Loaded } from "../../../kit/Loaded";
import { Notice } from "../../../kit/Notice";
import { SidePanel } from "../../../kit/SplitPane";
import { isBlocking } from "../../../labels/sources";
import { FullText } from "./FullText";
import { tellOutcome } from "./useRevalidation";

// What a reference that was typed by hand may say of a patient.
function PatientData({ source }: { source: string }) {
    const subject = { subject_type: "source", subject_id: source };
    const { data } = useFindings(subject);
    if (!data?.length) return null;
    return (
        <section>
            <h3>Posibles datos personales</h3>
            <FindingsPanel isExplained {...subject} />
        </section>
    );
}

function Content({ source }: { source: SourceRecord }) {
    const meta = useMethod("evidence.source_meta", { id: source.id }, { changes: ["source"] });
    const note = meta.data?.validation_note;
    return (
        <div className="fuentes-sheet">
            <SourceCard source={source} />
            <PatientData source={source.id} />
            {note && (
                <Notice
                    tone={source.validation_status === "VALIDATED" ? "info" : "warn"}
                    title="Nota de validación"
                    body={note}
                />
            )}
            {source.notices.some(isBlocking) && (
                <Notice
                    tone="block"
                    title="Esta fuente está retractada o retirada"
                    recovery="No puede respaldar ninguna afirmación. Las piezas que dependan de ella quedan bloqueadas hasta que la sustituyas."
                />
            )}
            {source.funders.length > 0 && (
                <section>
                    <h3>Financiación declarada en el registro</h3>
                    <p>{source.funders.join(" · ")}</p>
                </section>
            )}
            <section>
                <h3>
                    {source.abstract_text
                        ? "Resumen (no es el texto completo: la lectura completa no se ha realizado)"
                        : "El proveedor no ofrece resumen de este registro"}
                </h3>
                {source.abstract_text && <p className="fuentes-abstract">{source.abstract_text}</p>}
            </section>
            <section>
                <h3>Texto completo</h3>
                <Loaded from={meta} label="Cargando…">
                    {(known) => <FullText source={source.id} meta={known} />}
                </Loaded>
            </section>
        </div>
    );
}

// All that is known of one source.
export function Sheet({ id }: { id: string }) {
    const source = useMethod("store.source", { id }, { changes: ["source"] });
    const [isDeleting, setIsDeleting] = useState(false);
    const revalidate = useAction(async () => tellOutcome(await rpc("evidence.source_revalidate", { id })));
    const remove = useAction(async () => {
        await rpc("evidence.source_delete", { id });
        setIsDeleting(false);
    });
    return (
        <SidePanel
            title="Ficha de la fuente"
            actions={
                <>
                    <Button size="sm" icon="refresh" busy={revalidate.busy} onClick={revalidate.run}>
                        Revalidar
                    </Button>
                    <Button size="sm" icon="trash" onClick={() => setIsDeleting(true)}>
                        Eliminar
                    </Button>
                </>
            }
        >
            <Loaded from={source} label="Cargando fuente…">
                {(known) => <Content source={known} />}
            </Loaded>
            <ConfirmDialog
                open={isDeleting}
                danger
                title="Eliminar la fuente de tu biblioteca"
                confirmLabel="Eliminar fuente"
                busy={remove.busy}
                onConfirm={remove.run}
                onClose={() => setIsDeleting(false)}
            >
                Solo se elimina si no la cita ninguna afirmación, texto, montaje ni mazo. Podrás volver a
                importarla por su DOI o PMID.
            </ConfirmDialog>
        </SidePanel>
    );
}
