import type { ComponentProps } from "react";
import type { ExportScanSummary, Job, PrivacyFinding, SessionOverview, Track } from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { FindingList } from "../../../features/privacy/FindingList";
import { useFindings } from "../../../features/privacy/findings";
import { useShownData } from "../../../features/privacy/shownData";
import { isActive } from "../../../hooks/jobs";
import { useIsRecording, WAITS_FOR_RECORDING } from "../../../hooks/program";
import { useAction } from "../../../hooks/useAction";
import { useJob } from "../../../hooks/useJob";
import { useMethod } from "../../../hooks/useMethod";
import { Button } from "../../../kit/Button";
import { Icon } from "../../../kit/Icon";
import { Loaded } from "../../../kit/Loaded";
import { Progress } from "../../../kit/Progress";
import { trackKinds } from "../../../labels/recording";
import { maskFindings } from "../editing/maskFindings";
import type { InspectorProps } from "./props";

function stateOf(scan: Job | undefined, found: number, isRecording: boolean) {
    if (scan && isActive(scan)) return isRecording ? WAITS_FOR_RECORDING : (scan.step ?? "Buscando…");
    // What was not read to its end may show anything.
    if (scan?.state !== "SUCCEEDED") {
        const state =
            found > 0
                ? "La última búsqueda no ha terminado, y lo que ves es de una anterior"
                : "Sin analizar";
        return scan?.error ? `${state}: ${scan.error.message}` : state;
    }
    const { note } = scan.result as ExportScanSummary;
    return found > 0 ? note : `No se han detectado datos personales. ${note}`;
}

type Actions = Pick<ComponentProps<typeof FindingList>, "onMask" | "wayTo" | "whyNoMask">;
type TrackProps = { overview: SessionOverview; track: Track; findings: PrivacyFinding[]; actions: Actions };

function SearchedTrack({ overview, track, findings, actions }: TrackProps) {
    const session_id = overview.session.id;
    const subject = `session:${session_id}:${track.id}`;
    const scans = useMethod("jobs.list", { subject, limit: 1 }, { changes: ["privacy_finding"] });
    const stored = scans.data?.[0];
    const scan = useJob(stored?.id ?? null) ?? stored;
    const start = useAction(async () => {
        await rpc("privacy.scan_frames_start", { session_id, track_id: track.id });
        await scans.refetch();
    });
    const cancel = useAction(async (id: string) => rpc("jobs.cancel", { id }));
    const { label, icon } = trackKinds[track.kind];
    const state = stateOf(scan, findings.length, useIsRecording());
    const isRunning = scan !== undefined && isActive(scan);
    return (
        <li>
            <h4 className="inspector__track">
                <Icon name={icon} size={14} />
                {label}
            </h4>
            <Loaded from={scans} label="Consultando el análisis…">
                {() => (
                    <>
                        {state && <p role="status">{state}</p>}
                        {isRunning && <Progress label={`Búsqueda en ${label}`} value={scan.progress} />}
                        {isRunning ? (
                            <Button
                                key="cancel"
                                size="sm"
                                busy={cancel.busy}
                                onClick={() => cancel.run(scan.id)}
                            >
                                Cancelar
                            </Button>
                        ) : (
                            <Button key="start" size="sm" icon="search" busy={start.busy} onClick={start.run}>
                                {scan?.state === "SUCCEEDED" ? "Buscar de nuevo" : "Buscar"}
                            </Button>
                        )}
                    </>
                )}
            </Loaded>
            <FindingList
                label={`Datos vistos en ${label}`}
                findings={findings}
                canAcceptRisk
                scope="esta grabación"
                {...actions}
            />
        </li>
    );
}

// What the recorded pictures show of patients, to be hidden before anything is exported.
export function PatientData({ open, overview, player }: InspectorProps) {
    const { session } = overview;
    const subject = { subject_type: "session_frames", subject_id: session.id };
    const found = useFindings(subject);
    const shown = useShownData(open.list.piece_id);
    const actions: Actions = {
        whyNoMask: shown.whyCovered,
        async onMask(findings) {
            const [first] = await maskFindings(
                open,
                session,
                findings.length > 1 ? "Máscaras de privacidad" : "Máscara de privacidad",
                subject,
                findings.map(({ id }) => id),
            );
            player.seek(first.timeline.start_ns);
        },
        wayTo(finding) {
            const { open: left, times } = shown.of(finding) ?? { open: [], times: [] };
            const [first] = [...left, ...times];
            return first ? () => player.seek(first.start_ns) : null;
        },
    };
    const tracks = session.tracks.filter(({ kind }) => kind === "CAMERA" || kind === "SCREEN");
    return (
        <section className="inspector__data" aria-labelledby="datos-titulo">
            <h3 id="datos-titulo">Buscar datos personales en la imagen</h3>
            <p className="muted">
                Se busca en este equipo, en un fotograma por segundo. Puedes seguir trabajando.
            </p>
            <Loaded from={found} label="Cargando hallazgos…">
                {(findings) => (
                    <ul>
                        {tracks.map((track) => (
                            <SearchedTrack
                                key={track.id}
                                overview={overview}
                                track={track}
                                findings={findings.filter(
                                    ({ location }) =>
                                        location.type === "FRAME" && location.track_id === track.id,
                                )}
                                actions={actions}
                            />
                        ))}
                    </ul>
                )}
            </Loaded>
        </section>
    );
}
