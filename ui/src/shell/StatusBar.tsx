import { useRef } from "react";
import { Link } from "react-router";
import { isInWebview } from "../api/connection";
import { findCloud, useProviderState, useProviders } from "../features/ai/providers";
import { activeJobs } from "../hooks/jobs";
import { setJobsOpen, useShell } from "../hooks/program";
import { Badge } from "../kit/Badge";
import { count } from "../kit/format";
import { Icon } from "../kit/Icon";
import { Progress } from "../kit/Progress";
import { addresses, viewAddress } from "../labels/addresses";
import { JobsPanel } from "./JobsPanel";
import "./status-bar.css";

function Recording() {
    const state = useShell(({ recording }) => recording?.state);
    if (state !== "RECORDING" && state !== "PAUSED") return null;
    const isPaused = state === "PAUSED";
    return (
        <Link
            className="status-recording"
            to={viewAddress("plato")}
            aria-label={isPaused ? "PAUSA de la grabación. Ir al Plató" : "REC, grabando. Ir al Plató"}
        >
            {isPaused ? "PAUSA" : "REC"}
        </Link>
    );
}

function jobsLabel(amount: number) {
    if (amount === 0) return "Sin tareas en curso";
    return amount === 1 ? "1 tarea en curso" : `${amount} tareas en curso`;
}

function Jobs() {
    const jobs = useShell((state) => state.jobs);
    const open = useShell((state) => state.jobsOpen);
    const failures = useShell((state) => state.unseenFailures.length);
    const button = useRef<HTMLButtonElement>(null);
    const active = activeJobs(jobs);
    const oldest = active[0];
    return (
        <>
            <button
                ref={button}
                type="button"
                className="status-item"
                aria-expanded={open}
                onClick={() => setJobsOpen(!open)}
            >
                <Icon name="layers" size={14} />
                {jobsLabel(active.length)}
                {failures > 0 && (
                    <Badge tone="danger" icon="triangle">
                        {count(failures, "tarea con error", "tareas con error")}
                    </Badge>
                )}
            </button>
            {oldest && (
                <span className="status-job">
                    <span>{oldest.step || oldest.title}</span>
                    <Progress
                        label={oldest.title}
                        value={oldest.state === "RUNNING" ? oldest.progress : null}
                    />
                </span>
            )}
            {open && <JobsPanel button={button} onClose={() => setJobsOpen(false)} />}
        </>
    );
}

// What stands between the user and the cloud, if anything does.
function Cloud() {
    const offlineMode = useShell((state) => state.offlineMode);
    const { data: providers } = useProviders();
    const state = useProviderState(findCloud(providers ?? []));
    if (!offlineMode && !providers) return null;
    return (
        <Link className="status-item" to={addresses.settings(offlineMode ? "privacidad" : "cloud")}>
            <Icon name={offlineMode ? "wifiOff" : "wifi"} size={14} />
            {offlineMode ? "Sin conexión" : `Vellamor Cloud: ${state.label.toLowerCase()}`}
        </Link>
    );
}

export function StatusBar() {
    const platform = useShell(({ boot }) => boot?.platform);
    return (
        <footer className="status">
            <Recording />
            <Jobs />
            <span className="status-gap" />
            <Cloud />
            {!isInWebview && <span className="status-item">Navegador de desarrollo · captura limitada</span>}
            {platform && (
                <span className="status-item mono">
                    v{platform.app_version} · {platform.os}
                </span>
            )}
        </footer>
    );
}
