import { Notice } from "../../kit/Notice";

// Figures of a draft that come from nowhere.
export function UnsupportedFigures({ figures }: { figures: string[] }) {
    if (figures.length === 0) return null;
    return (
        <Notice
            tone="block"
            title="Hay cifras que no aparecen en tus notas ni en las fuentes vinculadas"
            body={`Compruébalas contra la fuente o quítalas antes de usar el texto. ${figures.join(" · ")}`}
        />
    );
}
