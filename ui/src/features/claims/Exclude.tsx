import { useState } from "react";
import type { Claim, ClaimPlace } from "../../api/contracts";
import { rpc } from "../../api/rpc";
import { notify } from "../../hooks/notify";
import { tellWhile } from "../../hooks/tellWhile";
import { useAction } from "../../hooks/useAction";
import { Button } from "../../kit/Button";
import { ConfirmDialog } from "../../kit/Dialog";
import { count } from "../../kit/format";
import { tellApart } from "../../labels/pieces";

// Puts back what was excluded, with the sources that it had.
async function restore({ text, kind, piece_id, script_id, script_block_id, links }: Claim) {
    const made = await rpc("evidence.claim_create", { text, kind, piece_id, script_id, script_block_id });
    for (const { source_id, relation } of links)
        await rpc("evidence.claim_link", { claim_id: made.id, source_id, relation });
}

// Until somebody notes it again, or what it stood in has gone.
async function isStillOut({ text, piece_id, script_id }: Claim) {
    const [key, value] = script_id ? ["script_id", script_id] : ["piece_id", piece_id];
    if (!value) return true;
    await (script_id ? rpc("store.script", { id: value }) : rpc("store.piece", { id: value }));
    return (await rpc("store.claims", { key, value })).every((other) => other.text !== text);
}

// Passages, notes and a confirmation come back with no undo.
const hasWork = ({ links, findings, reviewed_fingerprint: confirmed }: Claim) =>
    confirmed !== null ||
    links.some(({ evidence_span_id: passage }) => passage) ||
    findings.some(({ resolved }) => resolved);

// One that stands in a script counts in all that is made from it.
function Consequences({ claim, places }: { claim: Claim; places: ClaimPlace[] }) {
    const approved = places.filter((place) => place.is_approved);
    const notes = tellApart(places.map(({ piece }) => piece));
    const nameOf = ({ piece: { id, title } }: ClaimPlace) => `«${title}» (${notes.get(id)})`;
    return (
        <>
            <p>«{claim.text}» dejará de contar en la revisión.</p>
            {claim.piece_id === null && places.length > 0 && (
                <>
                    <p>
                        Está en el guion: sale de él y de{" "}
                        {count(places.length, "pieza hecha", "piezas hechas")} con él.
                    </p>
                    <ul>
                        {places.map((place) => (
                            <li key={place.piece.id}>{nameOf(place)}</li>
                        ))}
                    </ul>
                </>
            )}
            {approved.length > 0 && (
                <p>
                    {approved.length === 1 ? "Termina la aprobación de " : "Terminan las aprobaciones de "}
                    {approved.map(nameOf).join(", ")}: habrá que volver a firmar.
                </p>
            )}
            {hasWork(claim) && <p>Se pierden los pasajes, las notas y la confirmación que tiene.</p>}
        </>
    );
}

// Takes a claim out of the review.
export function Exclude({ claim, onExcluded }: { claim: Claim; onExcluded: () => void }) {
    const [places, setPlaces] = useState<ClaimPlace[] | null>(null);
    const ask = useAction(async () => {
        const found = await rpc("evidence.claim_places", { id: claim.id });
        if (hasWork(claim) || found.length > 1 || found.some((place) => place.is_approved)) setPlaces(found);
        else await exclude.run();
    });
    const exclude = useAction(async () => {
        await rpc("evidence.claim_delete", { id: claim.id });
        setPlaces(null);
        onExcluded();
        const title = "Afirmación excluida";
        const body = "No volverá a detectarse mientras su frase siga igual.";
        if (hasWork(claim)) notify.ok(title, body);
        else
            tellWhile(
                `afirmación excluida ${claim.id}`,
                { tone: "ok", title, body, action: { label: "Deshacer", run: () => restore(claim) } },
                { changes: ["claim", "script", "piece"], isTrue: () => isStillOut(claim) },
            );
    });
    return (
        <>
            <Button variant="danger" busy={ask.busy || exclude.busy} onClick={() => ask.run()}>
                Excluir
            </Button>
            <ConfirmDialog
                open={places !== null}
                danger
                title="Excluir la afirmación"
                confirmLabel="Excluir"
                busy={exclude.busy}
                onConfirm={exclude.run}
                onClose={() => setPlaces(null)}
            >
                {places && <Consequences claim={claim} places={places} />}
            </ConfirmDialog>
        </>
    );
}
