import type { ReactNode } from "react";
import type { SessionOverview } from "../../api/contracts";
import { useCommands } from "../../hooks/commands";
import { type PlayerControl, usePlayer } from "../../kit/playerControl";
import { SplitPane } from "../../kit/SplitPane";
import { commands } from "./commands";
import { MissingCopies } from "./MissingCopies";
import { Playback } from "./Playback";
import { Processed, ProcessingPanel } from "./Processing";
import type { ProcessingState } from "./useProcessing";
import { useSkippedCuts } from "./useSkippedCuts";

type Props = {
    overview: SessionOverview;
    processing: ProcessingState;
    // Nothing but the processing is shown yet, and by the children.
    isWaiting: boolean;
    // Without light copies there is nothing to play.
    children: (player: PlayerControl | null) => ReactNode;
};

// What is read, with the recording beside it in sight.
export function Reading({ overview, processing, isWaiting, children }: Props) {
    const { derivatives, end_ns: end } = overview;
    const { isNew, isRunning } = processing;
    const player = usePlayer({ frameRate: 30 });
    const playable = derivatives?.preview ? player : null;
    const second = 1_000_000_000;
    useCommands(commands, {
        play: playable && (() => player.toggle()),
        back: playable && (() => player.step(-1)),
        forward: playable && (() => player.step(1)),
        farBack: playable && (() => player.seek(player.now - second)),
        farForward: playable && (() => player.seek(player.now + second)),
    });
    useSkippedCuts(playable, overview.session.id);
    return (
        <SplitPane
            name="montaje.grabacion"
            label="la grabación"
            side="right"
            size={424}
            min={280}
            isOpen={!isWaiting || playable !== null}
            pane={
                <aside className="montaje-recording" aria-label="Grabación">
                    {derivatives?.preview ? (
                        <Playback key={derivatives.built_at} copies={derivatives} end={end} player={player} />
                    ) : (
                        !(isNew || isRunning) && <MissingCopies processing={processing} />
                    )}
                    {isWaiting ? null : isNew || isRunning ? (
                        <ProcessingPanel processing={processing} />
                    ) : (
                        <Processed overview={overview} processing={processing} player={playable} />
                    )}
                </aside>
            }
        >
            {children(playable)}
        </SplitPane>
    );
}
