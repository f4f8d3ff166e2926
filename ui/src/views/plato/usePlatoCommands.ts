import { useCommands } from "../../hooks/commands";
import { notify } from "../../hooks/notify";
import { commands } from "./commands";
import type { PrompterSettings } from "./prompterSettings";
import type { Preparation } from "./usePreparation";
import type { Recording } from "./useRecording";
import type { Session } from "./useSession";
import type { Voice } from "./useVoice";

// What can be done now with the recording and the text that moves along.
export function usePlatoCommands(
    { state, isRunning }: Session,
    preparation: Preparation,
    recording: Recording,
    voice: Voice,
    settings: PrompterSettings,
    changeSettings: (part: Partial<PrompterSettings>) => void,
) {
    const { scripts, scroller, hasText } = recording;
    // Moved by hand, the text is followed from its new place.
    const jump = (blocks: 1 | -1) => () => {
        scroller.jump(blocks);
        voice.startAgain();
    };
    const size = (step: number) => () => changeSettings({ fontPx: settings.fontPx + step });
    const speed = (step: number) => () => changeSettings({ wpm: settings.wpm + step });
    return useCommands(commands, {
        start:
            state === "READY" && !preparation.prepare.busy && !preparation.isOutdated && recording.start.run,
        pause: isRunning && recording.pause.run,
        stop: isRunning && recording.stop.run,
        goodTake: isRunning && recording.goodTake.run,
        nextScript:
            scripts.queue.ids.length > 0 &&
            (() => (scripts.goOn ? scripts.goOn() : notify.info("No quedan más guiones en la cola."))),
        run: hasText && voice.word === null && recording.toggleReading,
        faster: speed(10),
        slower: speed(-10),
        back: hasText && jump(-1),
        forward: hasText && jump(1),
        // Nobody can read on from a text that turns around.
        mirror: state !== "RECORDING" && (() => changeSettings({ mirror: !settings.mirror })),
        larger: size(2),
        smaller: size(-2),
    });
}

export type PlatoCommands = ReturnType<typeof usePlatoCommands>;
