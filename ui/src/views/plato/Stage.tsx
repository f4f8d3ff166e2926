import type { ReactNode } from "react";
import type { RecordingSession } from "../../api/contracts";
import { Badge } from "../../kit/Badge";
import { count, formatDuration } from "../../kit/format";
import { Icon } from "../../kit/Icon";
import { Empty } from "../../kit/Page";
import { Spinner } from "../../kit/Progress";
import { studioStates } from "../../labels/recording";
import { Preview } from "./Preview";
import { Silence } from "./Silence";
import { useMissingFiles } from "./useMissingFiles";
import type { Session } from "./useSession";

const steps = [
    "Elige un guion del estante, o graba improvisando con tus notas.",
    "Revisa cámara y micrófono a la derecha y pulsa «Comprobar y preparar».",
    "Cuando veas tu imagen y el nivel de audio, pulsa Grabar.",
];

function Pictures({ session, children }: { session: Session; children: ReactNode }) {
    const { previews } = session;
    const tracks = session.session?.tracks ?? [];
    const main = previews.find(({ kind }) => kind === "CAMERA") ?? previews[0];
    const second = previews.find((stream) => stream !== main);
    return (
        <div className="plato-pictures">
            {main ? (
                <Preview stream={main} className="plato-picture" />
            ) : (
                !children && (
                    <Empty
                        icon="mic"
                        title="Sesión solo de audio"
                        body="No hay cámara ni pantalla en esta sesión. Comprueba en los medidores que llega sonido."
                    />
                )
            )}
            {children}
            {second && <Preview stream={second} className="plato-picture plato-picture--second" />}
            <div className="plato-silence">
                <Silence session={session} />
            </div>
            <div className="plato-marks">
                {!tracks.some(({ kind }) => kind === "MICROPHONE" || kind === "SYSTEM_AUDIO") && (
                    <Badge tone="warn">Sin sonido</Badge>
                )}
                {tracks.some(({ synthetic }) => synthetic) && (
                    <Badge tone="warn">Fuente sintética de prueba: no es una grabación real</Badge>
                )}
            </div>
        </div>
    );
}

function Finished({ session: { id, duration_ns: duration, tracks } }: { session: RecordingSession }) {
    const media = tracks.filter(({ kind }) => kind !== "CLICKS");
    const filled = media.filter(({ segments }) => segments.length > 0);
    const recorded = `${formatDuration(duration)} grabados en ${count(filled.length, "pista", "pistas")}.`;
    // The side says what is missing.
    const isWhole = useMissingFiles(id).missing === 0 && filled.length === media.length;
    return (
        <Empty
            icon={isWhole ? "check" : "clapper"}
            title={isWhole ? "Sesión lista para montar" : "Sesión cerrada"}
            body={`${recorded} Los originales no se modificarán.`}
        />
    );
}

type Props = { session: Session; isPreparing: boolean; children: ReactNode };

// What the lens sees, with the teleprompter over it; before and after a recording, what to do next.
export function Stage({ session, isPreparing, children }: Props) {
    const { state } = session;
    if (!session.isKnown) return null;
    if (session.isLive) return <Pictures session={session}>{children}</Pictures>;
    if (isPreparing || state === "PREFLIGHT" || state === "FINALIZING")
        return (
            <div className="plato-waiting">
                <Spinner label={studioStates[state === "FINALIZING" ? state : "PREFLIGHT"]} />
            </div>
        );
    if (state === "READY_TO_EDIT" && session.session) return <Finished session={session.session} />;
    return (
        // biome-ignore lint/a11y/noNoninteractiveTabindex: in a small window it scrolls, with the keys too
        <section className="plato-begin" aria-label="Cómo se empieza" tabIndex={0}>
            <Icon name="camera" size={28} />
            <h2>Prepara la toma</h2>
            <ol>
                {steps.map((step) => (
                    <li key={step}>{step}</li>
                ))}
            </ol>
            <p className="muted">
                La grabación se guarda por tramos de 2 segundos: si algo falla, se recupera lo grabado.
            </p>
        </section>
    );
}
