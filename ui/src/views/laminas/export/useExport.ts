import { useEffect, useRef, useState } from "react";
import type { ExportFinishResult } from "../../../api/contracts";
import { type RpcError, toRpcError } from "../../../api/rpc";
import { notify } from "../../../hooks/notify";
import { count } from "../../../kit/format";
import { beginning, type ExportOrder, exportDeck, type Progress } from "./run";

// Six of ten slides must not pass for a carousel.
export function unfinished({ folder, files }: Progress) {
    if (!folder) return "No se ha exportado nada.";
    if (files === 0) return `No hay ningún archivo en ${folder}.`;
    const what = count(files, "archivo", "archivos");
    return `En ${folder} hay ${what} de una exportación incompleta. No la publiques.`;
}

export type Stopped = {
    // Nothing when the user wanted it.
    error: RpcError | null;
    progress: Progress;
};

// One run after another. It ends with whoever shows it.
export function useExport() {
    const [progress, setProgress] = useState<Progress | null>(null);
    const [stopped, setStopped] = useState<Stopped | null>(null);
    const [result, setResult] = useState<ExportFinishResult | null>(null);
    const running = useRef<AbortController>(null);
    const isShown = useRef(true);
    useEffect(() => {
        isShown.current = true;
        return () => {
            isShown.current = false;
            running.current?.abort();
        };
    }, []);

    // The page draws the files, so they end with the window.
    const isRunning = progress !== null;
    useEffect(() => {
        if (!isRunning) return;
        const ask = (event: Event) =>
            (event as CustomEvent<string[]>).detail.push(
                "Se están exportando láminas. ¿Dejar la exportación a medias?",
            );
        window.addEventListener("vellamor://leaving", ask);
        return () => window.removeEventListener("vellamor://leaving", ask);
    }, [isRunning]);

    // Gives what stopped it.
    async function start(order: ExportOrder) {
        if (running.current) return null;
        const stop = new AbortController();
        running.current = stop;
        let last = beginning;
        // What the user sees changes with each step, and not with each file that arrives meanwhile.
        const tell = (now: Progress) => {
            if (now.step !== last.step) setProgress(now);
            last = now;
        };
        setStopped(null);
        setProgress(beginning);
        try {
            const done = await exportDeck(order, stop.signal, tell);
            const { draft, files } = done.manifest;
            notify.ok(
                draft ? "Borrador de láminas exportado" : "Láminas exportadas y verificadas",
                `${count(files.length, "archivo", "archivos")} en la carpeta del proyecto.`,
            );
            setResult(done);
            return null;
        } catch (failure) {
            const error = stop.signal.aborted ? null : toRpcError(failure);
            setStopped({ error, progress: last });
            if (!isShown.current && last.folder)
                notify.warn("La exportación de láminas no ha terminado", unfinished(last));
            return error;
        } finally {
            running.current = null;
            setProgress(null);
        }
    }

    return { start, cancel: () => running.current?.abort(), progress, stopped, result };
}
