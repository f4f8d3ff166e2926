import type { RecordingSession, RecoveryReport } from "../../api/contracts";
import { notify } from "../../hooks/notify";
import { forgetWarnings, warnOfTake } from "../../hooks/takeWarnings";
import { count, formatLength } from "../../kit/format";

// Says how a recording ended, whatever came out.
export function tellStopped(session: RecordingSession) {
    const { id, state, incidents } = session;
    forgetWarnings(id);
    if (state === "READY_TO_EDIT" && incidents.length > 0)
        warnOfTake(
            session,
            "Sesión cerrada con incidentes",
            "Ya puedes pasar a Montaje. Mira antes en «Incidentes» qué pasó y qué puede faltar.",
        );
    else if (state === "READY_TO_EDIT")
        notify.ok("Sesión cerrada y comprobada", "Ya puedes pasar a Montaje.");
    else if (state === "RECOVERABLE")
        warnOfTake(
            session,
            "La sesión se ha cerrado con partes sin comprobar",
            "Lo grabado sigue en su carpeta. Pulsa «Recuperar» para comprobarlo de nuevo.",
        );
    else if (state === "FAILED")
        warnOfTake(session, "La sesión se ha cerrado sin nada que montar", "No hay nada que se pueda leer.");
}

export function tellRecovered(report: RecoveryReport) {
    const { session } = report;
    forgetWarnings(session.id);
    const damaged = report.segments_damaged.length;
    const unreadable = report.unreadable_files.length;
    const lost = [
        damaged > 0 && count(damaged, "archivo dañado", "archivos dañados"),
        unreadable > 0 && count(unreadable, "archivo ilegible", "archivos ilegibles"),
    ].filter(Boolean);
    const body = [
        `Grabado: ${formatLength(report.recovered_ms / 1000)}.`,
        lost.length > 0 && `No se ha podido usar: ${lost.join(" y ")}.`,
        "Ningún original se ha modificado.",
    ];
    const text = body.filter(Boolean).join(" ");
    if (session.state !== "READY_TO_EDIT")
        warnOfTake(
            session,
            session.state === "FAILED"
                ? "No se ha podido recuperar la sesión"
                : "La sesión sigue sin recuperarse del todo",
            text,
        );
    else if (lost.length > 0) warnOfTake(session, "Sesión recuperada en parte", text);
    else notify.ok("Sesión recuperada", text);
}
