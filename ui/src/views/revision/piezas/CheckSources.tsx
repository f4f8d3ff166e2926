import type { Claim } from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { notify } from "../../../hooks/notify";
import { useAction } from "../../../hooks/useAction";
import { Button } from "../../../kit/Button";
import { count } from "../../../kit/format";

// Asks the services about all that the piece cites: a retraction may have come since, or before this computer had the piece.
export function CheckSources({ claims }: { claims: Claim[] }) {
    const cited = [...new Set(claims.flatMap(({ links }) => links.map(({ source_id }) => source_id)))];
    const check = useAction(async () => {
        const checks = await Promise.all(cited.map((id) => rpc("evidence.source_revalidate", { id })));
        const warned = checks.filter(({ new_notices: notices }) => notices.length > 0).length;
        // OpenAlex alone tells of no retraction.
        const unreached = checks.filter(
            ({ outcome }) => outcome === "OFFLINE" || outcome === "PARTIAL",
        ).length;
        if (warned > 0)
            notify.block(
                `Hay avisos nuevos en ${count(warned, "fuente", "fuentes")}`,
                "Revisa las afirmaciones que dependen de ellas.",
            );
        else if (unreached === 0) notify.ok("Ninguna fuente tiene avisos nuevos");
        if (unreached > 0)
            notify.warn(
                `Sin comprobar: ${count(unreached, "fuente", "fuentes")}`,
                "Se conserva la fecha de la última comprobación completa.",
            );
    });
    if (cited.length === 0) return null;
    return (
        <Button icon="refresh" busy={check.busy} onClick={check.run}>
            Comprobar las fuentes ahora
        </Button>
    );
}
