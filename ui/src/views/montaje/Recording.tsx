import type { SessionOverview } from "../../api/contracts";
import { useCommands } from "../../hooks/commands";
import { useMethod } from "../../hooks/useMethod";
import { Badge } from "../../kit/Badge";
import { formatDuration } from "../../kit/format";
import { Loaded } from "../../kit/Loaded";
import { Empty, Page } from "../../kit/Page";
import { usePlayer } from "../../kit/playerControl";
import { Workspace } from "../../kit/Workspace";
import { sessionStates } from "../../labels/labels";
import { commands } from "./commands";
import { Damage } from "./Damage";
import { Playback } from "./Playback";
import { Processing } from "./Processing";
import { useProcessing } from "./useProcessing";
import "./montaje.css";

function Opened({ overview }: { overview: SessionOverview }) {
    const { session, derivatives, ingest, end_ns: end } = overview;
    const player = usePlayer({ frameRate: 30 });
    const processing = useProcessing(overview);
    const canPlay = Boolean(derivatives?.preview);
    useCommands(commands, {
        play: canPlay && (() => player.toggle()),
        back: canPlay && (() => player.step(-1)),
        forward: canPlay && (() => player.step(1)),
        farBack: canPlay && (() => player.step(-30)),
        farForward: canPlay && (() => player.step(30)),
        process: !processing.isRunning && processing.start.run,
    });
    return (
        <Workspace
            title={session.title}
            state={
                <>
                    <Badge>{sessionStates[session.state]}</Badge>
                    <span className="muted mono">{formatDuration(end)}</span>
                </>
            }
        >
            <div className="montaje">
                {derivatives?.preview ? (
                    <Playback key={derivatives.built_at} copies={derivatives} end={end} player={player} />
                ) : (
                    <div className="montaje__none">
                        <Empty
                            icon="clapper"
                            title={
                                processing.isRunning
                                    ? "Preparando la grabación"
                                    : "Aún no se puede reproducir"
                            }
                            body={
                                processing.isRunning
                                    ? "Podrás verla aquí en cuanto estén sus copias ligeras. Mientras tanto puedes trabajar en otra cosa."
                                    : "Procesa la sesión para comprobar los originales y crear las copias ligeras con las que se monta."
                            }
                        />
                    </div>
                )}
                <aside aria-label="Procesado">
                    <Processing overview={overview} {...processing} />
                    {ingest && !processing.isRunning && (
                        <Damage report={ingest} session={session} player={canPlay ? player : null} />
                    )}
                </aside>
            </div>
        </Workspace>
    );
}

export function Recording({ id }: { id: string }) {
    const overview = useMethod(
        "media.session_overview",
        { session_id: id },
        { changes: ["session", "pipeline", "transcript", "clip_candidate", "piece"] },
    );
    if (overview.data) return <Opened overview={overview.data} />;
    return (
        <Page title="Montaje">
            <Loaded from={overview} label="Abriendo la grabación…">
                {() => null}
            </Loaded>
        </Page>
    );
}
