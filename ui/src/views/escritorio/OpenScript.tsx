import { useState } from "react";
import { flushSync } from "react-dom";
import type { Audience, Script, ScriptBlockKind } from "../../api/contracts";
import { Sheet } from "../../features/sheet/Sheet";
import { SourcePicker } from "../../features/sources/SourcePicker";
import { type BoundCommand, useCommands } from "../../hooks/commands";
import { useKept } from "../../hooks/useKept";
import { Button } from "../../kit/Button";
import { ConfirmDialog } from "../../kit/Dialog";
import { Notice } from "../../kit/Notice";
import { Spinner } from "../../kit/Progress";
import { SplitPane } from "../../kit/SplitPane";
import { Workspace } from "../../kit/Workspace";
import { scriptBlocks } from "../../labels/scripts";
import { scriptCommands } from "./commands";
import { type Desk, DeskContext, type TabName, useDesk, useSelection } from "./desk";
import { HeaderActions, ScriptState, Title } from "./Header";
import { COMMENT_FIELD } from "./panel/Comments";
import { Panel } from "./panel/Panel";
import { Tools } from "./Tools";
import { type OpenScriptState, useOpenScript } from "./useOpenScript";
import { useScriptActions } from "./useScriptActions";

const TOOLS = 336;

type Frame = {
    actions: Record<"shelf" | "tools", BoundCommand>;
    showsShelf: boolean;
    // The id of the shelf where it lies over the sheet.
    floatingShelf: string | undefined;
    showsTools: boolean;
    onShowTools: (shown: boolean) => void;
    onOpen: (id: string | null) => void;
};

type Props = Frame & { open: OpenScriptState; script: Script };

function Writing({ open, script, ...frame }: Props) {
    const { document, comments, sheet, selection, edition } = open;
    const isReadOnly = script.status === "ARCHIVED";
    const actions = useScriptActions(script, document, frame.onOpen);
    const [tab, setTab] = useKept<TabName>("pestaña", "bloque");
    const [linkedBlock, setLinkedBlock] = useState<string | null>(null);
    const [isDeleting, setIsDeleting] = useState(false);

    const openComments: Record<string, number> = {};
    for (const { block_id: block, resolved } of comments)
        if (block && !resolved) openComments[block] = (openComments[block] ?? 0) + 1;

    function openTab(name: TabName) {
        setTab(name);
        frame.onShowTools(true);
    }

    const selected = () => selection.getState()?.block ?? null;
    const setKind = (kind: ScriptBlockKind) => {
        const block = selected();
        if (block) sheet.current?.changeBlock(block.id, { kind });
    };
    const whileEditable = <Work,>(work: Work) => !isReadOnly && work;
    const bound = useCommands(scriptCommands, {
        undo: whileEditable(() => sheet.current?.undo()),
        redo: whileEditable(() => sheet.current?.redo()),
        bold: whileEditable(() => sheet.current?.format("bold")),
        italic: whileEditable(() => sheet.current?.format("italic")),
        ...(Object.fromEntries(
            Object.keys(scriptBlocks).map((kind) => [
                kind,
                whileEditable(() => setKind(kind as ScriptBlockKind)),
            ]),
        ) as Record<ScriptBlockKind, () => void>),
        block: whileEditable(() => sheet.current?.insertBlock(selected()?.id ?? null, { kind: "FREE" })),
        scene: whileEditable(() => sheet.current?.insertScene(selected()?.id ?? null, "Nueva escena")),
        link: whileEditable(() => setLinkedBlock(selected()?.id ?? null)),
        comment() {
            flushSync(() => openTab("comentarios"));
            window.document.getElementById(COMMENT_FIELD)?.focus();
        },
        record: actions.record.run,
        duplicate: () => actions.duplicate.run(),
        archive: !isReadOnly && (() => actions.setStatus.run("ARCHIVED")),
        remove: isReadOnly && (() => setIsDeleting(true)),
    });

    const desk: Desk = {
        script,
        isReadOnly,
        sheet,
        selection,
        comments,
        change: (fields) => document.change("Cambiar el guion", (last) => ({ ...last, ...fields })),
        flush: document.flush,
        replace: document.replace,
        duplicate: (audience?: Audience) => actions.duplicate.run(audience),
        linkSource: () => void bound.link.run(),
    };

    return (
        <DeskContext value={desk}>
            <Workspace
                title={script.title}
                field={<Title />}
                state={
                    <ScriptState save={document.save} onRetry={() => void document.flush().catch(() => {})} />
                }
                actions={<HeaderActions actions={actions} commands={bound} />}
            >
                <div className="desk-writing">
                    <Tools commands={{ ...bound, ...frame.actions }} {...frame} />
                    <SplitPane
                        name="escritorio-herramientas"
                        label="el panel de herramientas"
                        side="right"
                        size={TOOLS}
                        min={288}
                        max={560}
                        isOpen={frame.showsTools}
                        pane={<Panel tab={tab} onChange={setTab} />}
                    >
                        <div className="desk-sheet">
                            <Sheet
                                key={edition}
                                ref={sheet}
                                script={script}
                                isReadOnly={isReadOnly || document.isLocked}
                                comments={openComments}
                                onChange={document.write}
                                onSelect={(next) => selection.setState(next, true)}
                                onOpenMark={(mark) => openTab(mark === "comments" ? "comentarios" : "bloque")}
                            />
                        </div>
                    </SplitPane>
                </div>
            </Workspace>
            {linkedBlock && <Linking block={linkedBlock} onClose={() => setLinkedBlock(null)} />}
            <ConfirmDialog
                open={isDeleting}
                danger
                title="Eliminar el guion definitivamente"
                confirmLabel="Eliminar"
                busy={actions.remove.busy}
                onConfirm={() => actions.remove.run()}
                onClose={() => setIsDeleting(false)}
            >
                Se eliminarán «{script.title}», sus comentarios y su historial de versiones. Las grabaciones
                hechas con este guion no se tocan. Esta acción no se puede deshacer.
            </ConfirmDialog>
        </DeskContext>
    );
}

type LinkingProps = { block: string; onClose: () => void };

function Linking({ block, onClose }: LinkingProps) {
    const { sheet } = useDesk();
    const linked = useSelection((selection) =>
        selection?.block?.id === block ? selection.block.source_ids : undefined,
    );
    return (
        <SourcePicker
            linked={linked}
            onPick={({ id }) => sheet.current?.changeBlock(block, { source_ids: [...(linked ?? []), id] })}
            onClose={onClose}
        />
    );
}

export function OpenScript({ id, ...frame }: Frame & { id: string }) {
    const open = useOpenScript(id);
    const { data: script, error } = open.document;
    if (script && open.isReady) return <Writing open={open} script={script} {...frame} />;
    if (!error) return <Spinner label="Abriendo el guion…" />;
    return (
        <div className="desk-refusal">
            <Notice
                tone="warn"
                title="No se ha podido abrir el guion"
                body={error.message}
                recovery={error.recovery}
                action={<Button onClick={() => frame.onOpen(null)}>Cerrar</Button>}
            />
        </div>
    );
}
