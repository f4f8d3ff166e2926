import { useState } from "react";
import type { ReferenceFormat, SourceSummary } from "../../../api/contracts";
import { useMethod } from "../../../hooks/useMethod";
import { Button, IconButton } from "../../../kit/Button";
import { Select, TextArea } from "../../../kit/Field";
import { Loaded } from "../../../kit/Loaded";
import { optionsOf } from "../../../labels/codes";

const formats: Record<ReferenceFormat, string> = { VANCOUVER: "Vancouver", RIS: "RIS", BIBTEX: "BibTeX" };

// What other programs and lists of references take of the sources that are shown.
export function useReferences(sources: SourceSummary[]) {
    const [format, setFormat] = useState<ReferenceFormat>("VANCOUVER");
    const [isOpen, setIsOpen] = useState(false);
    // Made anew whenever a source changes: what is copied says that a work was retracted meanwhile.
    const made = useMethod(
        "evidence.references_export",
        isOpen ? { source_ids: sources.map(({ id }) => id), format } : null,
        { changes: ["source"], isFleeting: true },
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
                    {({ text }) => (
                        <TextArea
                            label={`Referencias en formato ${formats[format]}`}
                            hint="Generadas solo a partir de registros de tu biblioteca. Selecciona y copia."
                            readOnly
                            rows={8}
                            value={text}
                            onFocus={({ target }) => target.select()}
                        />
                    )}
                </Loaded>
                <IconButton icon="x" label="Cerrar las referencias" onClick={() => setIsOpen(false)} />
            </div>
        ),
    };
}
