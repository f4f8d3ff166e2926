import { Link } from "react-router";
import { rpc } from "../../api/rpc";
import { useGuardianStanding } from "../../features/guardian/standing";
import { useAction } from "../../hooks/useAction";
import { useKept } from "../../hooks/useKept";
import { Button } from "../../kit/Button";
import { count } from "../../kit/format";
import { Notice } from "../../kit/Notice";
import { addresses } from "../../labels/addresses";
import { alertKinds } from "../../labels/guardian";
import { tellApart } from "../../labels/pieces";

const MOST_SHOWN = 3;

// What has become of the sources that pieces cite. New articles aren't urgent, and stand with the guardian only.
export function Guardian() {
    const standing = useGuardianStanding();
    const [isLater, setIsLater] = useKept("control automático más tarde", false);
    const switchOn = useAction(async () => {
        const settings = standing.data?.settings;
        if (settings) await rpc("evidence.guardian_settings_set", { ...settings, auto_check: true });
        await standing.refetch();
    });
    if (!standing.data) return null;
    const { urgent: alerts, settings, has_watches: hasWatches } = standing.data;
    const shown = alerts.slice(0, MOST_SHOWN).map((alert) => ({ ...alert, notes: tellApart(alert.pieces) }));
    const others = alerts.length - MOST_SHOWN;
    return (
        <>
            {shown.map(({ id, kind, title, pieces, notes }) => (
                <Notice
                    key={id}
                    tone={kind === "RETRACTION" ? "block" : "warn"}
                    role="status"
                    title={title}
                    body={
                        pieces.length > 0
                            ? "Lo que se apoya en esta fuente necesita tu revisión."
                            : alertKinds[kind].label
                    }
                    action={
                        <div className="vm-row">
                            {pieces.map((piece) => (
                                <Link key={piece.id} to={addresses.pieceReview(piece.id)}>
                                    Revisar «{piece.title}» ({notes.get(piece.id)})
                                </Link>
                            ))}
                            <Link to={addresses.guardian()}>Ver la alerta</Link>
                        </div>
                    }
                />
            ))}
            {others > 0 && (
                <Link to={addresses.guardian()}>
                    {count(others, "alerta más", "alertas más")} sobre tus fuentes
                </Link>
            )}
            {hasWatches && !settings.auto_check && !isLater && (
                <Notice
                    title="Nadie comprueba si se retracta alguna de tus fuentes"
                    body="Vellamor puede preguntarlo solo, al abrirse y de vez en cuando, a PubMed, Crossref y OpenAlex. Envía únicamente los DOI y PMID de lo que citas."
                    action={
                        <div className="vm-row">
                            <Button size="sm" busy={switchOn.busy} onClick={() => switchOn.run()}>
                                Comprobar automáticamente
                            </Button>
                            <Button size="sm" onClick={() => setIsLater(true)}>
                                Ahora no
                            </Button>
                        </div>
                    }
                />
            )}
        </>
    );
}
