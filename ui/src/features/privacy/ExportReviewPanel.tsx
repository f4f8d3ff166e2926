import { useEffect } from "react";
import type {
    ExportPrivacyReview,
    ExportReviewFinding,
    ExportScanRow,
    UnreadExport,
} from "../../api/contracts";
import { rpc } from "../../api/rpc";
import { isActive } from "../../hooks/jobs";
import { useIsRecording, useShell, WAITS_FOR_RECORDING } from "../../hooks/program";
import { useAction } from "../../hooks/useAction";
import { useMethod } from "../../hooks/useMethod";
import { Button } from "../../kit/Button";
import { Checked } from "../../kit/Checked";
import { Disclosure } from "../../kit/Disclosure";
import { count, formatDate, formatDuration } from "../../kit/format";
import { Loaded } from "../../kit/Loaded";
import { Notice } from "../../kit/Notice";
import { Spinner } from "../../kit/Progress";
import { FindingList, foundBy } from "./FindingList";
import { seenTogether } from "./seenTogether";
import { useShownData } from "./shownData";

const fileName = (path: string) => path.replace(/^.*[/\\]/, "");

type Seen = Pick<ExportScanRow, "format" | "frame_width" | "frame_height" | "edl_revision">;

function formatOf({ format, frame_width: width, frame_height: height }: Seen) {
    return width && height ? `formato ${format} (${width}×${height})` : `formato ${format}`;
}

const revisionOf = ({ edl_revision: revision }: Seen) =>
    revision !== null && `revisión ${revision} del montaje`;

const joined = (parts: (string | false | null | undefined)[]) => parts.filter(Boolean).join(" · ");

function describe(item: ExportReviewFinding) {
    const { location, resolution_note: note } = item.finding;
    const time = (moment: number) => formatDuration(moment, { tenths: true });
    return joined([
        location.type === "FRAME"
            ? `En pantalla de ${time(location.range.start_ns)} a ${time(location.range.end_ns)}`
            : "En el vídeo exportado",
        item.format && formatOf(item),
        item.file && `visto en «${fileName(item.file)}»${item.draft ? " (borrador)" : ""}`,
        revisionOf(item),
        foundBy(item.finding),
        note && `Motivo: ${note}`,
    ]);
}

function scanLine(scan: ExportScanRow) {
    const { discounted_burned: burned } = scan;
    return joined([
        `Último reescaneo${scan.format ? ` en ${formatOf(scan)}` : ""}: «${fileName(scan.file)}»`,
        revisionOf(scan),
        count(scan.frames, "fotograma analizado", "fotogramas analizados"),
        burned > 0 &&
            `${count(burned, "lectura descontada", "lecturas descontadas")} por ser subtítulos, rótulos o citas del propio montaje (ya revisados como texto)`,
        scan.finished_at && formatDate(scan.finished_at, { time: true }),
    ]);
}

function reasonOf({ job }: UnreadExport) {
    switch (job?.state) {
        case undefined:
            return "Nunca se ha analizado.";
        case "CANCELLED":
            return "El análisis se canceló.";
        case "SUCCEEDED":
            return "Ya no consta lo que encontró el análisis.";
        case "INTERRUPTED":
            return "El programa se cerró antes de terminar el análisis.";
        default:
            return job?.error ? `El análisis falló: ${job.error.message}` : "El análisis no terminó.";
    }
}

// What nobody has looked through may show anything.
function Unread({ piece, exports }: { piece: string; exports: UnreadExport[] }) {
    const scan = useAction(({ file, job }: UnreadExport) =>
        job && job.state !== "SUCCEEDED"
            ? rpc("jobs.retry", { id: job.id })
            : rpc("privacy.scan_export_start", { piece_id: piece, file }),
    );
    return (
        <Notice
            tone="warn"
            role="status"
            title={count(exports.length, "vídeo exportado sin analizar", "vídeos exportados sin analizar")}
            body={
                <ul className="findings-unread">
                    {exports.map((entry) => (
                        <li key={entry.file}>
                            <span>
                                «{fileName(entry.file)}»: {reasonOf(entry)}
                            </span>
                            <Button size="sm" busy={scan.busy} onClick={() => scan.run(entry)}>
                                Analizar ahora
                            </Button>
                        </li>
                    ))}
                </ul>
            }
            recovery="Hasta que se analice, no se sabe si enseña datos personales."
        />
    );
}

function Outcome({ review }: { review: ExportPrivacyReview }) {
    const { pending, critical_pending: critical, last_scan: last, unread } = review;
    const revealing = review.films.filter(({ privacy }) => privacy === "SHOWS_DATA");
    if (pending > 0)
        return (
            <Notice
                tone={critical > 0 ? "block" : "warn"}
                role="status"
                title={`El reescaneo ha encontrado ${count(pending, "posible dato personal", "posibles datos personales")} en pantalla`}
                body={`El reescaneo no cambia tu firma de revisión. Decide cada aviso para poder exportar la versión final${critical > 0 ? "; los críticos bloquean también el borrador" : ""}.`}
            />
        );
    if (revealing.length > 0)
        return (
            <Notice
                tone="warn"
                role="status"
                title={`Nada por decidir, pero ${count(revealing.length, "vídeo exportado puede", "vídeos exportados pueden")} enseñar datos personales`}
                body={`${revealing.map(({ file }) => `«${fileName(file)}»`).join(", ")}. Lo que tapas o cortas en el montaje no cambia los vídeos ya hechos.`}
                recovery={`No ${revealing.length === 1 ? "lo" : "los"} difundas: usa un vídeo exportado después.`}
            />
        );
    if (unread.length > 0) return null;
    if (last)
        return (
            <Checked
                title="Sin avisos pendientes del reescaneo"
                unseen={[]}
                body={`El análisis es automático y muestrea un fotograma cada ${(last.every_ms / 1000).toLocaleString("es-ES")} s: no garantiza el anonimato. Mira el vídeo completo antes de difundirlo.`}
            />
        );
    if (review.scanning) return null;
    return (
        <p className="muted">
            Cada exportación se reescanea en este equipo para buscar datos personales visibles en pantalla.
            Aún no hay ningún reescaneo de esta pieza.
        </p>
    );
}

function Review({ review, onMask }: { review: ExportPrivacyReview; onMask: Props["onMask"] }) {
    const { findings, last_scans: scans, pending } = review;
    const waiting = review.unread.filter(({ job }) => !job || !isActive(job));
    const items = new Map(findings.map((item) => [item.finding, item]));
    const formats = new Set(findings.map(({ format }) => format));
    const isRecording = useIsRecording();
    const shown = useShownData(review.piece_id);
    return (
        <>
            {review.scanning && (
                <Spinner
                    label={
                        isRecording
                            ? `${WAITS_FOR_RECORDING}. Después se buscarán datos personales en el último archivo exportado.`
                            : "Buscando datos personales en el último archivo exportado (en este equipo). Puedes seguir trabajando: el resultado aparecerá aquí y no cambia tu firma de revisión."
                    }
                />
            )}
            <Outcome review={review} />
            {waiting.length > 0 && <Unread piece={review.piece_id} exports={waiting} />}
            {findings.length > 0 && (
                // What is decided leaves the room to the exports that come below, once somebody comes back.
                <Disclosure
                    isWanted={pending > 0}
                    summary={
                        count(findings.length, "aviso", "avisos") +
                        (pending === 0 ? ", ya decididos o tapados" : "")
                    }
                >
                    <FindingList
                        label="Avisos del reescaneo"
                        findings={[...items.keys()]}
                        canAcceptRisk
                        scope="esta pieza"
                        describe={(finding) => describe(items.get(finding) as ExportReviewFinding)}
                        whyNoMask={shown.whyCovered}
                        onMask={(chosen) => {
                            const wanted = chosen.map((finding) => items.get(finding) as ExportReviewFinding);
                            const [first, ...others] = wanted;
                            return onMask(others.length > 0 ? wanted : seenTogether(first, findings));
                        }}
                    />
                </Disclosure>
            )}
            {review.pending > 0 && (
                <p className="findings-disclaimer">
                    «Enmascarar en el montaje» añade una máscara que sigue al dato, también en los momentos
                    cercanos en que el reescaneo no lo ha leído; como cambia el montaje, tendrás que
                    comprobarla en el editor y volver a firmar la revisión. «No es un dato personal» se
                    recuerda para los próximos análisis. «Asumir el riesgo» exige un motivo y vale solo para
                    esta pieza.
                </p>
            )}
            {review.pending > 0 && formats.size > 1 && (
                <p className="findings-disclaimer">
                    Los avisos van por formato: el mismo dato visto en dos formatos son dos avisos. La máscara
                    se pone sobre la imagen grabada y la acompaña en todos; aun así, cada formato se reescanea
                    al exportarlo.
                </p>
            )}
            {scans.map((scan) => (
                <p key={scan.id} className="findings-disclaimer">
                    {scanLine(scan)}
                </p>
            ))}
        </>
    );
}

// Every change of a scan may change the review.
function useScanStates() {
    return useShell(({ jobs }) =>
        Object.values(jobs)
            .filter(({ kind }) => kind === "privacy.scan_export")
            .map(({ id, state }) => `${id} ${state}`)
            .join(),
    );
}

type Props = {
    pieceId: string;
    // Hides in the edit what was found in one place.
    onMask: (items: ExportReviewFinding[]) => Promise<unknown>;
};

// What is seen of patients in the exported videos of a piece.
export function ExportReviewPanel({ pieceId, onMask }: Props) {
    const review = useMethod(
        "privacy.export_review",
        { piece_id: pieceId },
        { changes: ["privacy_finding", "export", "edl"] },
    );
    const states = useScanStates();
    // biome-ignore lint/correctness/useExhaustiveDependencies: the states say when there is something new
    useEffect(() => void review.refetch(), [states]);
    return (
        <section className="findings" aria-labelledby="reescaneo-titulo">
            <h3 id="reescaneo-titulo">Reescaneo de privacidad del vídeo exportado</h3>
            <Loaded from={review} label="Consultando el reescaneo…">
                {(found) => <Review review={found} onMask={onMask} />}
            </Loaded>
        </section>
    );
}
