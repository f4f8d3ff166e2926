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
// Null until that is known.
export function useIsMuted(session: Session) {
    const since = useRef<number | null>(null);
    const [isMuted, setIsMuted] = useState<boolean | null>(null);
    useAppEvent("CAPTURE_METERS", ({ session_id: id, audio_peak_db: peak, track_health: tracks }) => {
        const isKnown =
            id === session.session?.id &&
            peak !== null &&
            tracks.some(({ kind, health }) => kind === "MICROPHONE" && health === "OK");
        const isSilent = isKnown && peak <= QUIETEST_DB;
        since.current = isSilent ? (since.current ?? performance.now()) : null;
        if (!isKnown) setIsMuted(null);
        else if (!isSilent) setIsMuted(false);
        else if (performance.now() - (since.current ?? 0) > LONGEST_SILENCE) setIsMuted(true);
    });
    return isMuted;
}
