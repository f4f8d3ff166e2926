import type { AnalysisStatus, Availability, Capability } from "../../api/contracts";
import { rpc } from "../../api/rpc";
import { MissingCloudKey } from "../../features/ai/MissingCloudKey";
import { notify } from "../../hooks/notify";
import { useAction } from "../../hooks/useAction";
import { useMethod } from "../../hooks/useMethod";
import { Badge } from "../../kit/Badge";
import { Choices } from "../../kit/Choices";
import { Icon } from "../../kit/Icon";
import type { IconName } from "../../kit/icons";
import { Loaded } from "../../kit/Loaded";
import { Notice } from "../../kit/Notice";
import { Panel } from "../../kit/Page";
import { ModelRows } from "./Models";
import { VocabularyEditor } from "./Vocabulary";

const modes = [
    {
        value: "cloud",
        label: "Transcripción en la nube (recomendada)",
        description:
            "El audio de tus grabaciones se envía al servicio de Vellamor para transcribirlo. Solo se envía el audio, nunca el vídeo. Necesita conexión.",
    },
    {
        value: "local",
        label: "En este equipo (sin conexión)",
        description:
            "Transcribe con un modelo Whisper descargado en este equipo. No necesita conexión; es más lenta y depende de la potencia del equipo.",
    },
] as const;

type Mode = (typeof modes)[number]["value"];

const chosen: Record<Mode | "none", [title: string, body: string]> = {
    cloud: [
        "Transcripción en la nube activada",
        "A partir de ahora el audio se envía al servicio de Vellamor para transcribirlo.",
    ],
    local: [
        "Transcripción en este equipo activada",
        "A partir de ahora el audio se transcribe en este equipo.",
    ],
    none: [
        "El audio ya no se envía para transcribirlo",
        "Para transcribir en este equipo te falta descargar un modelo.",
    ],
};

// Texts that send the user to this section mean its lists of models.
const hereBelow = (note: string) => note.replace("en Ajustes › Transcripción", "más abajo");

function CloudNotes({ cloud, host }: { cloud: Capability; host: string }) {
    return (
        <>
            {cloud.availability === "MISSING_REQUIREMENT" && (
                <Notice
                    tone="warn"
                    title="La transcripción en la nube no está disponible ahora"
                    body={cloud.note}
                />
            )}
            <MissingCloudKey />
            <p className="muted">
                Destino del audio: <span className="mono">{host}</span>. Se sube por tramos cortos (un minuto
                como máximo). El servicio devuelve los tiempos por frase; los tiempos por palabra los estima
                la aplicación y pueden desviarse.
            </p>
            <p className="muted">
                Si la nube falla, Vellamor te avisa: nunca cambia por su cuenta a la transcripción en este
                equipo.
            </p>
        </>
    );
}

const useMode = () =>
    useMethod("analysis.transcription_mode", {}, { changes: ["model", "ai_provider", "connection"] });

function ModeChooser() {
    const status = useMode();
    const choose = useAction(async (mode: Mode) => {
        const { local_ready: isReady } = await rpc("analysis.transcription_mode_set", { mode });
        await status.refetch();
        notify.ok(...chosen[mode === "local" && !isReady ? "none" : mode]);
    });
    return (
        <Panel title="Motor de transcripción">
            <Loaded from={status} label="Leyendo el motor de transcripción…">
                {({ mode, cloud, local, local_ready: isReady, cloud_host: host }) => (
                    <div className="vm-stack">
                        <Choices
                            legend="Cómo se transcriben tus grabaciones"
                            choices={[...modes]}
                            value={mode}
                            disabled={choose.busy}
                            onChange={choose.run}
                        />
                        {mode === "cloud" && <CloudNotes cloud={cloud} host={host} />}
                        {mode === "local" && isReady && <p className="muted">{local.note}</p>}
                        {mode === "local" && !isReady && (
                            <Notice
                                tone="warn"
                                title="Falta un modelo para transcribir en este equipo"
                                body={hereBelow(local.note)}
                            />
                        )}
                    </div>
                )}
            </Loaded>
        </Panel>
    );
}

const availabilities: Record<Availability, string> = {
    AVAILABLE: "Disponible",
    DEGRADED: "Con limitaciones",
    UNTESTED: "Sin probar con un micrófono real",
    MISSING_REQUIREMENT: "Falta un requisito",
    UNSUPPORTED: "No disponible",
    EXPERIMENTAL: "Experimental",
};

function badgeText({ id, availability }: Capability) {
    return id === "asr.cloud" && availability === "UNTESTED"
        ? "Sin probar con el servicio real"
        : availabilities[availability];
}

function iconOf(availability: Availability): IconName {
    if (availability === "AVAILABLE") return "check";
    return availability === "UNSUPPORTED" ? "minus" : "info";
}

function WhatWorks({ status }: { status: AnalysisStatus }) {
    const { asr_cloud, asr, prompter, vad, diarization } = status;
    const chosen = useMode().data?.mode === "cloud" ? asr_cloud : asr;
    // What the chosen one lacks stands beside the choice.
    const isTold = (capability: Capability) =>
        capability === chosen && capability.availability === "MISSING_REQUIREMENT";
    return (
        <Panel title="Qué funciona ahora">
            <ul className="ajustes-capabilities">
                {[asr_cloud, asr, prompter, vad, diarization].map((capability) => (
                    <li key={capability.id} data-available={capability.availability === "AVAILABLE"}>
                        <Icon name={iconOf(capability.availability)} />
                        <div>
                            <div className="vm-row">
                                <strong>{capability.label}</strong>
                                <Badge tone={capability.availability === "AVAILABLE" ? "accent" : "outline"}>
                                    {badgeText(capability)}
                                </Badge>
                            </div>
                            {!isTold(capability) && <p className="muted">{hereBelow(capability.note)}</p>}
                        </div>
                    </li>
                ))}
            </ul>
            <p className="muted">
                Sin modelos descargados siguen funcionando la grabación, el corte manual, la detección de
                silencios, la de muletillas y repeticiones en lo ya transcrito y la exportación. La
                transcripción sin conexión y el teleprompter por voz necesitan un modelo descargado. Con la
                transcripción en la nube, el audio de la grabación se envía al servicio de Vellamor.
            </p>
        </Panel>
    );
}

export function Transcription() {
    const status = useMethod("analysis.status", {}, { changes: ["model", "ai_provider", "connection"] });
    const models = useMethod("analysis.models", {}, { changes: ["model"] });
    return (
        <>
            <ModeChooser />
            <Loaded from={status} label="Comprobando qué funciona…">
                {(known) => <WhatWorks status={known} />}
            </Loaded>
            <Loaded from={models} label="Leyendo modelos instalados…">
                {(rows) => (
                    <>
                        <Panel flush title="Modelos para transcribir en este equipo (Whisper)">
                            {status.data?.worker_present === false && (
                                <Notice
                                    tone="warn"
                                    title="Falta el motor de transcripción en esta instalación"
                                    body="Puedes descargar modelos, pero no se usarán hasta que vuelvas a instalar Vellamor."
                                />
                            )}
                            <ModelRows models={rows.filter(({ purpose }) => purpose === "ASR")} />
                        </Panel>
                        <Panel flush title="Detección de voz más fina">
                            <ModelRows models={rows.filter(({ purpose }) => purpose === "VAD")} />
                        </Panel>
                    </>
                )}
            </Loaded>
            <VocabularyEditor />
        </>
    );
}
