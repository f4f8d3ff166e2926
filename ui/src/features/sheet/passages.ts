import { $createLineBreakNode, $createTextNode, $isTextNode, type LexicalNode } from "lexical";
import {
    $blockState,
    $createBlock,
    $createTitle,
    $isTitle,
    $sceneState,
    type BlockState,
    type Line,
    type SceneState,
} from "./nodes";

export const BOLD = 1;
export const ITALIC = 2;

// Text of one format, which is a sum of the two above. A line break stands as "\n".
export type Run = { text: string; format: number };

// A line outside of the sheet: copied, or read from elsewhere. One without state is mere text.
export type Passage = { runs: Run[]; isTitle?: boolean; scene?: SceneState; block?: BlockState };

export const textOf = ({ runs }: Passage) => runs.map(({ text }) => text).join("");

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

export function $createLine({ isTitle, runs, scene, block }: Passage): Line {
    const line: Line = isTitle ? $createTitle(scene) : $createBlock(block);
    return line.append(...$createText(runs));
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

export function $readLine(line: Line, start?: number, end?: number): Passage {
    const runs = $readRuns(line, start, end);
    return $isTitle(line)
        ? { runs, isTitle: true, scene: $sceneState(line) }
        : { runs, block: $blockState(line) };
}
