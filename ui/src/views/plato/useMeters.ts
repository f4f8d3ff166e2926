import { useState } from "react";
import type { CaptureMeters } from "../../api/contracts";
import { useAppEvent } from "../../hooks/useAppEvent";
import type { Session } from "./useSession";

// They come several times a second, so only what shows them is drawn anew.
export function useMeters({ session, meters }: Session): CaptureMeters | null {
    const [latest, setLatest] = useState<CaptureMeters | null>(null);
    useAppEvent("CAPTURE_METERS", setLatest);
    return latest && latest.session_id === session?.id ? latest : meters;
}
