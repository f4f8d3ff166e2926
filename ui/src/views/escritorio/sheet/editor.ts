import { createEmptyHistoryState, registerHistory } from "@lexical/history";
import { HeadingNode, registerRichText } from "@lexical/rich-text";
import {
    $getNodeByKey,
    $getRoot,
    createEditor,
    HISTORIC_TAG,
    HISTORY_MERGE_TAG,
    type LexicalEditor,
    type NodeKey,
    ParagraphNode,
    RootNode,
} from "lexical";
import type { Script } from "../../../api/contracts";
import { registerCommands } from "./commands";
import { $insert } from "./editing";
import {
    $changeBlock,
    $changeScene,
    $createBlock,
    $firstLine,
    $groupLines,
    $idOf,
    $isLine,
    $isTitle,
    $lines,
    $regroup,
    $sceneState,
    GroupNode,
    type Line,
    newScene,
    nodes,
} from "./nodes";
import { $createLine, type Passage } from "./passages";
import { linesOf, ScriptWriter } from "./stored";

// Typing within this time is one step for undo.
const ONE_STEP = 1_000;
const MOST_STEPS = 300;

// Every line has an id that no other has, and keeps it for as long as its text is there.
class Identities {
    readonly #owners = new Map<string, NodeKey>();

    $learn() {
        for (const line of $lines()) this.#owners.set($idOf(line), line.getKey());
    }

    // What has the id now.
    find(id: string) {
        const owner = $getNodeByKey(this.#owners.get(id) ?? "") as Line | RootNode | null;
        return owner?.isAttached() && $idOf(owner) === id ? owner : null;
    }

    $identify(line: Line | RootNode) {
        const owner = this.find($idOf(line));
        if (!$idOf(line) || (owner && !owner.is(line))) {
            const id = crypto.randomUUID();
            if (line instanceof ParagraphNode) $changeBlock(line, { id, claim_ids: [] });
            else $changeScene(line, { id });
        }
        this.#owners.set($idOf(line), line.getKey());
    }

    // What was copied from another script is new here.
    adopt({ scene, parts, ...passage }: Passage): Passage {
        const own = <State extends { id: string }>(state: State) =>
            this.#owners.has(state.id) ? state : { ...state, id: "" };
        return {
            ...passage,
            ...(scene && { scene: own(scene) }),
            ...(parts && { parts: parts.map((part) => ({ ...part, state: own(part.state) })) }),
        };
    }
}

// The blocks above the first title are a scene too. When a script's first title goes, they stay in its scene.
function $keepFirstScene(editor: LexicalEditor, identities: Identities) {
    const root = $getRoot();
    if ($isTitle($firstLine())) {
        if ($sceneState(root).id) $changeScene(root, newScene);
        return;
    }
    if ($sceneState(root).id) return;
    const before = editor.getEditorState().read(() => {
        const line = $firstLine();
        return $isTitle(line) ? { key: line.getKey(), scene: $sceneState(line) } : null;
    });
    if (before && !$getNodeByKey(before.key)?.isAttached()) $changeScene(root, before.scene);
    identities.$identify(root);
}

function registerStructure(editor: LexicalEditor, identities: Identities) {
    editor.registerNodeTransform(ParagraphNode, (block) => identities.$identify(block));
    editor.registerNodeTransform(HeadingNode, (title) => identities.$identify(title));
    editor.registerNodeTransform(GroupNode, $regroup);
    editor.registerNodeTransform(RootNode, (root) => {
        if (root.isEmpty()) root.append($createBlock()).selectEnd();
        $groupLines();
        $keepFirstScene(editor, identities);
    });
    editor.registerUpdateListener(({ tags, editorState }) => {
        if (tags.has(HISTORIC_TAG)) editorState.read(() => identities.$learn());
    });
}

export type OpenSheet = ReturnType<typeof openEditor>;

// An editor with the script's text, which works without a page too.
export function openEditor(script: Pick<Script, "scenes" | "editor_state">) {
    const editor = createEditor({
        namespace: "vellamor-guion",
        nodes,
        theme: { paragraph: "block", heading: { h2: "scene" }, text: { bold: "bold", italic: "italic" } },
        onError: (error) => console.error("Error del editor de guiones:", error.message),
    });
    const identities = new Identities();
    registerStructure(editor, identities);
    registerRichText(editor);
    const $paste = (passages: Passage[]) => $insert(passages.map((passage) => identities.adopt(passage)));
    registerCommands(editor, $paste);
    const written = new ScriptWriter();
    editor.registerUpdateListener(({ dirtyElements, tags }) => {
        if (tags.has(HISTORIC_TAG)) written.forgetAll();
        else written.forget(dirtyElements.keys());
    });
    const history = createEmptyHistoryState();
    registerHistory(editor, history, ONE_STEP, Date.now, undefined, MOST_STEPS);
    const lines = linesOf(script);
    editor.update(
        () => {
            const root = $getRoot().clear();
            if (lines.length && !lines[0].isTitle) {
                const { id, notes } = script.scenes[0];
                $changeScene(root, { id, notes });
            }
            for (const line of lines) root.append($createLine(line));
        },
        { discrete: true, tag: HISTORY_MERGE_TAG },
    );
    // The title or block of this id.
    const $find = (id: string) => {
        const line = identities.find(id);
        return $isLine(line) ? line : null;
    };
    return {
        editor,
        history,
        $find,
        $paste,
        // Read with editor.read, it has what was typed a moment ago.
        $writer: () => written.$writer(),
    };
}
