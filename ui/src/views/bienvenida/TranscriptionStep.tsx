import { type ReactNode, useState } from "react";
import type { TranscriptionMode } from "../../api/contracts";
import { type Result, rpc } from "../../api/rpc";
import { MissingCloudKey } from "../../features/ai/MissingCloudKey";
import { useLacksCloudKey } from "../../features/ai/providers";
import { DownloadState, downloadModel, type Model, useDownload } from "../../features/models/download";
import { isActive } from "../../hooks/jobs";
import { useShell } from "../../hooks/program";
import { useAction } from "../../hooks/useAction";
import { useMethod } from "../../hooks/useMethod";
import { Advice } from "../../kit/Advice";
import { Badge } from "../../kit/Badge";
import { Button } from "../../kit/Button";
import { Card } from "../../kit/Card";
import { formatSize } from "../../kit/format";
import { Loaded } from "../../kit/Loaded";
import { Notice } from "../../kit/Notice";
import { names } from "../../kit/names";
import { Terms } from "../../kit/Terms";
import { Checkbox } from "../../kit/Toggle";
import "./bienvenida.css";

const MEBIBYTE = 1024 * 1024;
const GIGABYTE = 1024 * MEBIBYTE;

type ModeStatus = Result<"analysis.transcription_mode">;

// Why the backend recommends it for this computer.
function reasonFor(id: string, memory: number, processors: number) {
    const computer = `Tu equipo tiene ${Math.round(memory / GIGABYTE)} GB de memoria y ${processors} núcleos`;
    if (id === "whisper-base")
        return `${computer}: un modelo ligero transcribe sin dejarlo sin memoria. Conviene revisar nombres de fármacos y cifras.`;
    if (id === "whisper-large-v3-turbo-q5")
        return `${computer}: puede con el modelo de mayor calidad del catálogo.`;
    return `${computer}: este modelo da buen español con un coste moderado.`;
}

type ModeProps = {
    status: ModeStatus | undefined;
    onChoose: (mode: TranscriptionMode) => void;
    busy: boolean;
};

function CloudOption({ status, onChoose, busy }: ModeProps) {
    const isMissing = status?.cloud.availability === "MISSING_REQUIREMENT";
    const lacksKey = useLacksCloudKey();
    return (
        <Card
            icon="send"
            title="Transcripción en la nube"
            aside={<Badge tone="accent">Recomendada</Badge>}
            isSelected={status?.mode === "cloud"}
        >
            <p>
                El audio de tus grabaciones se envía al servicio de Vellamor para transcribirlo: solo el
                audio, nunca el vídeo. No hace falta descargar ningún modelo, pero sí tener conexión.
            </p>
            {isMissing && !lacksKey && (
                <Notice
                    tone="warn"
                    title="La transcripción en la nube no está disponible ahora"
                    body={status.cloud.note}
                />
            )}
            {status?.mode === "cloud" && <MissingCloudKey />}
            {status?.mode === "cloud" && !isMissing && !lacksKey && (
                <Notice
                    tone="ok"
                    title="Es la opción activa"
                    body="Vellamor transcribirá en la nube. Si falla te avisará: nunca cambia de motor por su cuenta."
                />
            )}
            {status?.mode === "local" && (
                <div className="vm-row">
                    <Button busy={busy} onClick={() => onChoose("cloud")}>
                        Usar la transcripción en la nube
                    </Button>
                </div>
            )}
        </Card>
    );
}

function InstalledModel({ model, status, onChoose, busy }: ModeProps & { model: Model }) {
    return (
        <>
            <Notice
                tone="ok"
                title={`${model.label} ya está instalado`}
                body="Puedes transcribir sin conexión. En Ajustes › Transcripción puedes cambiar de modelo."
            />
            {status?.mode === "cloud" && (
                <div className="vm-row">
                    <Button busy={busy} onClick={() => onChoose("local")}>
                        Usar la transcripción en este equipo
                    </Button>
                </div>
            )}
            {status?.mode === "local" && <p>Es la opción activa: el audio se transcribe en este equipo.</p>}
        </>
    );
}

function InstallModel({ model }: { model: Model }) {
    const platform = useShell(({ boot }) => boot?.platform);
    const [agreed, setAgreed] = useState(false);
    const download = useDownload(model.id);
    const install = useAction(() => downloadModel(model.id));
    return (
        <>
            <p>
                Modelo recomendado: <strong>{model.label}</strong>.{" "}
                {platform && reasonFor(model.id, platform.ram_bytes, platform.cpu_cores)}
            </p>
            <Terms
                items={[
                    ["Descarga", formatSize(model.size_bytes)],
                    ["Memoria al transcribir", formatSize(model.ram_mib * MEBIBYTE)],
                    ["Origen", model.origin_host],
                ]}
            />
            <p className="muted">Licencia {model.license}</p>
            <DownloadState model={model} download={download} />
            {!(download && isActive(download)) && (
                <>
                    <Checkbox
                        label={`Autorizo a Vellamor a descargar ${model.label} (${formatSize(model.size_bytes)}) desde ${model.origin_host}. Antes de instalarlo se comprueba que ha llegado intacto.`}
                        checked={agreed}
                        onCheckedChange={setAgreed}
                    />
                    <div className="vm-row">
                        <Button
                            variant="primary"
                            icon="download"
                            disabled={!agreed}
                            busy={install.busy}
                            onClick={install.run}
                        >
                            {download?.state === "FAILED"
                                ? "Reintentar la instalación"
                                : `Instalar ${model.label}`}
                        </Button>
                    </div>
                </>
            )}
        </>
    );
}

function LocalOption({ models, ...mode }: ModeProps & { models: Model[] }) {
    const works = useMethod("analysis.status", {}, { changes: ["model", "ai_provider", "connection"] });
    const installed = models.find((model) => model.installed);
    const recommended = models.find((model) => model.recommended) ?? models[0];
    const lacksProgram = works.data?.worker_present === false;
    if (installed && !lacksProgram) return <InstalledModel model={installed} {...mode} />;
    return (
        <>
            {lacksProgram && (
                <Notice
                    tone="warn"
                    title="Falta el motor de transcripción en esta instalación"
                    body="Puedes descargar el modelo, pero no se usará hasta que el motor esté presente."
                />
            )}
            {!installed && <InstallModel model={recommended} />}
        </>
    );
}

function Footer({ isReady, onDone }: { isReady: boolean; onDone: () => void }): ReactNode {
    return (
        <div className={names("vm-row bienvenida-end", isReady && "bienvenida-end--ready")}>
            <p className="muted">
                <Advice>
                    {isReady
                        ? "Todo listo para transcribir."
                        : "Sin transcripción también puedes grabar y editar a mano. Puedes prepararla más tarde en Ajustes › Transcripción."}
                </Advice>
            </p>
            <Button variant={isReady ? "primary" : "secondary"} onClick={onDone}>
                {isReady ? "Continuar" : "Ahora no"}
            </Button>
        </div>
    );
}

// Lets a new user choose how his recordings become text, and installs what that needs.
export function TranscriptionStep({ onDone }: { onDone: () => void }) {
    const models = useMethod("analysis.models", {}, { changes: ["model"] });
    const status = useMethod(
        "analysis.transcription_mode",
        {},
        { changes: ["model", "ai_provider", "connection"] },
    );
    const choose = useAction(async (mode: TranscriptionMode) => {
        await rpc("analysis.transcription_mode_set", { mode });
        await status.refetch();
    });
    const lacksKey = useLacksCloudKey();
    const speechModels = models.data?.filter(({ purpose }) => purpose === "ASR") ?? [];
    const mode = { status: status.data, onChoose: choose.run, busy: choose.busy };
    const isReady =
        status.data?.mode === "cloud"
            ? status.data.cloud.availability !== "MISSING_REQUIREMENT" && !lacksKey
            : status.data?.local_ready === true;
    return (
        <section className="vm-stack bienvenida-step" aria-labelledby="transcripcion">
            <div>
                <h2 id="transcripcion">Cómo transcribir</h2>
                <p className="muted">
                    Para subtitular, cortar por frases y proponer clips, Vellamor necesita transcribir lo que
                    grabas. Elige cómo.
                </p>
            </div>
            <CloudOption {...mode} />
            <Card
                icon="cpu"
                title="Transcripción sin conexión"
                aside={<Badge tone="outline">Funciona sin conexión</Badge>}
                isSelected={status.data?.mode === "local"}
            >
                <Loaded from={models} label="Leyendo el catálogo de modelos…">
                    {() => <LocalOption models={speechModels} {...mode} />}
                </Loaded>
            </Card>
            <Footer isReady={isReady} onDone={onDone} />
        </section>
    );
}
