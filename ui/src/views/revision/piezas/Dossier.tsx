import { useId } from "react";
import type { DossierExportResult, DossierFormat } from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { SavedFile } from "../../../features/files/SavedFile";
import { FindingsPanel } from "../../../features/privacy/FindingsPanel";
import { useFindings } from "../../../features/privacy/findings";
import { useAction } from "../../../hooks/useAction";
import { useKept } from "../../../hooks/useKept";
import { Button } from "../../../kit/Button";
import { count } from "../../../kit/format";
import { Panel } from "../../../kit/Page";
import { Checkbox } from "../../../kit/Toggle";

const formats: Record<DossierFormat, string> = { PDF: "PDF", DOCX: "DOCX", RIS: "RIS", BIBTEX: "BibTeX" };
const all = Object.keys(formats) as DossierFormat[];

// What was checked, for others to read.
export function Dossier({ piece, review }: { piece: string; review: string }) {
    const noteId = useId();
    const [chosen, setChosen] = useKept<DossierFormat[]>("formatos del dossier", ["PDF", "RIS"]);
    const [saved, setSaved] = useKept<(DossierExportResult & { review: string }) | null>(
        `dossier ${piece}`,
        null,
    );
    const save = useAction(async () =>
        setSaved({ ...(await rpc("evidence.dossier_export", { piece_id: piece, formats: chosen })), review }),
    );
    // What only the dossier prints, such as quotations and the notes of the review.
    const own = { subject_type: "dossier", subject_id: piece };
    const found = useFindings(own);
    return (
        <Panel title="Dossier de evidencia">
            <div className="vm-stack">
                <fieldset className="vm-row pieza-formats" aria-label="Formatos del dossier">
                    {all.map((format) => (
                        <Checkbox
                            key={format}
                            label={formats[format]}
                            checked={chosen.includes(format)}
                            onCheckedChange={(on) =>
                                setChosen(all.filter((one) => (one === format ? on : chosen.includes(one))))
                            }
                        />
                    ))}
                </fieldset>
                <div className="vm-row">
                    <Button
                        icon="download"
                        busy={save.busy}
                        disabled={chosen.length === 0}
                        aria-describedby={noteId}
                        onClick={() => save.run()}
                    >
                        Exportar dossier
                    </Button>
                    <span id={noteId} className="muted">
                        Se construye solo con registros reales: afirmaciones, nivel de comprobación,
                        referencias con fecha de consulta y limitaciones.
                    </span>
                </div>
                {found.data && found.data.length > 0 && (
                    <section className="vm-stack" aria-label="Posibles datos personales en el dossier">
                        <h3>Posibles datos personales en lo que añade el dossier</h3>
                        <FindingsPanel isExplained {...own} />
                    </section>
                )}
                {saved && (
                    <SavedFile
                        title={`Dossier guardado (${count(saved.references, "referencia", "referencias")}, ${count(saved.claims, "afirmación", "afirmaciones")})`}
                        paths={saved.files.map(({ path }) => path)}
                        isCurrent={saved.review === review}
                    />
                )}
            </div>
        </Panel>
    );
}
