import { type SyntheticEvent, useState } from "react";
import type {
    FindingLocation,
    FindingResolution,
    PrivacyFinding,
    PrivacySeverity,
} from "../../api/contracts";
import { rpc } from "../../api/rpc";
import { useAction } from "../../hooks/useAction";
import { useFirst } from "../../hooks/useFirst";
import { Button } from "../../kit/Button";
import { Input } from "../../kit/Field";
import { takeFocus } from "../../kit/focus";
import { formatDuration } from "../../kit/format";
import { Icon } from "../../kit/Icon";
import type { IconName } from "../../kit/icons";
import { oneStop } from "../../kit/listStops";
import { labelOf } from "../../labels/codes";
import {
    findingDetectors,
    findingResolutions,
    privacyCategories,
    privacySeverities,
} from "../../labels/privacy";
import { isPending } from "./findings";
import "./findings.css";

const icons: Record<PrivacySeverity, IconName> = { CRITICAL: "octagon", MEDIUM: "eye", LOW: "info" };

function placeOf(location: FindingLocation) {
    if (location.type === "TEXT") return `Texto, caracteres ${location.char_start + 1}–${location.char_end}`;
    if (location.type === "PICTURE") return "En el texto de una imagen";
    const { start_ns: start, end_ns: end } = location.range;
    const tenths = location.type === "FRAME";
    const where = tenths ? "En pantalla" : "Transcripción";
    return `${where}, ${formatDuration(start, { tenths })}–${formatDuration(end, { tenths })}`;
}

export const foundBy = ({ detector }: PrivacyFinding) =>
    `detectado por ${labelOf(findingDetectors, detector)}`;

function detailsOf(finding: PrivacyFinding, place = placeOf(finding.location)) {
    const { confidence, resolution_note: note } = finding;
    return [place, foundBy(finding), `confianza ${Math.round(confidence * 100)} %`, note && `Motivo: ${note}`]
        .filter(Boolean)
        .join(" · ");
}

// What was pressed may go once this is decided; the first button of the entry stays.
function keepFocus() {
    const entry = document.activeElement?.closest(".findings-list > li");
    entry?.querySelector<HTMLElement>(".vm-row button")?.focus();
}

type RiskFormProps = { scope: string; busy: boolean; onSubmit: (note: string) => void };

function RiskForm({ scope, busy, onSubmit }: RiskFormProps) {
    const [note, setNote] = useState("");
    function submit(event: SyntheticEvent) {
        event.preventDefault();
        onSubmit(note);
    }
    return (
        <form className="findings-risk" onSubmit={submit}>
            <Input
                label="Motivo por el que asumes el riesgo"
                hint={`Queda registrado con la fecha. Solo vale para ${scope}.`}
                required
                ref={takeFocus}
                maxLength={300}
                value={note}
                onChange={(event) => setNote(event.target.value)}
            />
            <Button type="submit" busy={busy} disabled={note.trim().length < 3}>
                Registrar
            </Button>
        </form>
    );
}

type Ways = {
    // Hides what is seen on the screen. What one piece hides, others may show: so nobody just says that it is hidden.
    onMask?: (findings: PrivacyFinding[]) => Promise<unknown>;
    // Why there is nothing to hide, such as that it is hidden already.
    whyNoMask?: (finding: PrivacyFinding) => string | null;
    // Leads to where it is seen, if it is.
    wayTo?: (finding: PrivacyFinding) => (() => void) | null;
};

// A screen full of patients has hundreds.
const FIRST = 50;

type Choice = { label: string; icon?: IconName; run: () => void };

// What can be done about a finding at once.
function choicesFor(
    finding: PrivacyFinding,
    { onMask, whyNoMask, wayTo }: Ways,
    decide: (work: () => Promise<unknown>) => void,
): Choice[] {
    const { id, location } = finding;
    const resolve = (label: string, resolution: FindingResolution, icon?: IconName): Choice => ({
        label,
        icon,
        run: () => decide(() => rpc("privacy.finding_resolve", { id, resolution })),
    });
    const mask: Choice | false = onMask !== undefined &&
        !whyNoMask?.(finding) && {
            label: "Enmascarar en el montaje",
            icon: "mask",
            run: () => decide(() => onMask([finding])),
        };
    const isMaskable = location.type === "FRAME";
    const show = wayTo?.(finding);
    return [
        isPending(finding) && isMaskable && mask,
        show && ({ label: "Ver", icon: "eye", run: show } as const),
        isPending(finding)
            ? resolve("No es un dato personal", "DISMISSED_FALSE_POSITIVE")
            : resolve("Reabrir", "PENDING", "undo"),
    ].filter((choice) => !!choice);
}

// A click on it leads to where it stands.
function Excerpt({ text, onShow }: { text: string; onShow?: (() => void) | null }) {
    if (!onShow) return <p className="findings-excerpt">{text}</p>;
    return (
        <button type="button" className="findings-excerpt" title="Ver en el texto" onClick={onShow}>
            {text}
        </button>
    );
}

type Props = Ways & {
    findings: PrivacyFinding[];
    label?: string;
    canAcceptRisk?: boolean;
    // What an accepted risk is accepted for.
    scope?: string;
    describe?: (finding: PrivacyFinding, place?: string) => string;
    placeOf?: (finding: PrivacyFinding) => string | undefined;
};

export function FindingList({
    findings,
    label = "Hallazgos de privacidad",
    canAcceptRisk,
    scope = "este contenido",
    describe = detailsOf,
    placeOf: place,
    ...ways
}: Props) {
    const { shown, more } = useFirst(label, findings, FIRST);
    const { onMask, whyNoMask } = ways;
    const maskable = findings.filter(
        (finding) => isPending(finding) && finding.location.type === "FRAME" && !whyNoMask?.(finding),
    );
    const maskAll = useAction(async () => onMask?.(maskable));
    const [explained, setExplained] = useState<string>();
    const [decided, setDecided] = useState<string>();
    const decide = useAction(async (id: string, work: () => Promise<unknown>) => {
        setDecided(id);
        await work();
        setExplained(undefined);
    });
    if (findings.length === 0) return null;
    const list = (
        <ul ref={oneStop} className="findings-list" aria-label={label}>
            {shown.map((finding) => {
                const { id, severity, category, resolution } = finding;
                const pending = isPending(finding);
                const busy = decide.busy && decided === id;
                const obstacle = pending && ways.whyNoMask?.(finding);
                const settle = (work: () => Promise<unknown>) => {
                    keepFocus();
                    void decide.run(id, work);
                };
                return (
                    <li key={id} data-severity={severity} data-decided={!pending || undefined}>
                        <p className="findings-head">
                            <Icon name={icons[severity]} size={14} />
                            <strong>{privacySeverities[severity]}</strong>
                            <span>
                                {privacyCategories[category]}
                                {!pending && ` · ${findingResolutions[resolution]}`}
                                {obstacle && ` · ${obstacle}`}
                            </span>
                        </p>
                        <Excerpt text={finding.excerpt_masked} onShow={ways.wayTo?.(finding)} />
                        <p className="findings-details">{describe(finding, place?.(finding))}</p>
                        <div className="vm-row">
                            {choicesFor(finding, ways, settle).map(({ label, icon, run }, index) => (
                                // biome-ignore lint/suspicious/noArrayIndexKey: the first stays, with the focus, whatever it offers
                                <Button key={index} size="sm" icon={icon} busy={busy} onClick={run}>
                                    {label}
                                </Button>
                            ))}
                            {pending && canAcceptRisk && (
                                <Button
                                    size="sm"
                                    aria-expanded={explained === id}
                                    onClick={() => setExplained(explained === id ? undefined : id)}
                                >
                                    Asumir el riesgo…
                                </Button>
                            )}
                        </div>
                        {explained === id && (
                            <RiskForm
                                scope={scope}
                                busy={busy}
                                onSubmit={(note) =>
                                    settle(() =>
                                        rpc("privacy.finding_resolve", {
                                            id,
                                            resolution: "ACCEPTED_RISK",
                                            note,
                                        }),
                                    )
                                }
                            />
                        )}
                    </li>
                );
            })}
        </ul>
    );
    return (
        <div className="findings-all">
            {onMask && maskable.length > 1 && (
                <Button size="sm" icon="mask" busy={maskAll.busy} onClick={maskAll.run}>
                    Enmascarar los {maskable.length.toLocaleString("es-ES")} en el montaje
                </Button>
            )}
            {list}
            {more}
        </div>
    );
}
