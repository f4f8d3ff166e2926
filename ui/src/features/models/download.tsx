import type { Job } from "../../api/contracts";
import { type Result, rpc } from "../../api/rpc";
import { byCreation, isActive } from "../../hooks/jobs";
import { shellStore, useShell } from "../../hooks/program";
import { useAction } from "../../hooks/useAction";
import { Button } from "../../kit/Button";
import { Notice } from "../../kit/Notice";
import { Progress } from "../../kit/Progress";
import "./models.css";

export type Model = Result<"analysis.models">[number];

// The last time that somebody wanted the model, which may be over.
export function useDownload(id: string): Job | undefined {
    return useShell(({ jobs }) =>
        Object.values(jobs)
            .filter(({ kind, subject }) => kind === "analysis.model_download" && subject === `model:${id}`)
            .sort(byCreation)
            .at(-1),
    );
}

// Only once the user has agreed. The row shows it at once, before the first event comes; an event that was faster than
// the answer knows more.
export async function downloadModel(id: string) {
    const job = await rpc("analysis.model_download", { id, consent: true });
    shellStore.setState(({ jobs }) => ({ jobs: { [job.id]: job, ...jobs } }));
}

// How far a download has come or why it ended, and nothing without one.
export function DownloadState({ model, download }: { model: Model; download: Job | undefined }) {
    const cancel = useAction((id: string) => rpc("jobs.cancel", { id }));
    if (download && isActive(download)) {
        const { state, progress, step } = download;
        const isRunning = state === "RUNNING";
        return (
            <div className="vm-row models-download">
                <Progress label={`Descarga de ${model.label}`} value={isRunning ? progress : undefined} />
                <span className="mono">
                    {isRunning
                        ? `${step || "Descargando"}… ${Math.round((progress ?? 0) * 100)} %`
                        : "En cola…"}
                </span>
                <Button size="sm" busy={cancel.busy} onClick={() => cancel.run(download.id)}>
                    Cancelar descarga
                </Button>
            </div>
        );
    }
    if (download?.state !== "FAILED" || model.installed) return null;
    return (
        <Notice
            tone="warn"
            title={download.error?.message ?? "La descarga no se ha completado"}
            recovery={download.error?.recovery ?? "Comprueba la conexión y vuelve a intentarlo."}
        />
    );
}
