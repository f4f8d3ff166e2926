import type { FindingPlace, LeavingPart } from "../../api/contracts";
import { formatDuration } from "../../kit/format";

const partNames: Record<LeavingPart, string> = {
    TITLE: "En el título",
    REFERENCE: "En la referencia",
    INTEREST: "En lo que declaras sobre",
    SPEECH: "Se oye en",
    SUBTITLE: "En el subtítulo de",
    CARD: "En el título o la tarjeta de",
    CITATION: "En el rótulo bibliográfico de",
    PASSAGE: "En el texto",
    SLIDE: "En la lámina",
    LABEL: "En un rótulo de la lámina",
    DESCRIPTION: "En la descripción de una imagen",
    NOTES: "En las notas",
    NAME: "En un nombre que llevan los archivos",
    QUOTE: "En una cita literal",
    REASON: "En una nota de la revisión",
};
const isInTime = (part: LeavingPart) => ["SPEECH", "SUBTITLE", "CARD", "CITATION"].includes(part);

// Where in what leaves a patient's datum stands.
export function nameOfPlace({ part, name, at_ns: at, is_picture: isPicture }: FindingPlace) {
    if (isPicture) return "En el texto de una imagen";
    const what = isInTime(part) ? formatDuration(at) : name && `«${name}»`;
    return [partNames[part], what].filter(Boolean).join(" ");
}
