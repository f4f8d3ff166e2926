import { useId } from "react";
import type { PreflightCheckSummary, PreflightOutcome } from "../../../api/contracts";
import type { DeckPlace } from "../../../features/slides/contents";
import { Button } from "../../../kit/Button";
import { Disclosure } from "../../../kit/Disclosure";
import { Icon } from "../../../kit/Icon";
import type { IconName } from "../../../kit/icons";
import { Notice } from "../../../kit/Notice";
import type { PreflightItem, PreflightReport, PrivacyResult } from "./preflight";
import "./export.css";

const outcomes: Record<PreflightOutcome, { label: string; icon: IconName }> = {
    OK: { label: "Correcto", icon: "check" },
    WARNING: { label: "Avisos", icon: "triangle" },
    ERROR: { label: "Errores", icon: "octagon" },
    NOT_AVAILABLE: { label: "No comprobado", icon: "circleDashed" },
};

const unchecked: Partial<Record<PrivacyResult["status"], string>> = {
    unavailable: "Detector no disponible",
    not_run: "Se analiza al exportar",
};

type Props = { report: PreflightReport; privacy: PrivacyResult; onGo: (place: DeckPlace) => void };

// Takes one line as long as all is well.
function Checks({ report, privacy }: Omit<Props, "onGo">) {
    const { checks } = report.summary;
    const isFine = ({ id, outcome }: PreflightCheckSummary) =>
        outcome === "OK" || (id === "privacy" && privacy.status === "not_run");
    const fine = checks.filter(isFine).length;
    return (
        <Disclosure
            className="checks"
            isWanted={fine < checks.length}
            summary={
                <>
                    Comprobaciones previas a la exportación{" "}
                    <span className="muted">
                        · {fine === checks.length ? "todo correcto" : `${fine} de ${checks.length} correctas`}
                    </span>
                </>
            }
        >
            <ul aria-label="Comprobaciones previas a la exportación">
                {checks.map(({ id, label, outcome, count }) => (
                    <li key={id} data-outcome={outcome}>
                        <Icon name={outcomes[outcome].icon} size={14} />
                        <span>{label}</span>
                        <span className="muted">
                            {(id === "privacy" && unchecked[privacy.status]) || outcomes[outcome].label}
                            {count > 0 && ` (${count})`}
                        </span>
                    </li>
                ))}
            </ul>
        </Disclosure>
    );
}

function Item({ item, onGo }: { item: PreflightItem; onGo: Props["onGo"] }) {
    const id = useId();
    const { severity, slide, message, hint } = item;
    const isError = severity === "ERROR";
    return (
        <li data-severity={severity}>
            <Icon name={isError ? "octagon" : "triangle"} size={16} />
            <p id={id}>
                <strong>{isError ? "Error" : "Aviso"}</strong> {slide && `Lámina ${slide.position + 1}. `}
                {message}
                {hint && <span className="muted"> {hint}</span>}
            </p>
            {slide && (
                <Button size="sm" aria-describedby={id} onClick={() => onGo(item)}>
                    Ir
                </Button>
            )}
        </li>
    );
}

// What was found in the slides, errors first.
export function Report({ report, privacy, onGo }: Props) {
    const items = report.items
        .filter(({ picture }) => picture === undefined)
        .toSorted((one, other) => Number(other.severity === "ERROR") - Number(one.severity === "ERROR"));
    return (
        <>
            {privacy.status === "unavailable" && (
                <Notice
                    tone="warn"
                    role="status"
                    title="El texto de las láminas no se ha analizado en busca de datos personales"
                    body="El detector de datos personales no está disponible en este equipo. Revisa a mano que no haya nombres, números de historia ni otros datos de pacientes; la exportación dirá que no se analizó."
                />
            )}
            {items.length > 0 ? (
                <ul className="report" aria-label="Avisos antes de exportar">
                    {items.map((item, index) => (
                        // biome-ignore lint/suspicious/noArrayIndexKey: they have no names, and are always made anew
                        <Item key={index} item={item} onGo={onGo} />
                    ))}
                </ul>
            ) : (
                report.items.length === 0 && <p>Sin avisos: el mazo está listo para exportar.</p>
            )}
            <Checks report={report} privacy={privacy} />
        </>
    );
}
