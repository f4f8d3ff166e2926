import { useEffect, useState } from "react";
import type { CaptureStatus, MarkerKind, SessionState } from "../../api/contracts";
import { rpc } from "../../api/rpc";
import { queries } from "../../hooks/queries";
import { useMethod } from "../../hooks/useMethod";
import { useAddress } from "./address";

const live: SessionState[] = ["READY", "RECORDING", "PAUSED"];
const running: SessionState[] = ["RECORDING", "PAUSED"];

// The session that the studio shows: the one in its address, or else the one that is prepared or being recorded at
// this moment, whose id then joins the address.
export function useSession() {
    const address = useAddress();
    const id = address.get("sesion");
    const status = useMethod("capture.status", id ? { session_id: id } : null, { changes: ["session"] });
    const [hasAsked, setHasAsked] = useState(false);

    function follow(next: CaptureStatus | null) {
        const session = next?.session;
        if (session) queries.setQueryData(["capture.status", { session_id: session.id }], next);
        address.put("sesion", session?.id ?? null);
    }

    // One that was discarded leaves nothing to show.
    const isGone = status.data?.session === null;
    // biome-ignore lint/correctness/useExhaustiveDependencies: asked once for each address
    useEffect(() => {
        if (isGone) return follow(null);
        if (id) return;
        let isWanted = true;
        rpc("capture.status")
            .then((found) => isWanted && found.session && follow(found))
            .catch(() => {})
            .finally(() => setHasAsked(true));
        return () => {
            isWanted = false;
        };
    }, [id, isGone]);

    const session = (id && status.data?.session) || null;
    const state: SessionState = session?.state ?? "IDLE";
    return {
        session,
        state,
        isLive: live.includes(state),
        isRunning: running.includes(state),
        previews: status.data?.preview_streams ?? [],
        meters: status.data?.meters ?? null,
        isKnown: id ? status.data !== undefined : hasAsked,
        error: status.error,
        refetch: status.refetch,
        follow,
        mark: (kind: MarkerKind, label: string, script: string | null = null, scene: string | null = null) =>
            rpc("capture.marker", {
                session_id: session?.id ?? "",
                kind,
                label,
                script_id: script,
                scene_id: scene,
            }),
    };
}

export type Session = ReturnType<typeof useSession>;
