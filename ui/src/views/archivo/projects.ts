import type { LibraryTree } from "../../api/contracts";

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
