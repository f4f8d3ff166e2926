import { useEffect } from "react";
import type { CaptureStatus, MarkerKind, SessionState } from "../../api/contracts";
import { rpc } from "../../api/rpc";
import { useShell } from "../../hooks/program";
import { queries } from "../../hooks/queries";
import { useAddress } from "../../hooks/useAddress";
import { useMethod } from "../../hooks/useMethod";

const live: SessionState[] = ["READY", "RECORDING", "PAUSED"];
const running: SessionState[] = ["RECORDING", "PAUSED"];

// The session that the studio shows: the one in its address, or else the one that is prepared or being recorded at
// this moment, whose id then joins the address.
export function useSession() {
    const address = useAddress("plato");
    const recording = useShell((state) => state.recording);
    const asked = address.get("sesion");
    // One that is still being prepared may come to nothing.
    const id = asked ?? (recording && recording.state !== "PREFLIGHT" ? recording.sessionId : null);
    const status = useMethod("capture.status", id ? { session_id: id } : null, { changes: ["session"] });

    const name = (session: string | null) => address.put({ sesion: session }, { replace: true });

    // What is known of it is shown at once; null leaves the last one.
    function follow(next: CaptureStatus | null) {
        const session = next?.session;
        if (session) queries.setQueryData(["capture.status", { session_id: session.id }], next);
        else queries.removeQueries({ queryKey: ["capture.status", { session_id: id }] });
        name(session?.id ?? null);
    }

    // One that was given up leaves nothing to show.
    const known = status.data?.session;
    const isGone = known === null || known?.state === "IDLE";
    // biome-ignore lint/correctness/useExhaustiveDependencies: the address changes with nothing else
    useEffect(() => {
        if (isGone && asked) name(null);
        if (known && !isGone && !asked) name(known.id);
    }, [known?.id, isGone, asked]);

    const session = (id && !isGone && known) || null;
    const state: SessionState = session?.state ?? (recording?.state === "PREFLIGHT" ? "PREFLIGHT" : "IDLE");
    return {
        session,
        state,
        isLive: live.includes(state),
        isRunning: running.includes(state),
        previews: status.data?.preview_streams ?? [],
        meters: status.data?.meters ?? null,
        isKnown: id ? !status.isPending : recording !== undefined,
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
