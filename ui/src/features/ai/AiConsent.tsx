import { useEffect, useId, useRef, useState } from "react";
import type { AiRequestPreview, ConsentScope } from "../../api/contracts";
import { rpc } from "../../api/rpc";
import { type OpenAiRequest, scanPending, useOpenAiRequest } from "../../hooks/aiConsent";
import { useAction } from "../../hooks/useAction";
import { useMethod } from "../../hooks/useMethod";
import { Button } from "../../kit/Button";
import { Dialog, firstFocus } from "../../kit/Dialog";
import { count } from "../../kit/format";
import { Notice } from "../../kit/Notice";
import { say } from "../../kit/say";
import { Checkbox } from "../../kit/Toggle";
import { aiTiers } from "../../labels/ai";
import { labelOf } from "../../labels/codes";
import { FindingsPanel } from "../privacy/FindingsPanel";
import { isPending, useFindings } from "../privacy/findings";
import { Payload } from "./Payload";
import { useProviders } from "./providers";
import "./ai-consent.css";

// The name under which the user knows the destination, unless several share its host.
function useReceiver({ destination_host: host }: AiRequestPreview) {
    const { data: providers = [] } = useProviders();
    const known = providers.filter((provider) => provider.host === host);
    return known.length === 1 ? known[0].config.label : host;
}

// An upper estimate, in the currency in which the user has written the prices.
function costOf(cost: number) {
    if (cost > 0 && cost < 0.01) return "Menos de 0,01";
    return `Hasta ${cost.toLocaleString("es-ES", { maximumFractionDigits: 2 })}`;
}

function Facts({ preview }: { preview: AiRequestPreview }) {
    const facts = [
        ["Destino", preview.destination_host],
        ["Modelo", labelOf(aiTiers, preview.model)],
        ["Tamaño", count(preview.payload_chars, "carácter", "caracteres")],
    ];
    if (preview.estimated_cost !== null) facts.push(["Coste estimado", costOf(preview.estimated_cost)]);
    return (
        <dl className="ai-consent-facts">
            {facts.map(([name, fact]) => (
                <div key={name}>
                    <dt>{name}</dt>
                    <dd>{fact}</dd>
                </div>
            ))}
        </dl>
    );
}

const NOT_YET = "Todavía no se puede enviar";
const MARKED = "Se puede enviar, pero hay datos marcados que podrían ser de una persona.";

function ConsentDialog({ pending, answer, canAllowProject }: OpenAiRequest) {
    const { token } = pending;
    const subject = { subject_type: "ai_request", subject_id: token };
    const current = useMethod(
        "ai.pending_refresh",
        { token },
        { changes: ["connection", "ai_provider", "privacy_finding"], isFleeting: true },
    );
    const { preview } = current.data ?? pending;
    const receiver = useReceiver(preview);
    const [always, setAlways] = useState(false);
    const decline = useRef<HTMLButtonElement>(null);
    const reasonsId = useId();

    // What the user has declined meanwhile can't fail any more.
    async function unlessDeclined(work: Promise<unknown>) {
        try {
            await work;
        } catch (failure) {
            if (useOpenAiRequest.getState().request?.pending !== pending) return;
            void current.refetch();
            throw failure;
        }
    }
    async function authorize(scope: ConsentScope) {
        await rpc("ai.authorize", { token, scope });
        answer(true);
    }
    const allow = useAction(() => unlessDeclined(authorize(always ? "PROJECT" : "OPERATION")));
    const override = useAction(() =>
        unlessDeclined(rpc("ai.pending_override", { token }).then(() => authorize("OPERATION"))),
    );
    const mask = useAction(() =>
        unlessDeclined(
            rpc("ai.pending_redact", { token })
                .then(scanPending)
                .then(() => current.refetch())
                .then(() => decline.current?.focus()),
        ),
    );

    const canAct = !current.error && !allow.busy && !override.busy && !mask.busy;
    const hasPatientData = !preview.sendable && preview.critical_findings_pending > 0;
    const { data: findings = [] } = useFindings(subject);
    // What is only marked stands in nobody's way, and can be hidden all the same.
    const canHide = findings.some((finding) => isPending(finding) && finding.severity !== "LOW");
    const reasons = preview.sendable ? "" : preview.block_reasons.join(" ");
    // The title and the text below it are read first; why it can't go yet comes much later, or not at all.
    const warning = reasons ? `${NOT_YET}. ${reasons}` : canHide ? MARKED : "";
    const lastWarning = useRef("");
    useEffect(() => {
        lastWarning.current = warning;
        // What was just hidden may still stand among the findings.
        if (warning) say(() => lastWarning.current);
    }, [warning]);

    const hide = (
        <Button size="sm" busy={mask.busy} disabled={!canAct} onClick={mask.run}>
            Ocultar datos personales
        </Button>
    );
    return (
        <Dialog
            open
            wide
            title={`¿Enviar este texto a ${receiver}?`}
            onClose={() => answer(false)}
            footer={
                <>
                    {canAllowProject && (
                        <Checkbox
                            label="Autorizar siempre esta tarea en este proyecto"
                            checked={always}
                            disabled={!preview.sendable}
                            onCheckedChange={setAlways}
                        />
                    )}
                    <Button ref={decline} {...firstFocus} onClick={() => answer(false)}>
                        No enviar
                    </Button>
                    <Button
                        decides
                        variant="primary"
                        busy={allow.busy}
                        disabled={!preview.sendable || !canAct}
                        aria-describedby={reasons ? reasonsId : undefined}
                        onClick={allow.run}
                    >
                        Autorizar y enviar
                    </Button>
                </>
            }
        >
            <div className="ai-consent">
                <Payload text={preview.payload_text} subject={subject} />
                <div className="ai-consent-aside">
                    <Facts preview={preview} />
                    {current.error && (
                        <Notice tone="warn" title={current.error.message} recovery={current.error.recovery} />
                    )}
                    {!preview.sendable && (
                        <Notice
                            tone="warn"
                            title={NOT_YET}
                            body={
                                <span id={reasonsId}>
                                    {preview.block_reasons.map((reason) => (
                                        <span key={reason}>{reason}</span>
                                    ))}
                                </span>
                            }
                            action={
                                hasPatientData && (
                                    <>
                                        {hide}
                                        <Button
                                            size="sm"
                                            variant="danger"
                                            busy={override.busy}
                                            disabled={!canAct}
                                            onClick={override.run}
                                        >
                                            Enviar igualmente
                                        </Button>
                                    </>
                                )
                            }
                        />
                    )}
                    {canHide && !hasPatientData && <div>{hide}</div>}
                    <FindingsPanel {...subject} isExplained />
                </div>
            </div>
        </Dialog>
    );
}

// Asks the user about each text before an AI gets it. Shown once, for all features.
export function AiConsent() {
    const request = useOpenAiRequest((state) => state.request);
    return request && <ConsentDialog key={request.pending.token} {...request} />;
}
