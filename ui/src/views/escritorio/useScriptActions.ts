import type { Audience, Script, ScriptStatus } from "../../api/contracts";
import { rpc } from "../../api/rpc";
import { notify } from "../../hooks/notify";
import { useAction } from "../../hooks/useAction";
import { useOnward } from "../../hooks/useOnward";
import { addresses } from "../../labels/addresses";
import { textSeparator } from "../../labels/privacy";
import { spokenText, titlesOf } from "./places";
import type { OpenScriptState } from "./useOpenScript";

const done: Record<ScriptStatus, string> = {
    APPROVED: "Guion aprobado",
    ARCHIVED: "Guion archivado",
    DRAFT: "Guion devuelto a borrador",
};

// What happens to a script as a whole. All of it waits until what was typed is stored.
export function useScriptActions(
    { id, status }: Script,
    { flush, refetch, replace }: OpenScriptState["document"],
    onOpen: (id: string | null) => void,
) {
    const goOn = useOnward();

    const setStatus = useAction(async (next: ScriptStatus) => {
        const set = () => rpc("editorial.script_set_status", { id, status: next });
        if (status !== "ARCHIVED") await replace("Cambiar el estado", set);
        else {
            // An archived script takes no changes: what was typed while somebody archived it is stored afterwards.
            await set();
            await refetch();
            await flush();
        }
        notify.ok(done[next]);
    });

    // Asks first where the text says something of a patient, or rests on a retracted study. What was typed last counts
    // too.
    const approve = useAction(async (ask: () => void) => {
        await flush();
        const script = await rpc("store.script", { id });
        const { text } = spokenText(script);
        const subject = { subject_type: "script", subject_id: id };
        const found = text && (await rpc("privacy.scan_text", { ...subject, text, persist: true }));
        const titles = titlesOf(script).join(textSeparator);
        const above = await rpc("privacy.scan_text", { ...subject, text: titles });
        const lost = await rpc("editorial.lost_support", { id });
        if ((found && found.critical_pending > 0) || above.critical_pending > 0 || lost.length > 0) ask();
        else await setStatus.run("APPROVED");
    });

    const duplicate = useAction(async (audience?: Audience) => {
        await flush();
        const copy = await rpc("editorial.script_duplicate", { id, audience });
        onOpen(copy.id);
        if (audience)
            notify.ok(
                "Variante creada",
                "Comprueba en «Bloque» que conserva cifras, cautelas y condiciones.",
            );
        else notify.ok("Guion duplicado");
    });

    const record = useAction(async () => {
        await flush();
        goOn(addresses.recordScript(id));
    });

    const remove = useAction(async () => {
        await rpc("editorial.script_delete", { id });
        onOpen(null);
        notify.ok("Guion eliminado");
    });

    return { setStatus, approve, duplicate, record, remove };
}

export type ScriptActions = ReturnType<typeof useScriptActions>;
