import { rpc } from "../../../api/rpc";
import { notify } from "../../../hooks/notify";
import { useAction } from "../../../hooks/useAction";
import { Button } from "../../../kit/Button";
import { count } from "../../../kit/format";

// Asks the services about all that the piece rests on: a retraction may have come since, or before this computer had the
// piece.
export function CheckSources({ sources }: { sources: string[] }) {
    const check = useAction(async () => {
        const checks = await Promise.all(sources.map((id) => rpc("evidence.source_revalidate", { id })));
        const warned = checks.filter(({ new_notices: notices }) => notices.length > 0).length;
        // OpenAlex alone tells of no retraction.
        const unreached = checks.filter(
            ({ outcome }) => outcome === "OFFLINE" || outcome === "PARTIAL",
        ).length;
        // Without a DOI or a PMID, no service knows which work is meant.
        const unasked = checks.filter(({ outcome }) => outcome === "SKIPPED").length;
        const asked = checks.length - unreached - unasked;
        if (warned > 0)
            notify.block(
                `Hay avisos nuevos en ${count(warned, "fuente", "fuentes")}`,
                "Revisa las afirmaciones que dependen de ellas.",
            );
        else if (asked > 0) notify.ok(`Sin avisos nuevos en ${count(asked, "fuente", "fuentes")}`);
        if (unreached > 0)
            notify.warn(
                `Sin comprobar: ${count(unreached, "fuente", "fuentes")}`,
                "Se conserva la fecha de la última comprobación completa.",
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
