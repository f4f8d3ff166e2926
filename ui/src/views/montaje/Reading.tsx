import { type ReactNode, useContext } from "react";
import type { SessionOverview } from "../../api/contracts";
import { useCommands } from "../../hooks/commands";
import { type PlayerControl, usePlayer } from "../../kit/playerControl";
import { SplitPane } from "../../kit/SplitPane";
import { Pauses } from "./clock";
import { commands } from "./commands";
import { MissingCopies } from "./MissingCopies";
import { Playback } from "./Playback";
import { Processed, ProcessingPanel } from "./Processing";
import type { ProcessingState } from "./useProcessing";
import { useSkippedCuts } from "./useSkippedCuts";

// Of the light copies.
const FRAME_RATE = 30;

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
    const player = usePlayer({ frameRate: FRAME_RATE, pauses: useContext(Pauses) });
    const playable = derivatives?.preview ? player : null;
    useCommands(commands, {
        play: playable && (() => player.toggle()),
        back: playable && (() => player.step(-1)),
        forward: playable && (() => player.step(1)),
        farBack: playable && (() => player.step(-FRAME_RATE)),
        farForward: playable && (() => player.step(FRAME_RATE)),
        playBack: playable && (() => player.shuttle(-1)),
        stop: playable && (() => player.pause()),
        playOn: playable && (() => player.shuttle(1)),
        toStart: playable && (() => player.seek(0)),
        toEnd: playable && (() => player.seek(end)),
        process: !isRunning && !processing.away && (() => processing.start.run()),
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
