import type { AssistantOpKind, AssistantProposal, EditDecisionList, TimeRange } from "../../../api/contracts";
import { heardIn } from "../list/heard";

export type ProposalGroup = { id: string; label: string; kinds: AssistantOpKind[]; hint: string };

export const groups: ProposalGroup[] = [
    {
        id: "estructura",
        label: "Capítulos",
        kinds: ["CHAPTER"],
        hint: "Marcadores con título; van al texto acompañante con su minutaje.",
    },
    {
        id: "transiciones",
        label: "Transiciones",
        kinds: ["TRANSITION"],
        hint: "Solo en cambios de idea.",
    },
    {
        id: "tarjetas",
        label: "Tarjetas de contexto",
        kinds: ["CONTEXT_CARD"],
        hint: "Su texto sale de lo que dices o de una fuente vinculada.",
    },
    {
        id: "enfasis",
        label: "Énfasis en subtítulos",
        kinds: ["SUBTITLE_EMPHASIS"],
        hint: "Palabras y cifras que se dicen en ese tramo.",
    },
    {
        id: "rotulos",
        label: "Rótulos",
        kinds: ["CITATION_LABEL", "LOWER_THIRD"],
        hint: "Bibliográficos (de tu biblioteca) y tu nombre.",
    },
    {
        id: "zoom",
        label: "Zoom de énfasis",
        kinds: ["ZOOM_EMPHASIS"],
        hint: "Centrado: el asistente no ve el encuadre.",
    },
    {
        id: "cortes",
        label: "Cortes",
        kinds: ["CUT"],
        hint: "Han pasado las reglas de seguridad editorial.",
    },
    {
        id: "pantalla",
        label: "Pantalla",
        kinds: ["REGION_HIGHLIGHT", "SECTION_FRAME"],
        hint: "Desde el texto leído en la pantalla y los clics: revisa cada uno.",
    },
];

const SHORTEST = 1_500_000_000;

// Where a proposal lies in the list as it is now. It stays with what is said; what is said no longer leaves it where
// it was.
export function placeOf(
    { range, session_range: { start_ns: said } }: AssistantProposal,
    list: Pick<EditDecisionList, "tracks" | "duration_ns">,
): TimeRange {
    const stretch = heardIn(list).find(({ source }) => source.start_ns <= said && said < source.end_ns);
    if (!stretch) return range;
    const start = stretch.timeline.start_ns + said - stretch.source.start_ns;
    const length = Math.max(range.end_ns - range.start_ns, SHORTEST);
    return { start_ns: start, end_ns: Math.min(start + length, list.duration_ns) };
}
