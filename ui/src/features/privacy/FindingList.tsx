import { type SyntheticEvent, useState } from "react";
import type {
    FindingLocation,
    FindingResolution,
    PrivacyFinding,
    PrivacySeverity,
} from "../../api/contracts";
import { rpc } from "../../api/rpc";
import { useAction } from "../../hooks/useAction";
import { Button } from "../../kit/Button";
import { Input } from "../../kit/Field";
import { takeFocus } from "../../kit/focus";
import { formatDuration } from "../../kit/format";
import { Icon } from "../../kit/Icon";
import type { IconName } from "../../kit/icons";
import {
    findingDetectors,
    findingResolutions,
    labelOf,
    privacyCategories,
    privacySeverities,
} from "../../labels/labels";
import { isPending } from "./findings";
import "./findings.css";

const icons: Record<PrivacySeverity, IconName> = { CRITICAL: "octagon", MEDIUM: "eye", LOW: "info" };

function placeOf(location: FindingLocation) {
    if (location.type === "TEXT") return `Texto, caracteres ${location.char_start + 1}–${location.char_end}`;
    const { start_ns: start, end_ns: end } = location.range;
    const tenths = location.type === "FRAME";
    const where = tenths ? "En pantalla" : "Transcripción";
    return `${where}, ${formatDuration(start, { tenths })}–${formatDuration(end, { tenths })}`;
}

function detailsOf({ location, detector, rule, confidence, resolution_note: note }: PrivacyFinding) {
    return [
        placeOf(location),
        `detectado por ${labelOf(findingDetectors, detector)} (${rule})`,
        `confianza ${Math.round(confidence * 100)} %`,
        note && `Motivo: ${note}`,
    ]
        .filter(Boolean)
        .join(" · ");
}

type RiskFormProps = { busy: boolean; onSubmit: (note: string) => void };

function RiskForm({ busy, onSubmit }: RiskFormProps) {
    const [note, setNote] = useState("");
    function submit(event: SyntheticEvent) {
        event.preventDefault();
        // The form goes once this is decided, the first button of the entry stays.
        event.currentTarget.closest("li")?.querySelector("button")?.focus();
        onSubmit(note);
    }
    return (
        <form className="findings-risk" onSubmit={submit}>
            <Input
                label="Motivo por el que asumes el riesgo"
                hint="Queda registrado con la fecha. Solo vale para este contenido."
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

type Props = { findings: PrivacyFinding[]; canAcceptRisk?: boolean };

export function FindingList({ findings, canAcceptRisk }: Props) {
    const [explained, setExplained] = useState<string>();
    const [decided, setDecided] = useState<string>();
    const decide = useAction(async (id: string, resolution: FindingResolution, note?: string) => {
        setDecided(id);
        await rpc("privacy.finding_resolve", { id, resolution, note });
        setExplained(undefined);
    });
    if (findings.length === 0) return null;
    return (
        <ul className="findings-list" aria-label="Hallazgos de privacidad">
            {findings.map((finding) => {
                const { id, severity, category, resolution, location } = finding;
                const pending = isPending(finding);
                const busy = decide.busy && decided === id;
                const choice = (resolution: FindingResolution, label: string, icon?: IconName) => (
                    <Button size="sm" icon={icon} busy={busy} onClick={() => decide.run(id, resolution)}>
                        {label}
                    </Button>
                );
                return (
                    <li key={id} data-severity={severity} data-decided={!pending || undefined}>
                        <p className="findings-head">
                            <Icon name={icons[severity]} size={14} />
                            <strong>{privacySeverities[severity]}</strong>
                            <span>{privacyCategories[category]}</span>
                            {!pending && <span>· {findingResolutions[resolution]}</span>}
                        </p>
                        <p className="findings-excerpt">{finding.excerpt_masked}</p>
                        <p className="findings-details">{detailsOf(finding)}</p>
                        <div className="vm-row">
                            {pending
                                ? choice("DISMISSED_FALSE_POSITIVE", "No es un dato personal")
                                : choice("PENDING", "Reabrir", "undo")}
                            {pending &&
                                location.type === "FRAME" &&
                                choice("REDACTED", "Ya está enmascarado")}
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
                                busy={busy}
                                onSubmit={(note) => decide.run(id, "ACCEPTED_RISK", note)}
                            />
                        )}
                    </li>
                );
            })}
        </ul>
    );
}
