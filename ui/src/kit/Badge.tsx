import type { ReactNode } from "react";
import type { ReviewStatus } from "../api/contracts";
import { Icon } from "./Icon";
import type { IconName } from "./icons";
import { names } from "./names";
import { tooltip } from "./Tooltip";
import "./badge.css";

export type BadgeTone = "neutral" | "accent" | "outline" | "ok" | "info" | "warn" | "danger";

type BadgeProps = { tone?: BadgeTone; icon?: IconName; children: ReactNode };

export function Badge({ tone = "neutral", icon, children }: BadgeProps) {
    return (
        <span className={names("vm-badge", tone !== "neutral" && `vm-badge--${tone}`)}>
            {icon && <Icon name={icon} size={12} />}
            {children}
        </span>
    );
}

export const reviewStatuses: Record<ReviewStatus, { label: string; icon: IconName; help: string }> = {
    VERIFICADO: {
        label: "Verificado",
        icon: "checkDouble",
        help: "Comprobado contra la fuente y aprobado por revisión humana.",
    },
    REVISAR: {
        label: "Revisar",
        icon: "eye",
        help: "Hay avisos que requieren tu criterio antes de aprobar.",
    },
    EVIDENCIA_INSUFICIENTE: {
        label: "Evidencia insuficiente",
        icon: "circleDashed",
        help: "No hay fuente o texto suficiente para respaldarlo.",
    },
    NO_EVALUADO: { label: "No evaluado", icon: "circle", help: "Aún no se ha revisado." },
    BLOQUEADO: {
        label: "Bloqueado",
        icon: "octagon",
        help: "Riesgo bloqueante: exige corrección o exclusión.",
    },
};

type ChipProps = { status: ReviewStatus; compact?: boolean };

export function StatusChip({ status, compact }: ChipProps) {
    const { label, icon, help } = reviewStatuses[status];
    return (
        <span
            className={`vm-chip vm-chip--${status.toLowerCase().replaceAll("_", "-")}`}
            aria-description={help}
            {...tooltip(help)}
        >
            <Icon name={icon} size={14} />
            <span className={compact ? "sr-only" : undefined}>{label}</span>
        </span>
    );
}
