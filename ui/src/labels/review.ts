import type { ReviewDecision, ReviewSeverity, ReviewStatus } from "../api/contracts";
import type { IconName } from "../kit/icons";

export const reviewStatuses: Record<ReviewStatus, { label: string; icon: IconName; help: string }> = {
    VERIFICADO: {
        label: "Verificado",
        icon: "checkDouble",
        help: "Aprobado por revisión humana.",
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

export const reviewSeverities: Record<ReviewSeverity, { label: string; icon: IconName }> = {
    BLOCKING: { label: "Bloqueante", icon: "octagon" },
    REVIEW: { label: "Por revisar", icon: "eye" },
    INFO: { label: "Información", icon: "info" },
};

export const reviewDecisions: Record<ReviewDecision, string> = {
    APPROVED: "Aprobada",
    CHANGES_REQUESTED: "Cambios pedidos",
    EXCLUDED: "Excluida",
};
