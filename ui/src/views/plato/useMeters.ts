import { useRef, useState } from "react";
import type { CaptureMeters } from "../../api/contracts";
import { useAppEvent } from "../../hooks/useAppEvent";
import type { Session } from "./useSession";

// They come several times a second, so only what shows them is drawn anew.
export function useMeters({ session, meters }: Session): CaptureMeters | null {
    const [latest, setLatest] = useState<CaptureMeters | null>(null);
    useAppEvent("CAPTURE_METERS", setLatest);
    return latest && latest.session_id === session?.id ? latest : meters;
}

// Whether nobody should speak yet, since there is no picture or the microphone has given nothing.
// For one that has gone, nobody waits.
export function isBeginning({ starting, track_health: tracks, audio_peak_db: peak }: CaptureMeters) {
    const isWaitedFor = tracks.some(
        ({ kind, health }) => kind === "MICROPHONE" && health !== "STALLED" && health !== "LOST",
    );
    return starting || (isWaitedFor && peak === null);
}

const QUIETEST_DB = -120;
const LONGEST_SILENCE = 3_000;

// Whether the microphone gives a signal in which nothing is heard at all. Even in a quiet room there is something.
export function useIsMuted(session: Session) {
    const since = useRef<number | null>(null);
    const [isMuted, setIsMuted] = useState(false);
    useAppEvent("CAPTURE_METERS", ({ session_id: id, audio_peak_db: peak, track_health: tracks }) => {
        const isSilent =
            id === session.session?.id &&
            peak !== null &&
            peak <= QUIETEST_DB &&
            tracks.some(({ kind, health }) => kind === "MICROPHONE" && health === "OK");
        since.current = isSilent ? (since.current ?? performance.now()) : null;
        setIsMuted(since.current !== null && performance.now() - since.current > LONGEST_SILENCE);
    });
    return isMuted;
}
