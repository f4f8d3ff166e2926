import { useState } from "react";
import type { ReferenceFormat, SourceSummary } from "../../../api/contracts";
import { FindingsPanel } from "../../../features/privacy/FindingsPanel";
import { useMethod } from "../../../hooks/useMethod";
import { Button, IconButton } from "../../../kit/Button";
import { Select, TextArea } from "../../../kit/Field";
import { Loaded } from "../../../kit/Loaded";
import { Notice } from "../../../kit/Notice";
import { optionsOf } from "../../../labels/codes";

const formats: Record<ReferenceFormat, string> = { VANCOUVER: "Vancouver", RIS: "RIS", BIBTEX: "BibTeX" };

// References that were typed by hand, and may name a patient.
function Undecided({ ids, sources }: { ids: string[]; sources: SourceSummary[] }) {
    return (
        <div className="vm-stack">
            <Notice
                tone="block"
                role="status"
                title="Hay posibles datos personales en referencias escritas a mano"
                recovery="Di de cada uno si lo es, o corrige la referencia: después aparece la lista."
            />
            {ids.map((id) => (
                <section key={id} className="vm-stack">
                    <h3>{sources.find((source) => source.id === id)?.title}</h3>
                    <FindingsPanel isExplained subject_type="source" subject_id={id} />
                </section>
            ))}
        </div>
    );
}

// What other programs and lists of references take of the sources that are shown.
export function useReferences(sources: SourceSummary[]) {
    const [format, setFormat] = useState<ReferenceFormat>("VANCOUVER");
    const [isOpen, setIsOpen] = useState(false);
    // Made anew whenever a source changes: what is copied says that a work was retracted meanwhile.
    const made = useMethod(
        "evidence.references_export",
        isOpen ? { source_ids: sources.map(({ id }) => id), format } : null,
        { changes: ["source", "privacy_finding"], isFleeting: true },
    );
    return {
        controls: (
            <>
                <Select
                    hideLabel
                    label="Formato de exportación de referencias"
                    options={optionsOf(formats)}
                    value={format}
                    onChange={({ target }) => {
                        setFormat(target.value as ReferenceFormat);
                        setIsOpen(false);
                    }}
                />
                <Button
                    icon="list"
                    busy={made.isLoading}
                    disabled={sources.length === 0}
                    onClick={() => setIsOpen(true)}
                >
                    Generar referencias ({sources.length})
                </Button>
            </>
        ),
        result: isOpen && sources.length > 0 && (
            <div className="fuentes-references">
                <Loaded from={made} label="Generando las referencias…">
                    {({ text, undecided }) =>
                        undecided.length > 0 ? (
                            <Undecided ids={undecided} sources={sources} />
                        ) : (
                            <TextArea
                                label={`Referencias en formato ${formats[format]}`}
                                hint="Generadas solo a partir de registros de tu biblioteca. Selecciona y copia."
                                readOnly
                                rows={8}
                                value={text}
                                onFocus={({ target }) => target.select()}
                            />
                        )
                    }
                </Loaded>
                <IconButton icon="x" label="Cerrar las referencias" onClick={() => setIsOpen(false)} />
            </div>
        ),
    };
}
