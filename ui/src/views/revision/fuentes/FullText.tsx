import { useState } from "react";
import type { SourceMeta } from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { insteadOf } from "../../../hooks/merge";
import { useAction } from "../../../hooks/useAction";
import { useDraft } from "../../../hooks/useDraft";
import { Button } from "../../../kit/Button";
import { Input, TextArea } from "../../../kit/Field";

const SHORTEST = 200;

type FormProps = { source: string; isOpen: boolean; onClose: () => void };

const empty = { text: "", origin: "", license: "" };

// Keeps what was typed while it is closed.
function Form({ source, isOpen, onClose }: FormProps) {
    const [draft, setDraft] = useDraft(`texto completo ${source}`, empty, ({ text }) => text);
    const { text, origin, license } = draft;
    const save = useAction(async () => {
        await rpc("evidence.source_fulltext_set", {
            source_id: source,
            text,
            origin,
            license: license.trim() || undefined,
        });
        setDraft(insteadOf(draft, empty));
    });
    const field = (name: keyof typeof empty) => ({
        value: draft[name],
        onChange: ({ target }: React.ChangeEvent<HTMLInputElement | HTMLTextAreaElement>) =>
            setDraft((last) => ({ ...last, [name]: target.value })),
    });
    if (!isOpen) return null;
    return (
        <div className="vm-stack">
            <TextArea
                label="Texto completo del artículo"
                hint="Pega solo texto que tengas derecho a usar. Sirve para contrastar tus afirmaciones con algo más que el resumen."
                rows={6}
                {...field("text")}
            />
            <div className="vm-fields">
                <Input label="Procedencia" placeholder="p. ej. PMC, acceso abierto" {...field("origin")} />
                <Input label="Licencia (si la conoces)" placeholder="CC BY 4.0" {...field("license")} />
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
                <Button decides busy={clear.busy} onClick={clear.run}>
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
