import { useEffect, useRef, useState } from "react";
import type { AreaView } from "../../api/contracts";
import { rpc } from "../../api/rpc";
import { notify } from "../../hooks/notify";
import { useAction } from "../../hooks/useAction";
import { useMethod } from "../../hooks/useMethod";
import { Button } from "../../kit/Button";
import { ConfirmDialog } from "../../kit/Dialog";
import { count } from "../../kit/format";
import { Loaded } from "../../kit/Loaded";
import { Notice } from "../../kit/Notice";
import { AreaCard } from "./AreaCard";
import { AreaDialog } from "./AreaDialog";
import "./areas.css";

export const useAreas = () =>
    useMethod(
        "library.focus_areas",
        {},
        { changes: ["brand_profile", "search_strategy", "novelty", "connection"] },
    );

// The subjects that the author follows, with the searches for what is new in them. They stand below a heading of the
// second or third level. It takes the focus if that was lost with the last area.
export function FocusAreasEditor({ takesFocus = false }: { takesFocus?: boolean }) {
    const areas = useAreas();
    const availability = useMethod("library.strategy_ai_availability", {}, { changes: ["ai_provider"] });
    const add = useRef<HTMLButtonElement>(null);
    const [edited, setEdited] = useState<AreaView | "new" | null>(null);
    const [doomed, setDoomed] = useState<AreaView | null>(null);
    const [saved, setSaved] = useState<string | null>(null);
    // The button that had it has gone with the area.
    const [isFocusLost, setIsFocusLost] = useState(takesFocus);
    useEffect(() => {
        if (!isFocusLost || !add.current) return;
        add.current.focus();
        setIsFocusLost(false);
    });

    const remove = useAction(async ({ area }: AreaView) => {
        await rpc("library.focus_area_delete", { id: area.id });
        await areas.refetch();
        setDoomed(null);
        setIsFocusLost(true);
        notify.ok(
            "Área eliminada",
            "Sus estrategias dejan de ejecutarse. Las fuentes ya guardadas no se borran.",
        );
    });
    function open(area: AreaView | "new") {
        setSaved(null);
        setEdited(area);
    }
    return (
        <div className="vm-stack">
            <Loaded from={areas} label="Cargando tus áreas…">
                {({ areas: views, offline_mode: isOffline }) => (
                    <>
                        {isOffline && (
                            <Notice
                                tone="warn"
                                title="Modo sin conexión activado"
                                body="No se puede consultar el tesauro de la NLM. Puedes añadir áreas con palabras clave: quedarán como «MeSH pendiente» hasta que lo desactives en Ajustes y las resuelvas."
                            />
                        )}
                        {views.length === 0 && (
                            <div>
                                <p>
                                    <strong>Aún no has elegido áreas</strong>
                                </p>
                                <p className="muted areas__none">
                                    Un área puede ser tu especialidad («Cardiología») o un tema concreto
                                    («insuficiencia cardiaca»). Con ellas Vellamor busca artículos y guías
                                    recientes en PubMed y OpenAlex, con consultas que puedes ver y cambiar.
                                </p>
                            </div>
                        )}
                        {views.map((view) => (
                            <AreaCard
                                key={view.area.id}
                                view={view}
                                isNew={view.area.id === saved}
                                refetch={areas.refetch}
                                onEdit={() => open(view)}
                                onDelete={() => setDoomed(view)}
                            />
                        ))}
                        {/* Always the same button, to which the focus can return. */}
                        <div className="vm-row">
                            <Button ref={add} icon="plus" onClick={() => open("new")}>
                                Añadir área
                            </Button>
                            {views.length > 0 && (
                                <span className="muted">
                                    {count(views.length, "área", "áreas")} de divulgación.
                                </span>
                            )}
                        </div>
                        {edited && (
                            <AreaDialog
                                // As it is now, unless it has been deleted meanwhile.
                                view={
                                    edited === "new"
                                        ? null
                                        : (views.find(({ area }) => area.id === edited.area.id) ?? edited)
                                }
                                refetch={areas.refetch}
                                onSaved={setSaved}
                                onClose={() => setEdited(null)}
                            />
                        )}
                    </>
                )}
            </Loaded>
            {availability.data && <p className="muted">{availability.data.note}</p>}
            <ConfirmDialog
                danger
                open={doomed !== null}
                title="Eliminar área"
                confirmLabel="Eliminar"
                busy={remove.busy}
                onConfirm={() => doomed && remove.run(doomed)}
                onClose={() => setDoomed(null)}
            >
                <p>
                    Se eliminará «{doomed?.area.label}» con sus estrategias de búsqueda, y sus resultados
                    dejarán de aparecer en Novedades. Las fuentes ya guardadas en tu biblioteca y las ideas
                    creadas a partir de ellas se conservan.
                </p>
            </ConfirmDialog>
        </div>
    );
}
