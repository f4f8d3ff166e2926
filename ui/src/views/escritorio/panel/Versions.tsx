import { rpc } from "../../../api/rpc";
import { History } from "../../../features/versions/History";
import { NewVersion } from "../../../features/versions/NewVersion";
import { notify } from "../../../hooks/notify";
import { Section } from "../../../kit/Section";
import { useDesk } from "../desk";

export function KeepVersion() {
    const { script, flush } = useDesk();
    return (
        <Section
            title="Guardar una versión"
            help="El guion se guarda solo mientras escribes y crea puntos de restauración automáticos. Guarda una versión con nombre antes de un cambio importante."
        >
            <NewVersion
                id={script.id}
                save={async (summary) => {
                    await flush();
                    await rpc("editorial.script_snapshot", { id: script.id, summary });
                }}
            />
        </Section>
    );
}

export function Versions() {
    const { script, isReadOnly, flush, replace } = useDesk();
    const { id } = script;

    async function compare(version: number) {
        await flush();
        return rpc("editorial.script_diff", { id, from_version: version });
    }

    async function restore(version: number) {
        await replace("Restaurar una versión", () => rpc("editorial.script_restore", { id, version }));
        notify.ok(
            "Versión restaurada",
            "El estado anterior queda guardado en el historial por si quieres volver.",
        );
    }

    return (
        <Section title="Historial">
            <History
                kind="script"
                id={id}
                empty="Todavía no hay versiones guardadas."
                compare={compare}
                restore={isReadOnly ? null : restore}
                question="El guion volverá al contenido de esa versión y pasará a borrador. El estado actual se guarda antes en el historial, así que podrás deshacerlo."
            />
        </Section>
    );
}
