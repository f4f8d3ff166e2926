import { Link, useNavigate } from "react-router";
import { ALL_LISTED, useMethod } from "../../hooks/useMethod";
import { Badge } from "../../kit/Badge";
import { buttonClass } from "../../kit/Button";
import { Card } from "../../kit/Card";
import { formatDate, formatDuration } from "../../kit/format";
import { Loaded } from "../../kit/Loaded";
import { Empty, Page } from "../../kit/Page";
import { addresses, viewAddress } from "../../labels/addresses";
import { sessionStates } from "../../labels/recording";
import { ImportTalk } from "./ImportTalk";

// What can be cut, for whoever comes without a recording.
export function Recordings() {
    const navigate = useNavigate();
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
                        <div className="vm-cards">
                            <h2 className="sr-only">Grabaciones</h2>
                            {found.map(({ id, title, state, started_at, duration_ns }) => (
                                <Card
                                    key={id}
                                    icon="camera"
                                    title={title}
                                    onOpen={() =>
                                        // One that hasn't ended goes on in the studio.
                                        navigate(
                                            state === "READY_TO_EDIT"
                                                ? addresses.recording(id)
                                                : addresses.runningRecording(id),
                                        )
                                    }
                                    footer={<Badge>{sessionStates[state]}</Badge>}
                                >
                                    <p className="muted">
                                        {formatDate(started_at, { time: true })} ·{" "}
                                        {formatDuration(duration_ns)}
                                    </p>
                                </Card>
                            ))}
                        </div>
                    )
                }
            </Loaded>
        </Page>
    );
}
