import { useState } from "react";
import type { TextScanReport } from "../../api/contracts";
import { rpc } from "../../api/rpc";
import { useAction } from "../../hooks/useAction";
import { Button } from "../../kit/Button";
import { TextArea } from "../../kit/Field";
import { replaceTexts } from "../../kit/fieldSteps";
import { count } from "../../kit/format";
import { Panel } from "../../kit/Page";
import { privacyCategories, privacySeverities } from "../../labels/privacy";

const example =
    "La paciente María Fernández López, con DNI 12345678Z y móvil 612 345 678, preguntó por el ensayo de García et al. (2021), que halló un riesgo relativo de 0,82.";

function summary({ findings, critical_pending: critical }: TextScanReport) {
    const found = findings.length === 0 ? "Sin hallazgos" : count(findings.length, "hallazgo", "hallazgos");
    return critical > 0 ? `${found} · ${critical} te avisarían antes de un envío` : found;
}

function Report({ report }: { report: TextScanReport }) {
    return (
        <div className="vm-stack">
            <div>
                <h3>{summary(report)}</h3>
                <ul className="ajustes-findings">
                    {report.findings.map((finding) => (
                        <li key={finding.id}>
                            <strong>{privacySeverities[finding.severity]}</strong>
                            {` · ${privacyCategories[finding.category]} · `}
                            <span className="mono">{finding.excerpt_masked}</span>
                        </li>
                    ))}
                </ul>
            </div>
            <div>
                <h3>Texto redactado</h3>
                <pre className="ajustes-redacted">{report.redacted_text}</pre>
            </div>
            <p className="muted">{report.disclaimer}</p>
        </div>
    );
}

// Lets the user see what the detector recognises before relying on it.
export function Detector() {
    const [text, setText] = useState("");
    const [last, setLast] = useState<{ text: string; report: TextScanReport }>();
    const scan = useAction(async (text: string) => {
        const subject = { subject_type: "demo", subject_id: "ajustes" };
        setLast({ text, report: await rpc("privacy.scan_text", { ...subject, text, persist: false }) });
    });
    function showExample() {
        void replaceTexts(() => setText(example));
        void scan.run(example);
    }
    return (
        <Panel
            title="Probar el detector de datos de pacientes"
            description="Pega un texto ficticio para ver qué reconoce el detector antes de fiarte de él. Es el mismo que revisa cada texto antes de enviarlo a la nube; esta prueba no envía ni guarda nada."
        >
            <div className="vm-stack">
                <TextArea
                    label="Texto de prueba"
                    placeholder="Escribe o pega un texto ficticio…"
                    rows={3}
                    value={text}
                    onChange={(event) => setText(event.target.value)}
                />
                <div className="vm-row">
                    <Button
                        variant="primary"
                        busy={scan.busy}
                        disabled={!text.trim()}
                        onClick={() => scan.run(text)}
                    >
                        Analizar
                    </Button>
                    <Button disabled={scan.busy} onClick={showExample}>
                        Usar un ejemplo ficticio
                    </Button>
                </div>
                {/* A report says nothing about a text that was changed since. */}
                <div aria-live="polite">{last?.text === text && <Report report={last.report} />}</div>
            </div>
        </Panel>
    );
}
