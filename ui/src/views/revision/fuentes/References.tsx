import { useState } from "react";
import type { ReferenceFormat, SourceSummary } from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { useAction } from "../../../hooks/useAction";
import { Button, IconButton } from "../../../kit/Button";
import { Select, TextArea } from "../../../kit/Field";
import { optionsOf } from "../../../labels/codes";

const formats: Record<ReferenceFormat, string> = { VANCOUVER: "Vancouver", RIS: "RIS", BIBTEX: "BibTeX" };

// What other programs and lists of references take of the sources that are shown.
export function useReferences(sources: SourceSummary[]) {
    const [format, setFormat] = useState<ReferenceFormat>("VANCOUVER");
    const [text, setText] = useState<string | null>(null);
    const generate = useAction(async () => {
        const ids = sources.map(({ id }) => id);
        setText((await rpc("evidence.references_export", { source_ids: ids, format })).text);
    });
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
                        setText(null);
                    }}
                />
                <Button
                    icon="list"
                    busy={generate.busy}
                    disabled={sources.length === 0}
                    onClick={generate.run}
                >
                    Generar referencias ({sources.length})
                </Button>
            </>
        ),
        result: text !== null && (
            <div className="fuentes-references">
                <TextArea
                    label={`Referencias en formato ${formats[format]}`}
                    hint="Generadas solo a partir de registros de tu biblioteca. Selecciona y copia."
                    readOnly
                    rows={8}
                    value={text}
                    onFocus={({ target }) => target.select()}
                />
                <IconButton icon="x" label="Cerrar las referencias" onClick={() => setText(null)} />
            </div>
        ),
    };
}
