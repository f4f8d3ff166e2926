import type { EditorialMemoryKind } from "../api/contracts";

// In the order in which the memory shows them.
export const memoryKinds: Record<EditorialMemoryKind, string> = {
    FORBIDDEN_PHRASE: "Expresiones que evitas",
    PREFERRED_PHRASE: "Expresiones que prefieres",
    TERM: "Glosario de términos",
    ACCEPTED_CHANGE: "Propuestas que aceptaste",
    REJECTED_CHANGE: "Propuestas que rechazaste",
    LENGTH: "Longitudes preferidas",
    AUDIENCE: "Preferencias por audiencia",
    MONTAGE: "Preferencias de montaje",
    TOPIC: "Temas recurrentes",
};
