import type { SourceNotice } from "../api/contracts";

export const sourceNotices: Record<SourceNotice, string> = {
    RETRACTED: "Retractado",
    EXPRESSION_OF_CONCERN: "Expresión de preocupación",
    CORRECTED: "Corregido",
    PREPRINT: "Preprint",
    HAS_PUBLISHED_VERSION: "Tiene versión publicada",
    WITHDRAWN: "Retirado",
};
