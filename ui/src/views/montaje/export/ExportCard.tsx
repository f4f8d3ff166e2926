import { useEffect, useState } from "react";
import { mediaUrl } from "../../../api/connection";
import type { DatumInFilm, ExportedFilm, ExportJob, ExportValidation, Job } from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { ShowFile } from "../../../features/files/ShowFile";
import { StatusChip } from "../../../features/review/StatusChip";
import { isActive } from "../../../hooks/jobs";
import { useAction } from "../../../hooks/useAction";
import { useJob } from "../../../hooks/useJob";
import { Advice } from "../../../kit/Advice";
import { Badge } from "../../../kit/Badge";
import { Button } from "../../../kit/Button";
import { Card } from "../../../kit/Card";
import { count, formatDate, formatDuration, formatSize, withCommas } from "../../../kit/format";
import { Icon } from "../../../kit/Icon";
import type { IconName } from "../../../kit/icons";
import { Player } from "../../../kit/Player";
import { Progress } from "../../../kit/Progress";
import { usePlayer } from "../../../kit/playerControl";
import { labelOf } from "../../../labels/codes";
import { privacyCategories } from "../../../labels/privacy";
import { type ExportState, fileName, stateOf } from "./exportState";

const MILLISECOND = 1_000_000;

const icons: Record<ExportState, IconName> = {
    running: "refresh",
    done: "check",
    incomplete: "triangle",
    failed: "triangle",
};

function Findings({ icon, texts }: { icon: IconName; texts: string[] }) {
    return texts.map((text) => (
        <li key={text} className="export-finding">
            <Icon name={icon} size={14} />
            {withCommas(text)}
        </li>
    ));
}

function Validation({ found }: { found: ExportValidation }) {
    const black = found.black_frame_ranges.length;
    const peak = found.max_true_peak_db;
    const duration = formatDuration(found.duration_ms * MILLISECOND, { tenths: true });
    const expected = formatDuration(found.expected_duration_ms * MILLISECOND, { tenths: true });
    return (
        <ul className="export-validation">
            <li>
                {found.width}×{found.height} · {found.fps.toFixed(2).replace(".", ",")} imágenes por segundo ·{" "}
                {formatSize(found.size_bytes)}
            </li>
            <li>
                Duración {duration} (esperada {expected})
            </li>
            <li>
                Imagen en negro:{" "}
                {black === 0 ? "ninguna de 0,4 s o más" : count(black, "momento", "momentos")}
                {peak !== null && ` · sonido hasta ${peak.toFixed(1).replace(".", ",")} dB`}
            </li>
            <Findings icon="octagon" texts={found.failures} />
            <Findings icon="triangle" texts={found.warnings} />
        </ul>
    );
}

function Running({ job }: { job: Job }) {
    const cancel = useAction(() => rpc("jobs.cancel", { id: job.id }));
    return (
        <div className="export-progress">
            <Progress
                label={`Progreso de ${job.title}`}
                value={job.state === "RUNNING" ? job.progress : null}
            />
            <Button size="sm" busy={cancel.busy} onClick={() => cancel.run()}>
                Cancelar
            </Button>
        </div>
    );
}

function Film({ path }: { path: string }) {
    const player = usePlayer({ frameRate: 30 });
    useEffect(() => player.play(), [player]);
    return <Player player={player} src={mediaUrl(path)} label={fileName(path)} />;
}

// Films are large, so one is loaded only when somebody wants to see it.
function File({ path }: { path: string }) {
    const [isOpen, setIsOpen] = useState(false);
    return (
        <>
            {isOpen && <Film path={path} />}
            <div className="vm-row">
                {!isOpen && (
                    <Button size="sm" icon="play" onClick={() => setIsOpen(true)}>
                        Ver el vídeo
                    </Button>
                )}
                <ShowFile path={path} />
            </div>
        </>
    );
}

// One that has not begun yet.
export function WaitingCard({ job }: { job: Job }) {
    return (
        <Card icon="clock" title={job.title} aside={<Badge>En cola</Badge>}>
            <p className="muted">{job.step || "Empezará cuando acaben otras tareas."}</p>
            <Running job={job} />
        </Card>
    );
}

const notes: Record<ExportState, string | null> = {
    running: "Creando el vídeo. No se da por listo hasta que se ha comprobado.",
    done: null,
    incomplete: "El vídeo está completo y validado, pero falta algo de lo que lo acompaña.",
    failed: "La exportación no terminó.",
};

// What was asked of the film itself goes on holding only while the file is there.
function FilmBadge({ film, isSearched }: { film: ExportedFilm; isSearched?: boolean }) {
    switch (film.privacy) {
        case "GONE":
            return <Badge tone="warn">El archivo no está en su sitio</Badge>;
        case "SHOWS_DATA":
            return <Badge tone="danger">Puede enseñar datos personales</Badge>;
        case "UNREAD":
            return isSearched ? (
                <Badge tone="info">Buscando datos personales</Badge>
            ) : (
                <Badge tone="warn">Sin buscar datos personales</Badge>
            );
        case "CLEAN":
            return <Badge tone="ok">Validado</Badge>;
    }
}

function describe({ category, range }: DatumInFilm) {
    const [from, to] = [range.start_ns, range.end_ns].map((at) => formatDuration(at, { tenths: true }));
    return `${labelOf(privacyCategories, category)} de ${from} a ${to}`;
}

type Props = {
    record: ExportJob;
    // What is known of its file, once that is known.
    film?: ExportedFilm;
    isSearched?: boolean;
};

export function ExportCard({ record, film, isSearched }: Props) {
    const job = useJob(record.completed ? null : record.job_id);
    const state = stateOf(record, job);
    const why = job?.error && [job.error.message, job.error.recovery].filter(Boolean).join(" ");
    const { validation, settings, output_file: file } = record;
    const isDraft = file && fileName(file).includes("-BORRADOR");
    return (
        <Card
            icon={icons[state]}
            title={file ? fileName(file) : `${settings.width}×${settings.height}`}
            aside={
                <>
                    {isDraft && <Badge tone="outline">Borrador de trabajo</Badge>}
                    {!isDraft && state === "done" && <Badge tone="accent">Versión final</Badge>}
                    {film && (state === "done" || (state === "incomplete" && film.privacy !== "CLEAN")) && (
                        <FilmBadge film={film} isSearched={isSearched} />
                    )}
                    {state === "running" && <Badge tone="info">{job?.step || "En curso"}</Badge>}
                    {state === "incomplete" && <Badge tone="warn">Incompleto</Badge>}
                    {state === "failed" && <Badge tone="danger">No válido: descartado</Badge>}
                </>
            }
            footer={
                <>
                    <span className="muted">Estado de revisión al exportar:</span>
                    <StatusChip status={record.review_status_at_export} />
                </>
            }
        >
            {validation && <Validation found={validation} />}
            {film && film.shown.length > 0 && (
                <ul className="export-validation">
                    <Findings icon="octagon" texts={[...new Set(film.shown.map(describe))]} />
                </ul>
            )}
            {notes[state] && film?.privacy !== "GONE" && <p className="muted">{notes[state]}</p>}
            {why && (
                <p>
                    <Advice>{why}</Advice>
                </p>
            )}
            {state === "running" && job && isActive(job) && <Running job={job} />}
            {validation && (
                <p className="export-small mono">
                    Huella {validation.sha256.slice(0, 16)}… · versión {record.edl_revision} de la edición ·{" "}
                    {formatDate(record.finished_at ?? record.created_at, { time: true })}
                </p>
            )}
            {file && film?.privacy !== "GONE" && <File path={file} />}
        </Card>
    );
}
