import { useEffect } from "react";
import { useAddress } from "../../../hooks/useAddress";
import { useMethod } from "../../../hooks/useMethod";
import { useScriptSummaries } from "../../../hooks/useScriptSummaries";
import { ALL_LISTED } from "../../../hooks/wholeLists";
import { Loaded } from "../../../kit/Loaded";
import { Empty } from "../../../kit/Page";
import { SplitPane } from "../../../kit/SplitPane";
import { Choice } from "./Choice";
import { Gone } from "./Gone";
import { PieceReview } from "./PieceReview";
import { ScriptReview } from "./ScriptReview";
import "./piezas.css";

// Leads to the piece or the script that a claim belongs to.
function FindClaim({ id }: { id: string }) {
    const claim = useMethod("store.claim", { id }, { changes: [] });
    const { put } = useAddress("revision");
    const { piece_id: piece, script_id: script } = claim.data ?? {};
    // biome-ignore lint/correctness/useExhaustiveDependencies: once it is known
    useEffect(() => {
        if (piece) put({ pieza: piece }, { replace: true });
        else if (script) put({ guion: script }, { replace: true });
    }, [piece, script]);
    if (claim.error?.isGone) return <Gone title="Esta afirmación ya no está" />;
    return (
        <Loaded from={claim} label="Buscando la afirmación…">
            {() => null}
        </Loaded>
    );
}

function Chosen() {
    const { get } = useAddress("revision");
    const [piece, script, claim] = [get("pieza"), get("guion"), get("afirmacion")];
    if (piece) return <PieceReview key={piece} id={piece} />;
    if (script) return <ScriptReview key={script} id={script} />;
    if (claim) return <FindClaim key={claim} id={claim} />;
    return (
        <Empty
            icon="shieldCheck"
            title="Elige una pieza o un guion"
            body="Verás sus afirmaciones con el semáforo de revisión, qué regla ha saltado en cada una y qué fuente la respalda."
        />
    );
}

export function Pieces() {
    const pieces = useMethod("store.pieces", { limit: ALL_LISTED }, { changes: ["piece"] });
    const scripts = useScriptSummaries();
    const lists = {
        data: pieces.data && scripts.data && { pieces: pieces.data, scripts: scripts.data },
        error: pieces.error ?? scripts.error,
        refetch: () => Promise.all([pieces.refetch(), scripts.refetch()]),
    };
    return (
        <Loaded from={lists} label="Cargando…">
            {(all) =>
                all.pieces.length + all.scripts.length === 0 ? (
                    <Empty
                        icon="shieldCheck"
                        title="Todavía no hay nada que revisar"
                        body="Cuando escribas un guion en Escritorio o prepares una pieza en Montaje, aparecerá aquí con sus afirmaciones. Mientras tanto puedes ir reuniendo fuentes en la pestaña «Fuentes»."
                    />
                ) : (
                    <SplitPane
                        name="revision-piezas"
                        label="la lista de piezas y guiones"
                        side="left"
                        size={300}
                        min={200}
                        max={600}
                        pane={<Choice {...all} />}
                    >
                        <Chosen />
                    </SplitPane>
                )
            }
        </Loaded>
    );
}
