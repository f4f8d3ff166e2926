import type { ScriptBlockKind } from "../../api/contracts";
import { useCommands } from "../../hooks/commands";
import { scriptBlocks } from "../../labels/scripts";
import { scriptCommands } from "./commands";
import type { OpenScriptState } from "./useOpenScript";
import type { ScriptActions } from "./useScriptActions";

type Work = {
    isReadOnly: boolean;
    actions: ScriptActions;
    link: (block: string) => void;
    comment: () => void;
    rewrite: (block: string) => unknown;
    remove: () => void;
};

// What can be done with the open script, wherever its keys are pressed.
export function useScriptCommands({ sheet, selection }: OpenScriptState, work: Work) {
    const block = () => selection.getState()?.block?.id;
    // The line of the caret, be it a block or the title of a scene.
    const line = () => block() ?? selection.getState()?.scene.id ?? null;
    const unlessReadOnly = (run: () => unknown) => !work.isReadOnly && run;
    const onBlock = (run: (id: string) => unknown) =>
        unlessReadOnly(() => {
            const id = block();
            if (id) run(id);
        });

    const kinds = Object.fromEntries(
        (Object.keys(scriptBlocks) as ScriptBlockKind[]).map((kind) => [
            kind,
            onBlock((id) => sheet.current?.changeBlock(id, { kind })),
        ]),
    );
    return useCommands(scriptCommands, {
        ...kinds,
        undo: unlessReadOnly(() => sheet.current?.undo()),
        redo: unlessReadOnly(() => sheet.current?.redo()),
        bold: unlessReadOnly(() => sheet.current?.format("bold")),
        italic: unlessReadOnly(() => sheet.current?.format("italic")),
        block: unlessReadOnly(() => sheet.current?.insertBlock(line(), { kind: "FREE" })),
        scene: unlessReadOnly(() => sheet.current?.insertScene(line(), "Nueva escena")),
        link: onBlock(work.link),
        comment: work.comment,
        rewrite: onBlock(work.rewrite),
        record: work.actions.record.run,
        duplicate: () => work.actions.duplicate.run(),
        archive: unlessReadOnly(() => work.actions.setStatus.run("ARCHIVED")),
        remove: work.isReadOnly && work.remove,
    });
}
