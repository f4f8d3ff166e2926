import { useState } from "react";
import { Link } from "react-router";
import type { MissingOnDisk, PipelineStatus, SessionSummary } from "../../api/contracts";
import { useMethod } from "../../hooks/useMethod";
import { Badge } from "../../kit/Badge";
import { Button } from "../../kit/Button";
import { count, formatDuration } from "../../kit/format";
import { Panel } from "../../kit/Page";
import { addresses, viewAddress } from "../../labels/addresses";
import { sessionStateOf } from "../../labels/recording";
import type { BlockProps } from "./block";
import { Derived } from "./Derived";

// What is being done with a recording at this moment.
function runningStep({ running, steps }: PipelineStatus) {
    if (!running) return undefined;
    const step =
        steps.find(({ state }) => state === "RUNNING") ?? steps.find(({ state }) => state === "PENDING");
    return step?.label ?? "Procesando";
}

type RowProps = { session: SessionSummary; missing: MissingOnDisk; onDerive: () => void };

function Row({ session, missing, onDerive }: RowProps) {
    const pipeline = useMethod(
        "media.pipeline_status",
        { session_id: session.id },
        { changes: ["pipeline"] },
    );
    const facts = [
        session.has_transcript ? "con transcripción" : "sin transcripción",
        session.clip_candidates > 0 &&
            count(session.clip_candidates, "propuesta de clip", "propuestas de clip"),
        session.pieces > 0 && count(session.pieces, "pieza", "piezas"),
    ];
    return (
        <li className="vm-list__item">
            <div className="home-entry">
                <Link to={addresses.recording(session.id)}>{session.title}</Link>
                <p className="muted">
                    {formatDuration(session.duration_ns)} ·{" "}
                    {(pipeline.data && runningStep(pipeline.data)) ?? sessionStateOf(session, missing)} ·{" "}
                    {facts.filter(Boolean).join(" · ")}
                </p>
                {session.recovered && <Badge icon="history">Recuperada</Badge>}
                {session.synthetic && <Badge tone="outline">Fuente sintética de pruebas</Badge>}
            </div>
            <Button
                size="sm"
                variant="ghost"
                icon="layers"
                aria-label={`Piezas derivadas de «${session.title}»`}
                onClick={onDerive}
            >
                Piezas derivadas
            </Button>
        </li>
    );
}

export function Recordings({ home: { sessions, missing } }: BlockProps) {
    const [derived, setDerived] = useState<string | null>(null);
    return (
        <Panel
            title="Grabaciones recientes"
            flush
            actions={<Link to={viewAddress("montaje")}>Ir a Montaje</Link>}
        >
            {sessions.length === 0 && (
                <p className="home-empty">
                    Aquí verás tus grabaciones con el estado del montaje y las piezas que salen de cada una.
                </p>
            )}
            <ul className="vm-list">
                {sessions.map((session) => (
                    <Row
                        key={session.id}
                        session={session}
                        missing={missing}
                        onDerive={() => setDerived(session.id)}
                    />
                ))}
            </ul>
            {derived && <Derived session={derived} onClose={() => setDerived(null)} />}
        </Panel>
    );
}
