import type { RevalidationOutcome, RevalidationSummary } from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { resultOf } from "../../../hooks/jobs";
import { notify } from "../../../hooks/notify";
import { tellStart } from "../../../hooks/program";
import { useAction } from "../../../hooks/useAction";
import { count } from "../../../kit/format";
import { silenceOf, sourceValidations } from "../../../labels/sources";

// Says what the check of one source has brought, in the words of its card.
export function tellOutcome(checked: RevalidationOutcome) {
    const { source, outcome, new_notices: notices, changed, silent } = checked;
    const { label, help, isBad } = sourceValidations[source.validation_status];
    if (outcome === "OFFLINE")
        notify.warn(
            "No se ha podido comprobar ahora",
            "Se conserva la fecha de la última comprobación real.",
        );
    else if (outcome === "SKIPPED") notify.info(label, help);
    else if (isBad) notify.warn(label, help);
    else if (notices.length > 0)
        notify.block("La fuente tiene avisos nuevos", "Revisa las afirmaciones que dependen de ella.");
    else if (outcome === "PARTIAL")
        notify.warn(
            "No se sabe si hay avisos nuevos",
            `${silenceOf(silent)}, y puede saber de una retractación. Se conserva la fecha de la última comprobación completa.`,
        );
    else notify.ok(changed ? "Fuente actualizada" : "Sin cambios desde la última comprobación");
}

// Checks the whole library. The user hears of the end wherever he is by then.
export function useRevalidation() {
    return useAction(async () => {
        const job = await rpc("evidence.revalidate_all");
        tellStart(job, "Revalidando todas las fuentes", "Puedes seguir el progreso en la barra de estado.");
        const { checked, changed, offline, skipped, partial, silent } =
            await resultOf<RevalidationSummary>(job);
        if (checked + partial === 0 && offline === 0)
            return notify.info(
                "No había nada que comprobar",
                `${count(skipped, "referencia no tiene", "referencias no tienen")} DOI ni PMID por el que preguntar.`,
            );
        if (checked + partial === 0)
            return notify.warn(
                "No se ha podido comprobar nada",
                "Sin conexión con los proveedores. Se conserva la fecha de la última comprobación real.",
            );
        const parts = [
            count(checked, "comprobada", "comprobadas"),
            changed > 0 && `${changed} con cambios`,
            partial > 0 && `${partial} a medias (${silenceOf(silent)}, y puede saber de una retractación)`,
            offline > 0 && `${offline} sin conexión`,
            skipped > 0 && `${skipped} sin identificador por el que preguntar`,
        ];
        const tell = partial + offline > 0 ? notify.warn : notify.ok;
        tell("Fuentes revalidadas", parts.filter(Boolean).join(", "));
    });
}
