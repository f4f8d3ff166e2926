import { Link } from "react-router";
import type { SessionSummary } from "../../api/contracts";
import { useFirst } from "../../hooks/useFirst";
import { useMethod } from "../../hooks/useMethod";
import { ALL_LISTED } from "../../hooks/wholeLists";
import { buttonClass } from "../../kit/Button";
import { Loaded } from "../../kit/Loaded";
import { oneStop } from "../../kit/listStops";
import { Empty, Page } from "../../kit/Page";
import { viewAddress } from "../../labels/addresses";
import { ImportTalk } from "./ImportTalk";
import { RecordingCard } from "./RecordingCard";

// A take that gets another name stays in its place.
const newestFirst = (one: SessionSummary, other: SessionSummary) =>
    other.started_at.localeCompare(one.started_at);

// Each has a picture, which is made when it is asked for.
const FIRST = 60;

function Cards({ sessions }: { sessions: SessionSummary[] }) {
    const { shown, more } = useFirst("grabaciones", sessions.toSorted(newestFirst), FIRST);
    return (
        <>
            <div ref={oneStop} className="vm-cards">
                <h2 className="sr-only">Grabaciones</h2>
                {shown.map((session) => (
                    <RecordingCard key={session.id} session={session} />
                ))}
            </div>
            {more && <p className="montaje-more">{more}</p>}
        </>
    );
}

// What can be cut, for whoever comes without a recording.
export function Recordings() {
    const sessions = useMethod(
        "store.session_summaries",
        { limit: ALL_LISTED },
        { changes: ["session", "transcript", "clip_candidate", "piece"] },
    );
    return (
        <Page title="Montaje" description="Elige la grabación que quieres montar." actions={<ImportTalk />}>
            <Loaded from={sessions} label="Buscando grabaciones…">
                {(found) =>
                    found.length === 0 ? (
                        <Empty
                            icon="scissors"
                            title="Todavía no hay grabaciones"
                            body="Lo que grabes en el plató aparecerá aquí, listo para montar."
                            action={
                                <Link
                                    to={viewAddress("plato")}
                                    className={buttonClass({ variant: "primary" })}
                                >
                                    Ir al plató
                                </Link>
                            }
                        />
                    ) : (
                        <Cards sessions={found} />
                    )
                }
            </Loaded>
        </Page>
    );
}
