import { useState } from "react";
import { rpc } from "../../api/rpc";
import { CLOUD } from "../../features/ai/providers";
import { FindingsPanel } from "../../features/privacy/FindingsPanel";
import { useShell } from "../../hooks/program";
import { useAction } from "../../hooks/useAction";
import { useAiRequest } from "../../hooks/useAiRequest";
import { Button } from "../../kit/Button";
import { Panel } from "../../kit/Page";

const plain =
    "La sal y la tensión: por qué importa lo que no se ve en el salero. Tres de cada cuatro gramos llegan en alimentos que no saben salados.";
const withPatient =
    "La paciente María Fernández López, con DNI 12345678Z y móvil 612 345 678, me preguntó si podía dejar la sal de golpe.";

const texts: Record<string, string> = {
    "Un texto corriente": plain,
    "Con datos de una paciente": withPatient,
    "Un texto largo": `${plain}\n\n`.repeat(400),
};

function Request() {
    const project = useShell(({ boot }) => boot?.default_project.id);
    const [answer, setAnswer] = useState<string>();
    const summary = useAiRequest(
        "resumen",
        (user: string) => rpc("dev.ai_prepare", { task: "SUMMARY", user, project_id: project }),
        (token) => rpc("dev.ai_run", { token }),
        { canAllowProject: true },
    );
    async function ask(text: string) {
        const response = await summary.run(text);
        if (response) setAnswer(response.text);
    }
    async function askOffline() {
        await rpc("egress.set_offline", { offline: true });
        await ask(plain);
        await rpc("egress.set_offline", { offline: false });
    }
    async function askWithoutKey() {
        await rpc("ai.key_delete", { provider_id: CLOUD });
        await ask(plain);
    }
    return (
        <div className="vm-stack">
            <div className="vm-row">
                {Object.entries(texts).map(([name, text]) => (
                    <Button key={name} disabled={summary.busy} onClick={() => ask(text)}>
                        {name}
                    </Button>
                ))}
                <Button disabled={summary.busy} onClick={askOffline}>
                    Sin conexión
                </Button>
                <Button disabled={summary.busy} onClick={askWithoutKey}>
                    Sin clave (la quita)
                </Button>
            </div>
            {answer && <p>Respuesta: {answer}</p>}
        </div>
    );
}
function Findings() {
    const subject = { subject_type: "kit", subject_id: "hallazgos" };
    const scan = useAction(() => rpc("privacy.scan_text", { ...subject, text: withPatient, persist: true }));
    return (
        <div className="vm-stack">
            <div className="vm-row">
                <Button busy={scan.busy} onClick={scan.run}>
                    Analizar un texto
                </Button>
            </div>
            <FindingsPanel {...subject} />
        </div>
    );
}

export function Ai() {
    return (
        <>
            <Panel
                title="Pedir algo a una IA"
                description="El texto se enseña antes de enviarlo, salvo que un permiso lo cubra."
            >
                <Request />
            </Panel>
            <Panel title="Datos personales encontrados">
                <Findings />
            </Panel>
        </>
    );
}
