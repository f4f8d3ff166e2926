import { expect, test } from "vitest";
import { paragraphsOf } from "./pastedText";

const prose = `La hipertensión no da síntomas en la mayoría de la gente, y por eso mu-
chos se enteran cuando ya ha pasado algo que se podía haber evitado con
una medición. Caminar media hora al día también la baja, dice el doctor
García. Cualquiera puede hacerlo sin gastar nada.`;

const cases: [string, string, string[]][] = [
    [
        "lines of a PDF that break off are joined, and its list stays one",
        `${prose}\nNiños: 5 mg cada ocho horas, con agua y con la comida\nAdultos: 10 mg cada ocho horas, con agua y sin comida`,
        [
            "La hipertensión no da síntomas en la mayoría de la gente, y por eso muchos se enteran cuando ya ha pasado algo que se podía haber evitado con una medición. Caminar media hora al día también la baja, dice el doctor García. Cualquiera puede hacerlo sin gastar nada.",
            "Niños: 5 mg cada ocho horas, con agua y con la comida",
            "Adultos: 10 mg cada ocho horas, con agua y sin comida",
        ],
    ],
    ["a list of short lines stays one", "leche\npan\nhuevos de granja", ["leche", "pan", "huevos de granja"]],
    [
        "paragraphs of one line stay apart",
        "Tome la pastilla por la mañana con un vaso de agua.\nNo la mastique, y no la tome nunca con zumo.",
        [
            "Tome la pastilla por la mañana con un vaso de agua.",
            "No la mastique, y no la tome nunca con zumo.",
        ],
    ],
    ["lines between empty ones were meant", "C/ Mayor, 3\nMadrid\n\nAdiós", ["C/ Mayor, 3\nMadrid", "Adiós"]],
    ["a word is whole", "La hiper\u00adten\u200bsión e\ufb01caz\u00a0y", ["La hipertensión eficaz y"]],
];

test.each(cases)("%s", (_what, text, paragraphs) => {
    expect(paragraphsOf(text)).toEqual(paragraphs);
});
