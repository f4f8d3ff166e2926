import { useState } from "react";
import type { DiagnosticsReport } from "../../api/contracts";
import { rpc } from "../../api/rpc";
import { notify } from "../../hooks/notify";
import { useAction } from "../../hooks/useAction";
import { Button } from "../../kit/Button";
import { count } from "../../kit/format";
import { Panel } from "../../kit/Page";
import { ScrollArea } from "../../kit/Table";

function masked(redactions: number) {
    if (redactions === 0) return "No había nada que ocultar.";
    return `${count(redactions, "dato se ha ocultado", "datos se han ocultado")} antes de mostrártelo.`;
}

// A report for whoever helps: the user reads it first, and sends it by hand.
export function Diagnostics() {
    const [report, setReport] = useState<DiagnosticsReport>();
    const generate = useAction(async () => setReport(await rpc("privacy.diagnostics")));
    const copy = useAction(async (text: string) => {
        await navigator.clipboard.writeText(text);
        notify.ok("Informe copiado");
    });
    const save = useAction(async () => {
        notify.ok("Informe guardado", await rpc("privacy.diagnostics_save"));
    });
    return (
        <Panel
            title="Informe de diagnóstico"
            description="Reúne versiones, recuentos y códigos de error para quien te ayude. No incluye títulos, textos, medios, claves ni nombres de archivo."
            actions={
                <Button
                    variant={report ? "secondary" : "primary"}
                    busy={generate.busy}
                    onClick={generate.run}
                >
                    Generar informe
                </Button>
            }
        >
            {report ? (
                <div className="vm-stack">
                    <p>{masked(report.redactions)} Léelo antes de compartirlo.</p>
                    <ScrollArea label="Texto del informe" maxHeight="30rem">
                        <pre className="ajustes-report">{report.text}</pre>
                    </ScrollArea>
                    <div className="vm-row">
                        <Button icon="copy" busy={copy.busy} onClick={() => copy.run(report.text)}>
                            Copiar
                        </Button>
                        <Button icon="save" busy={save.busy} onClick={save.run}>
                            Guardar en un archivo
                        </Button>
                    </div>
                </div>
            ) : (
                <p className="ajustes-note">
                    Vellamor no envía este informe a nadie. Genéralo, léelo y compártelo tú por donde
                    prefieras.
                </p>
            )}
        </Panel>
    );
}
