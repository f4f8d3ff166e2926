import type { RecordingSession, Track } from "../../api/contracts";
import { Checked } from "../../kit/Checked";
import { count, formatDuration, formatSize } from "../../kit/format";
import { Notice } from "../../kit/Notice";
import { Terms } from "../../kit/Terms";
import { trackKinds } from "../../labels/recording";
import { IncidentList } from "./Incidents";
import { useMissingFiles } from "./useMissingFiles";

function describe({ kind, segments, width, height }: Track) {
    if (kind === "CLICKS") return segments.length ? "registro de clics" : "sin clics";
    const size = width && height ? ` · ${width}×${height}` : "";
    return `${count(segments.length, "archivo", "archivos")}${size}`;
}

// What a finished recording consists of.
export function Result({ session }: { session: RecordingSession }) {
    const { tracks, markers, pauses, incidents } = session;
    const { missing, isLoading } = useMissingFiles(session.id);
    const size = tracks
        .flatMap(({ segments }) => segments)
        .reduce((sum, segment) => sum + segment.size_bytes, 0);
    const media = tracks.filter(({ kind }) => kind !== "CLICKS").length;
    const recovered = session.recovered ? " Esta sesión se recuperó tras una interrupción." : "";
    return (
        <div className="vm-stack">
            {missing ? (
                <Notice
                    tone="warn"
                    title={count(missing, "archivo de lo grabado no está", "archivos de lo grabado no están")}
                    body="Estaban al cerrar la sesión. Ahora no están en su carpeta, o no tienen su tamaño: no borres ninguna copia que tengas."
                />
            ) : isLoading ? null : incidents.length > 0 ? (
                <>
                    <Notice
                        tone="warn"
                        title="Sesión cerrada con incidentes"
                        body={`Lo grabado está comprobado. Esto es lo que pasó, y lo que puede faltar.${recovered}`}
                    />
                    <IncidentList incidents={incidents} pauses={pauses} />
                </>
            ) : (
                <Checked
                    title="Sesión cerrada y comprobada"
                    unseen={missing === undefined ? ["si los archivos siguen en su carpeta"] : []}
                    body={`No falta ni ha cambiado nada de lo grabado.${recovered}`}
                />
            )}
            <Terms
                items={[
                    ["Duración", formatDuration(session.duration_ns)],
                    ["Tamaño en disco", formatSize(size)],
                    ["Tomas buenas", markers.filter(({ kind }) => kind === "GOOD_TAKE").length],
                    ["Pausas", pauses.length],
                    ["Incidentes", incidents.length],
                ]}
            />
            <section>
                <h2>Pistas originales</h2>
                <Terms
                    items={tracks.map((track) => [
                        `${trackKinds[track.kind].label}${track.synthetic ? " · sintética" : ""}`,
                        describe(track),
                    ])}
                />
            </section>
            <p className="vm-field__hint">
                {count(media, "pista de medios", "pistas de medios")} en {session.root_dir}
            </p>
        </div>
    );
}
