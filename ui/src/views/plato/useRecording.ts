import { useState } from "react";
import { rpc } from "../../api/rpc";
import { notify } from "../../hooks/notify";
import { useAction } from "../../hooks/useAction";
import { useAppEvent } from "../../hooks/useAppEvent";
import { formatDuration } from "../../kit/format";
import { tellStopped } from "./notices";
import { sceneName } from "./readableText";
import { movingText } from "./readingPlace";
import { Scroller } from "./Scroller";
import { isBeginning } from "./useMeters";
import { useScripts } from "./useScripts";
import type { Session } from "./useSession";

// The text stays where it is while the user looks at another view.
const scroller = new Scroller();

const ignore = () => {};

// The recording itself, with the text that moves along.
export function useRecording(
    session: Session,
    { onStart, onStop }: { onStart: () => void; onStop: () => void },
) {
    const { state, mark } = session;
    const id = session.session?.id ?? "";
    // By its name, so that the next text doesn't move by itself.
    const [moving, setMoving] = useState(movingText);
    const [scene, setScene] = useState(scroller.scene);
    // Whoever reads along before there is picture and sound would be missing in the recording.
    const [hasBegun, setHasBegun] = useState(false);
    useAppEvent("CAPTURE_METERS", (meters) => {
        if (meters.session_id === id) setHasBegun(!isBeginning(meters));
    });

    const nameOf = (script?: string) => `${id} ${script}`;

    function announce(script: { id: string; title: string } | null) {
        if (script) mark("SCRIPT_CHANGE", script.title, script.id).catch(ignore);
        else mark("IMPROVISATION", "Improvisación").catch(ignore);
    }

    const scripts = useScripts(session.session, session.isRunning, (script) => {
        setScene(0);
        setMoving(script && state === "RECORDING" ? nameOf(script.id) : null);
        if (session.isRunning) announce(script);
    });
    const { script, text } = scripts;
    const hasText = session.isLive && Boolean(text?.wordCount);

    const textName = nameOf(script?.id);
    const isReading = moving === textName && hasText;
    const isWaiting = state === "RECORDING" && !hasBegun;
    const startReading = () => setMoving(script && textName);
    const stopReading = () => setMoving(null);

    function readAnew() {
        if (scroller.hasEnded) scroller.rewind();
        startReading();
    }

    const start = useAction(async () => {
        setHasBegun(false);
        await rpc("capture.start", { session_id: id });
        announce(script);
        scripts.noteRead();
        onStart();
        await session.refetch();
        readAnew();
    });

    const pause = useAction(async () => {
        if (state === "RECORDING") {
            stopReading();
            await rpc("capture.pause", { session_id: id });
            await session.refetch();
        } else {
            setHasBegun(false);
            await rpc("capture.resume", { session_id: id });
            await session.refetch();
            startReading();
        }
    });

    const stop = useAction(async () => {
        stopReading();
        const stopped = await rpc("capture.stop", { session_id: id });
        onStop();
        tellStopped(stopped);
        await session.refetch();
    });

    const goodTake = useAction(async () => {
        const sceneId = text?.scenes[scene]?.id;
        const marker = await mark("GOOD_TAKE", "Toma buena", script?.id, sceneId);
        // The time that the user sees, without the pauses.
        const { data } = await session.refetch();
        notify.ok(`${marker.label} · ${formatDuration(data?.meters?.elapsed_ns ?? marker.at_ns)}`);
    });

    function enterScene(next: number) {
        setScene(next);
        if (state !== "RECORDING" || !text || text.scenes.length < 2) return;
        const sceneId = text.scenes[next]?.id;
        // After a reload the text comes back to it.
        const last = session.session?.markers.findLast(({ kind }) => kind === "SCENE_START");
        if (last?.scene_id !== sceneId)
            mark("SCENE_START", sceneName(text, next), script?.id, sceneId).catch(ignore);
    }

    return {
        scripts,
        scroller,
        sceneNotes: text?.scenes[scene]?.notes,
        hasText,
        textName,
        isReading,
        isMoving: isReading && !isWaiting,
        toggleReading() {
            if (!isReading) return readAnew();
            // Who doesn't want to wait needs no second try.
            if (isWaiting) setHasBegun(true);
            else stopReading();
        },
        startReading,
        stopReading,
        enterScene,
        start,
        pause,
        stop,
        goodTake,
    };
}

export type Recording = ReturnType<typeof useRecording>;
