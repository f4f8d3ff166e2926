import { Notice } from "../../kit/Notice";
import { trackKinds } from "../../labels/recording";
import { useIsMuted, useMeters } from "./useMeters";
import type { Session } from "./useSession";

// Stands where the speaker looks until the device is back.
export function Silence({ session }: { session: Session }) {
    const meters = useMeters(session);
    const isMuted = useIsMuted(session);
    const silent =
        meters?.track_health.filter(({ health }) => health === "STALLED" || health === "LOST") ?? [];
    const incidents = session.session?.incidents ?? [];
    return (
        <>
            {isMuted && (
                <Notice
                    tone="block"
                    title="El micrófono está en completo silencio"
                    body="Mira si está silenciado en el propio micrófono o en los ajustes de sonido del equipo."
                />
            )}
            {silent.map(({ track_id: id, kind }) => (
                <Notice
                    key={id}
                    tone="block"
                    title={`${trackKinds[kind].label}: no llega nada`}
                    body={
                        incidents.findLast((incident) => incident.track_id === id)?.outcome ??
                        "Comprueba que el dispositivo está encendido y conectado."
                    }
                />
            ))}
        </>
    );
}
