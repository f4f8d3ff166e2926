import { count, formatDuration, formatSize } from "../../kit/format";
import { Icon } from "../../kit/Icon";
import { LevelMeter } from "../../kit/LevelMeter";
import { trackHealths, trackKinds } from "../../labels/recording";
import { Light } from "./Light";
import { useIsMuted, useMeters } from "./useMeters";
import type { Session } from "./useSession";

const DAY_AND_A_HALF = 129_600;

function timeLeft(seconds: number | null) {
    if (seconds === null) return "";
    const minutes = Math.floor(seconds / 60);
    const hours = Math.floor(minutes / 60);
    const text = hours ? `${hours} h ${minutes % 60} min` : `${minutes} min`;
    return ` · ≈ ${seconds > DAY_AND_A_HALF ? "más de un día" : text} de grabación`;
}

export function Elapsed({ session }: { session: Session }) {
    const meters = useMeters(session);
    const elapsed = session.isLive ? meters?.elapsed_ns : undefined;
    return (
        <time className="plato-time mono" role="timer" aria-label="Tiempo grabado">
            {formatDuration(elapsed ?? session.session?.duration_ns ?? 0)}
        </time>
    );
}

export function Meters({ session }: { session: Session }) {
    const meters = useMeters(session);
    const isMuted = useIsMuted(session);
    if (!session.isLive || !meters)
        return <div className="plato-meters muted">Los medidores aparecerán al preparar la grabación.</div>;
    const { audio_peak_db: peak, audio_rms_db: level, video_fps: fps, frames_dropped: dropped } = meters;
    const free = meters.disk_free_bytes;
    const hasSound = meters.track_health.some(({ kind }) => kind === "MICROPHONE" || kind === "SYSTEM_AUDIO");
    // While nothing comes, nothing is counted as lost, and neither is what an interruption took.
    const isWhole =
        session.session?.incidents.length === 0 && meters.track_health.every(({ health }) => health === "OK");
    const camera = session.previews.find(({ kind }) => kind === "CAMERA");
    return (
        <div className="plato-meters">
            {hasSound && (
                <LevelMeter
                    label="Nivel de audio"
                    level={level}
                    peak={peak}
                    isClipping={meters.audio_clipping}
                />
            )}
            <ul>
                {camera && <Light stream={camera.stream_id} />}
                {fps !== null && (
                    <li data-warn={dropped > 0 || undefined}>
                        {Math.round(fps)} fps
                        {dropped > 0
                            ? ` · ${count(dropped, "fotograma perdido", "fotogramas perdidos")}`
                            : isWhole && " · sin fotogramas perdidos"}
                    </li>
                )}
                <li>
                    <Icon name="disk" size={14} />
                    {free < 0 ? "espacio desconocido" : `${formatSize(free)} libres`}
                    {timeLeft(meters.disk_seconds_left)}
                </li>
                {meters.track_health.map(({ track_id: id, kind, health }) => (
                    <li key={id} data-warn={health !== "OK" || undefined}>
                        <Icon name={trackKinds[kind].icon} size={14} />
                        {trackKinds[kind].label} ·{" "}
                        {kind === "MICROPHONE" && health === "OK" && isMuted
                            ? "en silencio"
                            : trackHealths[health]}
                    </li>
                ))}
            </ul>
        </div>
    );
}
