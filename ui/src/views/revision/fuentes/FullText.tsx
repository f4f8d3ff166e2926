import { useState } from "react";
import type { SourceMeta } from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { useAction } from "../../../hooks/useAction";
import { Button } from "../../../kit/Button";
import { Input, TextArea } from "../../../kit/Field";

const SHORTEST = 200;

type FormProps = { source: string; isOpen: boolean; onClose: () => void };

// Keeps what was typed while it is closed.
function Form({ source, isOpen, onClose }: FormProps) {
    const [text, setText] = useState("");
    const [origin, setOrigin] = useState("");
    const [license, setLicense] = useState("");
    const save = useAction(() =>
        rpc("evidence.source_fulltext_set", {
            source_id: source,
            text,
            origin,
            license: license.trim() || undefined,
        }),
    );
    if (!isOpen) return null;
    return (
        <div className="vm-stack">
            <TextArea
                label="Texto completo del artículo"
                hint="Pega solo texto que tengas derecho a usar. Sirve para contrastar tus afirmaciones con algo más que el resumen."
                rows={6}
                value={text}
                onChange={({ target }) => setText(target.value)}
            />
            <div className="vm-fields">
                <Input
                    label="Procedencia"
                    placeholder="p. ej. PMC, acceso abierto"
                    value={origin}
                    onChange={({ target }) => setOrigin(target.value)}
                />
                <Input
                    label="Licencia (si la conoces)"
                    placeholder="CC BY 4.0"
                    value={license}
                    onChange={({ target }) => setLicense(target.value)}
                />
            </div>
            <div className="vm-row">
                <Button
                    variant="primary"
                    busy={save.busy}
                    disabled={[...text.trim()].length < SHORTEST || !origin.trim()}
                    onClick={save.run}
                >
                    Guardar texto completo
                </Button>
                <Button onClick={onClose}>Cancelar</Button>
            </div>
        </div>
    );
}

export function FullText({ source, meta }: { source: string; meta: SourceMeta }) {
    const [isOpen, setIsOpen] = useState(false);
    const clear = useAction(() => rpc("evidence.source_fulltext_clear", { id: source }));
    if (meta.has_fulltext)
        return (
            <>
                <p>
                    Aportado por ti (
                    {[meta.fulltext_origin, meta.fulltext_license].filter(Boolean).join(", ")}).
                </p>
                <Button busy={clear.busy} onClick={clear.run}>
                    Quitar texto completo
                </Button>
            </>
        );
    return (
        <>
            {!isOpen && (
                <>
                    <p>
                        Vellamor no descarga artículos. Si tienes acceso legítimo, pega el texto para
                        comprobar citas y cifras contra él.
                    </p>
                    <Button onClick={() => setIsOpen(true)}>Añadir texto completo</Button>
                </>
            )}
            <Form source={source} isOpen={isOpen} onClose={() => setIsOpen(false)} />
        </>
    );
}
