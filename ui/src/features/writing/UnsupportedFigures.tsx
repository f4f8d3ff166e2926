import { Notice } from "../../kit/Notice";

// As the user writes it: the backend's "2.8%" is "2,8 %", and its "1.299" stays (list_figures in
// domain/spanish/variant_check.h).
function shownFigure(figure: string) {
    const isThousands = /^[1-9]\d{0,2}(\.\d{3})+%?$/.test(figure);
    return (isThousands ? figure : figure.replace(/\.(?=\d+%?$)/, ",")).replace("%", " %");
}

// Figures of a draft that come from nowhere.
export function UnsupportedFigures({ figures }: { figures: string[] }) {
    if (figures.length === 0) return null;
    return (
        <Notice
            tone="block"
            title="Hay cifras que no aparecen en tus notas ni en las fuentes vinculadas"
            body={`Compruébalas contra la fuente o quítalas antes de usar el texto. ${figures.map(shownFigure).join(" · ")}`}
        />
    );
}
