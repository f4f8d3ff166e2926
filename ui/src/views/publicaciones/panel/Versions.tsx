import { rpc } from "../../../api/rpc";
import { History } from "../../../features/versions/History";
import { NewVersion } from "../../../features/versions/NewVersion";
import { notify } from "../../../hooks/notify";
import { Section } from "../../../kit/Section";
import { useDesk } from "../editor/desk";

export function KeepVersion() {
    const { draft, replace, isReadOnly } = useDesk();
    const { id } = draft.stored.piece;
    if (isReadOnly) return null;
    return (
        <Section
            title="Guardar una versión"
            help="El texto se guarda solo y deja una versión automática cada pocos minutos. Guarda una con nombre antes de un cambio grande."
        >
            <NewVersion
                id={id}
                save={(summary) =>
                    replace("Guardar una versión", () =>
                        rpc("editorial.publication_snapshot", { piece_id: id, summary }),
                    )
                }
            />
        </Section>
    );
}

export function Versions() {
    const { draft, flush, replace, isReadOnly } = useDesk();
    const { piece, script_id: script } = draft.stored;

    async function compare(version: number) {
        await flush();
        return rpc("editorial.script_diff", { id: script, from_version: version });
    }

    async function restore(version: number) {
        await replace("Restaurar una versión", () =>
            rpc("editorial.publication_restore", { piece_id: piece.id, version }),
        );
        notify.ok("Versión restaurada", "El texto que tenías se ha guardado antes como otra versión.");
    }

    return (
        <Section title="Historial">
            <History
                kind="script"
                id={script}
                empty="Aún no hay versiones guardadas."
                compare={compare}
                restore={isReadOnly ? null : restore}
                question="El texto actual se guarda antes como otra versión, así que puedes deshacerlo. Si la pieza estaba aprobada, vuelve a revisión."
            />
        </Section>
    );
}
