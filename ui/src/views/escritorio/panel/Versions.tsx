import { useState } from "react";
import type { HistoryEntry, ScriptDiff } from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { notify } from "../../../hooks/notify";
import { useAction } from "../../../hooks/useAction";
import { useKept } from "../../../hooks/useKept";
import { useMethod } from "../../../hooks/useMethod";
import { Button } from "../../../kit/Button";
import { ConfirmDialog, Dialog } from "../../../kit/Dialog";
import { Input } from "../../../kit/Field";
import { formatDate } from "../../../kit/format";
import { Loaded } from "../../../kit/Loaded";
import { useDesk } from "../desk";
import { Difference } from "./Difference";
import { Section } from "./Section";

export function NewVersion() {
    const { script, flush } = useDesk();
    const [name, setName] = useKept(`nombre de la versión ${script.id}`, "");
    const save = useAction(async () => {
        await flush();
        await rpc("editorial.script_snapshot", { id: script.id, summary: name });
        setName("");
        notify.ok("Versión guardada");
    });
    return (
        <Section
            title="Guardar una versión"
            help="El guion se guarda solo mientras escribes y crea puntos de restauración automáticos. Guarda una versión con nombre antes de un cambio importante."
        >
            <form
                className="desk-pair"
                onSubmit={(event) => {
                    event.preventDefault();
                    void save.run();
                }}
            >
                <Input
                    label="Nombre de la versión"
                    placeholder="Antes de la revisión de…"
                    value={name}
                    onChange={({ target }) => setName(target.value)}
                />
                <Button type="submit" variant="primary" busy={save.busy}>
                    Guardar versión
                </Button>
            </form>
        </Section>
    );
}

export function History() {
    const { script, isReadOnly, flush, replace } = useDesk();
    const history = useMethod(
        "store.history",
        { entity_type: "script", entity_id: script.id },
        { changes: ["script"] },
    );
    const [difference, setDifference] = useState<ScriptDiff | null>(null);
    const [restored, setRestored] = useState<HistoryEntry | null>(null);

    const compare = useAction(async (version: number) => {
        await flush();
        setDifference(await rpc("editorial.script_diff", { id: script.id, from_version: version }));
    });
    const restore = useAction(async (version: number) => {
        await replace("Restaurar una versión", () =>
            rpc("editorial.script_restore", { id: script.id, version }),
        );
        setRestored(null);
        notify.ok(
            "Versión restaurada",
            "El estado anterior queda guardado en el historial por si quieres volver.",
        );
    });

    return (
        <Section title="Historial">
            <Loaded from={history} label="Cargando historial…">
                {(entries) =>
                    entries.length === 0 ? (
                        <p className="muted">Todavía no hay versiones guardadas.</p>
                    ) : (
                        <ul className="desk-entries">
                            {entries.map((entry) => (
                                <li key={entry.version}>
                                    <p>{entry.summary || "Versión"}</p>
                                    <p className="muted">{formatDate(entry.created_at, { time: true })}</p>
                                    <div className="vm-row">
                                        <Button
                                            size="sm"
                                            disabled={compare.busy}
                                            onClick={() => compare.run(entry.version)}
                                        >
                                            Comparar con el actual
                                        </Button>
                                        {!isReadOnly && (
                                            <Button size="sm" onClick={() => setRestored(entry)}>
                                                Restaurar
                                            </Button>
                                        )}
                                    </div>
                                </li>
                            ))}
                        </ul>
                    )
                }
            </Loaded>
            <Dialog
                open={difference !== null}
                wide
                title="Comparar versiones"
                onClose={() => setDifference(null)}
                footer={<Button onClick={() => setDifference(null)}>Cerrar</Button>}
            >
                {difference && <Difference difference={difference} />}
            </Dialog>
            <ConfirmDialog
                open={restored !== null}
                title="Restaurar esta versión"
                confirmLabel="Restaurar"
                busy={restore.busy}
                onConfirm={() => restored && restore.run(restored.version)}
                onClose={() => setRestored(null)}
            >
                El guion volverá al contenido de esa versión y pasará a borrador. El estado actual se guarda
                antes en el historial, así que podrás deshacerlo.
            </ConfirmDialog>
        </Section>
    );
}
