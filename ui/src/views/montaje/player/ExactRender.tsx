import { useEffect, useEffectEvent, useRef, useState } from "react";
import { mediaUrl } from "../../../api/connection";
import type { EditDecisionList, Job, RenderedPreview, TimeRange } from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { activeJobs, isActive, waitForJob } from "../../../hooks/jobs";
import { shellStore, useShell } from "../../../hooks/program";
import { useAction } from "../../../hooks/useAction";
import { useJob } from "../../../hooks/useJob";
import { Button } from "../../../kit/Button";
import { Dialog } from "../../../kit/Dialog";
import { Notice } from "../../../kit/Notice";
import { Player } from "../../../kit/Player";
import { Progress } from "../../../kit/Progress";
import { usePlayer } from "../../../kit/playerControl";

const LENGTH = 5_000_000_000;

// The next seconds. So close to the end that there is nothing to see, the last ones.
export function comingSeconds(now: number, duration: number): TimeRange {
    const start = duration - now < LENGTH / 5 ? Math.max(0, duration - LENGTH) : now;
    return { start_ns: start, end_ns: Math.min(start + LENGTH, duration) };
}

// The backend answers with the job of an earlier request as long as that is under way. It shows another stretch or an
// older list, so it has to end first.
async function render(edl: EditDecisionList, range: TimeRange) {
    const earlier = activeJobs(shellStore.getState().jobs).filter(
        ({ subject }) => subject === `preview:${edl.id}`,
    );
    for (const { id } of earlier) {
        await rpc("jobs.cancel", { id }).catch(() => {});
        await waitForJob(id);
    }
    return rpc("media.preview_render", { edl, range });
}

function Result({ job, frameRate }: { job: Job; frameRate: number }) {
    const player = usePlayer({ frameRate });
    const { path } = job.result as RenderedPreview;
    useEffect(() => player.play(), [player]);
    // Each render of a piece has the name of the one before.
    return <Player player={player} src={`${mediaUrl(path)}&v=${job.id}`} label="Vista exacta" />;
}

// Heavy work waits for its turn, and all of it for a recording.
function waitingFor(job: Job | undefined, isRecording: boolean) {
    if (job?.state !== "QUEUED") return null;
    return isRecording
        ? "Espera a que termine la grabación. Empieza sola."
        : "Espera a que termine otra tarea. Empieza sola.";
}

type Props = { list: EditDecisionList; range: TimeRange; onClose: () => void };

// A stretch of the piece as an export will look and sound.
export function ExactRender({ list, range, onClose }: Props) {
    const [id, setId] = useState<string | null>(null);
    const job = useJob(id);
    const isRecording = useShell(({ recording }) => Boolean(recording));
    const isClosed = useRef(false);
    const start = useAction(
        async () => {
            setId(null);
            const { id } = await render(list, range);
            if (isClosed.current) await rpc("jobs.cancel", { id });
            else setId(id);
        },
        { quiet: true },
    );
    const error = start.error ?? job?.error;
    const begin = useEffectEvent(() => void start.run());
    const cancel = useEffectEvent(() => {
        if (id && (!job || isActive(job))) void rpc("jobs.cancel", { id }).catch(() => {});
    });
    useEffect(() => {
        isClosed.current = false;
        begin();
        return () => {
            isClosed.current = true;
            cancel();
        };
    }, []);

    return (
        <Dialog open wide title="Vista exacta del tramo" onClose={onClose}>
            {error ? (
                <Notice
                    tone="warn"
                    title={error.message}
                    recovery={error.recovery}
                    action={<Button onClick={() => void start.run()}>Reintentar</Button>}
                />
            ) : job?.state === "SUCCEEDED" ? (
                <Result key={job.id} job={job} frameRate={list.fps} />
            ) : (
                <>
                    <p role="status">{waitingFor(job, isRecording) ?? job?.step ?? "Preparando la vista…"}</p>
                    <Progress value={job?.progress} label="Vista exacta" />
                </>
            )}
        </Dialog>
    );
}
