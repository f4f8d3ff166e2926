import { rpc } from "../../../api/rpc";
import { notify } from "../../../hooks/notify";
import { useAction } from "../../../hooks/useAction";
import { Button } from "../../../kit/Button";
import { count } from "../../../kit/format";
import { silenceOf, sourceValidations } from "../../../labels/sources";

// Asks the services about all that the piece rests on: a retraction may have come since, or before this computer had the
// piece.
export function CheckSources({ sources }: { sources: string[] }) {
    const check = useAction(async () => {
        const checks = await Promise.all(sources.map((id) => rpc("evidence.source_revalidate", { id })));
        const warned = checks.filter(({ new_notices: notices }) => notices.length > 0).length;
        const unreached = checks.filter(
            ({ outcome }) => outcome === "OFFLINE" || outcome === "PARTIAL",
        ).length;
        const silent = [...new Set(checks.flatMap((one) => one.silent))];
        // Without a DOI or a PMID, no service knows which work is meant.
        const unasked = checks.filter(({ outcome }) => outcome === "SKIPPED").length;
        const answered = checks.filter(({ outcome }) => outcome === "OK" || outcome === "NOT_FOUND");
        const refuted = answered.filter(({ source }) => sourceValidations[source.validation_status].isBad);
        const fine = answered.length - refuted.length;
        if (warned > 0)
            notify.block(
                `Hay avisos nuevos en ${count(warned, "fuente", "fuentes")}`,
                "Revisa las afirmaciones que dependen de ellas.",
            );
        else if (fine > 0) notify.ok(`Sin avisos nuevos en ${count(fine, "fuente", "fuentes")}`);
        if (refuted.length > 0)
            notify.warn(
                `${count(refuted.length, "fuente tiene", "fuentes tienen")} un identificador que no vale`,
                "No existe, o es de otro trabajo. Revisa las afirmaciones que se apoyan en él.",
            );
        if (unreached > 0)
            notify.warn(
                `Sin comprobar: ${count(unreached, "fuente", "fuentes")}`,
                `${silent.length > 0 ? `${silenceOf(silent)}. ` : ""}Se conserva la fecha de la última comprobación completa.`,
            );
        if (unasked > 0)
            notify.warn(
                `Nadie puede responder por ${count(unasked, "fuente", "fuentes")}`,
                "Sin DOI ni PMID, ningún servicio bibliográfico sabe de qué trabajo se trata.",
            );
    });
    if (sources.length === 0) return null;
    return (
        <Button icon="refresh" busy={check.busy} onClick={check.run}>
            Comprobar las fuentes ahora
        </Button>
    );
}
