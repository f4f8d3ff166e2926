import { useState } from "react";
import type { Claim } from "../../api/contracts";
import { rpc } from "../../api/rpc";
import { notify } from "../../hooks/notify";
import { useAction } from "../../hooks/useAction";
import { Button } from "../../kit/Button";
import { ConfirmDialog } from "../../kit/Dialog";

// Puts back what was excluded, with the sources that it had.
async function restore({ text, kind, piece_id, script_id, script_block_id, links }: Claim) {
    const made = await rpc("evidence.claim_create", { text, kind, piece_id, script_id, script_block_id });
    for (const { source_id, relation } of links)
        await rpc("evidence.claim_link", { claim_id: made.id, source_id, relation });
}

// Passages, notes and a confirmation come back with no undo.
const hasWork = ({ links, findings, reviewed_fingerprint: confirmed }: Claim) =>
    confirmed !== null ||
    links.some(({ evidence_span_id: passage }) => passage) ||
    findings.some(({ resolved }) => resolved);

// Takes a claim out of the review.
export function Exclude({ claim, onExcluded }: { claim: Claim; onExcluded: () => void }) {
    const [isAsking, setIsAsking] = useState(false);
    const exclude = useAction(async () => {
        await rpc("evidence.claim_delete", { id: claim.id });
        setIsAsking(false);
        onExcluded();
        notify.ok(
            "Afirmación excluida",
            "No volverá a detectarse mientras su frase siga igual.",
            hasWork(claim)
                ? undefined
                : {
                      label: "Deshacer",
                      run: () => void restore(claim).catch((failure) => notify.error(failure)),
                  },
        );
    });
    return (
        <>
            <Button
                variant="danger"
                busy={exclude.busy}
                onClick={() => (hasWork(claim) ? setIsAsking(true) : exclude.run())}
            >
                Excluir
            </Button>
            <ConfirmDialog
                open={isAsking}
                danger
                title="Excluir la afirmación"
                confirmLabel="Excluir"
                busy={exclude.busy}
                onConfirm={exclude.run}
                onClose={() => setIsAsking(false)}
            >
                «{claim.text}» dejará de contar en la revisión, y se pierden los pasajes, las notas y la
                confirmación que tiene.
            </ConfirmDialog>
        </>
    );
}
