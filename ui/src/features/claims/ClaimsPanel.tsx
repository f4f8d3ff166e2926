import { useRef, useState } from "react";
import type { Claim, ClaimsToFind, EntityKind, TimeRange } from "../../api/contracts";
import { rpc } from "../../api/rpc";
import { notify } from "../../hooks/notify";
import { useAction } from "../../hooks/useAction";
import { useAppEvent } from "../../hooks/useAppEvent";
import { useKept } from "../../hooks/useKept";
import { Button } from "../../kit/Button";
import { Checked } from "../../kit/Checked";
import { count } from "../../kit/format";
import { Loaded } from "../../kit/Loaded";
import { oneStop } from "../../kit/listStops";
import { Empty } from "../../kit/Page";
import { Segmented } from "../../kit/Segmented";
import { tooltip } from "../../kit/Tooltip";
import { AddClaim } from "./AddClaim";
import { ChooseSources } from "./ChooseSources";
import { type ClaimScope, isConfirmed, useClaims, useUnsearched } from "./claims";
import { EndsApprovals } from "./EndsApprovals";
import { Entry, type Moment } from "./Entry";
import { Excluded } from "./Excluded";
import { ExcludeSeveral } from "./ExcludeSeveral";
import { Known } from "./Known";
import { useProposals } from "./proposals";
import "./claims.css";

// In which claims are looked for.
const searched: EntityKind[] = ["script", "transcript", "edl", "deck", "deck_link"];

type Props = {
    scope: ClaimScope;
    // When a film says what its recording has there. Without one, the recording's times are shown.
    momentOf?: (recorded: TimeRange) => Moment | null;
    // The claim that is open.
    open: string | null;
    onOpen: (id: string | null) => void;
};

// What a script or a piece claims, to be worked through: each sentence with what speaks for it and against it, until a
// person confirms it.
export function ClaimsPanel({ scope, momentOf = ({ start_ns: at }) => ({ at }), open, onOpen }: Props) {
    const claims = useClaims(scope);
    const proposals = useProposals(scope, claims.list.data);
    const [shown, setShown] = useKept<"all" | "open">("afirmaciones que se muestran", "all");
    const [dialog, setDialog] = useState<"add" | "propose" | "exclude" | null>(null);
    const [isSearched, setIsSearched] = useState(false);
    useAppEvent("ENTITY_CHANGED", ({ entity }) => {
        if (searched.includes(entity)) setIsSearched(false);
    });
    const unsearched = useUnsearched("piece_id" in scope ? scope.piece_id : null);
    const tally = useRef<HTMLParagraphElement>(null);
    // To which the user is led, wherever the focus is.
    const wanted = useRef<string>(null);
    const needsSomething = (claim: Claim) => !isConfirmed(claim) || proposals.of(claim).length > 0;

    // Nobody ends an approval by a click that only looks for something.
    const [toFind, setToFind] = useState<ClaimsToFind | null>(null);
    const lookFirst = useAction(async () => {
        const found = await rpc("evidence.claims_to_find", scope);
        if (found.approved.length > 0) setToFind(found);
        else await detect.run();
    });
    const detect = useAction(async () => {
        const known = new Set(claims.list.data?.map(({ id }) => id));
        const found = await rpc("evidence.claims_extract", scope);
        claims.replaceAll(found);
        setIsSearched(true);
        setToFind(null);
        const added = found.filter(({ id }) => !known.has(id)).length;
        notify.info(
            added > 0 ? count(added, "afirmación nueva", "afirmaciones nuevas") : "Ninguna afirmación nueva",
            unsearched.length > 0 ? `No se ha podido buscar en ${unsearched.join(" ni en ")}.` : undefined,
        );
    });

    function lead(id: string | null) {
        wanted.current = id;
        onOpen(id);
    }

    // The next one after it that needs something, from the top again after the last.
    function goOn(id: string) {
        const all = claims.list.data ?? [];
        const at = all.findIndex((claim) => claim.id === id);
        const next = [...all.slice(at + 1), ...all.slice(0, at)].find(needsSomething);
        if (!next) tally.current?.focus();
        lead(next?.id ?? null);
    }

    const detection = (variant?: "primary") => (
        <Button variant={variant} icon="search" busy={lookFirst.busy || detect.busy} onClick={lookFirst.run}>
            Detectar afirmaciones
        </Button>
    );
    const addition = (
        <Button icon="plus" onClick={() => setDialog("add")}>
            Añadir afirmación
        </Button>
    );

    function toolbar(all: Claim[]) {
        return (
            <>
                <p ref={tally} tabIndex={-1} role="status">
                    {all.filter(isConfirmed).length} de {count(all.length, "confirmada", "confirmadas")}
                </p>
                <Segmented
                    label="Afirmaciones que se muestran"
                    options={[
                        { value: "all", label: "Todas" },
                        { value: "open", label: `Pendientes (${all.filter(needsSomething).length})` },
                    ]}
                    value={shown}
                    onChange={setShown}
                />
                {detection()}
                {addition}
                {all.filter((claim) => !isConfirmed(claim)).length > 1 && (
                    <Button onClick={() => setDialog("exclude")}>Excluir varias…</Button>
                )}
                {proposals.status?.available && (
                    <Button
                        icon="book"
                        busy={proposals.isBusy}
                        {...tooltip(proposals.status.note)}
                        aria-description={proposals.status.note}
                        onClick={() => setDialog("propose")}
                    >
                        Proponer fuentes
                    </Button>
                )}
            </>
        );
    }

    function list(all: Claim[]) {
        // The one that is open stays in its place, whatever becomes of it.
        const visible =
            shown === "all" ? all : all.filter((claim) => claim.id === open || needsSomething(claim));
        if (visible.length === 0) return <p className="muted">Todas las afirmaciones están confirmadas.</p>;
        return (
            <ul ref={oneStop} aria-label="Afirmaciones">
                {visible.map((claim) => (
                    <Entry
                        key={claim.id}
                        claim={claim}
                        all={all}
                        proposals={proposals}
                        moment={claim.media_time_range && momentOf(claim.media_time_range)}
                        isOpen={claim.id === open}
                        wanted={wanted}
                        onToggle={() => onOpen(claim.id === open ? null : claim.id)}
                        onChange={claims.change}
                        onConfirmed={() => goOn(claim.id)}
                        onExcluded={() => {
                            goOn(claim.id);
                            claims.remove(claim.id);
                        }}
                    />
                ))}
            </ul>
        );
    }

    return (
        <div className="claims">
            <Loaded from={claims.list} label="Cargando las afirmaciones…">
                {(all) =>
                    all.length === 0 ? (
                        <>
                            {isSearched && (
                                <Checked
                                    title="No se ha detectado ninguna afirmación"
                                    unseen={unsearched}
                                    body="La búsqueda es automática y puede omitir frases."
                                />
                            )}
                            <Empty
                                icon="quote"
                                title="Todavía no hay afirmaciones"
                                body="Una afirmación es una frase que se puede comprobar: una cifra, un efecto, una recomendación. Vellamor las busca en el texto, y tú enlazas a cada una la fuente que la respalda y la confirmas."
                                action={
                                    <>
                                        {detection("primary")}
                                        {isSearched && addition}
                                    </>
                                }
                            />
                        </>
                    ) : (
                        <>
                            <div className="vm-row">{toolbar(all)}</div>
                            {"piece_id" in scope && (
                                <Known
                                    piece={scope.piece_id}
                                    onConfirmed={(confirmed) => {
                                        confirmed.forEach(claims.change);
                                        tally.current?.focus();
                                    }}
                                />
                            )}
                            {list(all)}
                        </>
                    )
                }
            </Loaded>
            <EndsApprovals
                found={toFind}
                busy={detect.busy}
                onConfirm={detect.run}
                onClose={() => setToFind(null)}
            />
            <Excluded scope={scope} onIncluded={claims.replaceAll} />
            {dialog === "add" && (
                <AddClaim
                    scope={scope}
                    onClose={() => setDialog(null)}
                    onAdded={(claim) => {
                        claims.add(claim);
                        lead(claim.id);
                    }}
                />
            )}
            {dialog === "exclude" && (
                <ExcludeSeveral
                    claims={claims.list.data ?? []}
                    onExcluded={(ids) => {
                        ids.forEach(claims.remove);
                        tally.current?.focus();
                    }}
                    onClose={() => setDialog(null)}
                />
            )}
            {dialog === "propose" && (
                <ChooseSources
                    claims={claims.list.data ?? []}
                    onAsk={proposals.ask}
                    onClose={() => setDialog(null)}
                />
            )}
        </div>
    );
}
