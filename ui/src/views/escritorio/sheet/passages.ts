import { $createLineBreakNode, $createTextNode, $isTextNode, type LexicalNode } from "lexical";
import { BOLD, ITALIC, type Run, type Written } from "../../../features/writing/pastedHtml";
import { $createBlock, $createTitle, type Line, type SceneState } from "./nodes";
import { $setParts, type Part } from "./statements";

// A line outside of the sheet: stored, copied, or read from elsewhere. Without parts it is mere text. One that was
// copied from within a line goes on with the line that it is put into.
export type Passage = Written & {
    scene?: SceneState;
    parts?: Part[];
    isStart?: boolean;
    isEnd?: boolean;
};

export function $createText(runs: Run[]): LexicalNode[] {
    return runs.flatMap(({ text, format }) =>
        text
            .split(/(\n)/)
            .filter(Boolean)
            .map((part) =>
                part === "\n" ? $createLineBreakNode() : $createTextNode(part).setFormat(format),
            ),
    );
}

export function $createLine({ isTitle, runs, scene, parts }: Passage): Line {
    if (isTitle) return $createTitle(scene).append(...$createText(runs));
    const block = $createBlock().append(...$createText(runs));
    if (parts) $setParts(block, parts);
    return block;
}

// The line's text between two places.
export function $readRuns(line: Line, start = 0, end = Infinity): Run[] {
    const runs: Run[] = [];
    let offset = 0;
    for (const child of line.getChildren()) {
        const text = child.getTextContent().slice(Math.max(start - offset, 0), Math.max(end - offset, 0));
        offset += child.getTextContentSize();
        const format = $isTextNode(child) ? child.getFormat() & (BOLD | ITALIC) : 0;
        if (text) runs.push({ text, format });
    }
    return runs;
}
