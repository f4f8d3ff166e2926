import type { LibraryTree, ProjectContents } from "../../api/contracts";
import { count } from "../../kit/format";

// Those without a line first, then line by line: its own before those of its series.
export function allProjects({ unassigned, lines }: LibraryTree) {
    return [
        ...unassigned,
        ...lines.flatMap(({ projects, series }) => [
            ...projects,
            ...series.flatMap(({ projects: own }) => own),
        ]),
    ];
}

// "2 piezas, 1 guion y 1 mazo de láminas", or nothing.
export function describeContents({ pieces, scripts, sessions, decks }: ProjectContents) {
    const parts = [
        pieces && count(pieces, "pieza", "piezas"),
        scripts && count(scripts, "guion", "guiones"),
        sessions && count(sessions, "grabación", "grabaciones"),
        decks && count(decks, "mazo de láminas", "mazos de láminas"),
    ].filter((part) => typeof part === "string");
    return new Intl.ListFormat("es").format(parts);
}

// As the backend compares them (library/archive/trash.cpp): nobody sees how many blanks there are, or of which kind.
export function isSameName(typed: string, name: string) {
    const seen = (text: string) =>
        text
            .replace(/\p{Cf}|\p{Variation_Selector}/gu, "")
            .trim()
            .split(/\s+/u)
            .join(" ");
    return seen(typed) === seen(name);
}
