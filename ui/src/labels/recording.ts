import type { MissingOnDisk, SessionState, SessionSummary, TrackHealth, TrackKind } from "../api/contracts";
import type { IconName } from "../kit/icons";

export const trackKinds: Record<TrackKind, { label: string; icon: IconName }> = {
    CAMERA: { label: "Cámara", icon: "camera" },
    SCREEN: { label: "Pantalla", icon: "monitor" },
    MICROPHONE: { label: "Micrófono", icon: "mic" },
    SYSTEM_AUDIO: { label: "Audio del sistema", icon: "volume" },
    CLICKS: { label: "Clics", icon: "cursor" },
};

export const trackHealths: Record<TrackHealth, string> = {
    OK: "recibiendo",
    DEGRADED: "con problemas",
    STALLED: "sin datos recientes",
    LOST: "sin señal",
    STOPPED: "detenida",
};

// As the studio tells the user what is happening at this moment; lists of sessions have shorter names.
export const studioStates: Record<SessionState, string> = {
    IDLE: "Sin preparar",
    PREFLIGHT: "Comprobando…",
    READY: "Lista para grabar",
    RECORDING: "Grabando",
    PAUSED: "En pausa",
    FINALIZING: "Cerrando y comprobando la sesión…",
    RECOVERABLE: "Interrumpida: se puede recuperar",
    READY_TO_EDIT: "Cerrada",
    FAILED: "Sin nada que montar",
};

export const sessionStates: Record<SessionState, string> = {
    IDLE: "Sin iniciar",
    PREFLIGHT: "Preparando",
    READY: "Lista para grabar",
    RECORDING: "Grabando",
    PAUSED: "En pausa",
    FINALIZING: "Finalizando",
    RECOVERABLE: "Recuperable",
    READY_TO_EDIT: "Lista para montar",
    FAILED: "Con error",
};

// A recording is ready only with all its files.
export function sessionStateOf(
    { id, state }: Pick<SessionSummary, "id" | "state">,
    { away, incomplete }: MissingOnDisk,
) {
    if (state === "READY_TO_EDIT" && away.includes(id)) return "No está en disco ahora";
    if (state === "READY_TO_EDIT" && incomplete.includes(id)) return "Le faltan archivos en disco";
    return sessionStates[state];
}
