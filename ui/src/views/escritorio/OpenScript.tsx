import { useMemo, useState } from "react";
import { flushSync } from "react-dom";
import type { Script, ScriptComment } from "../../api/contracts";
import { AddSource } from "../../features/sources/adding/AddSource";
import { Mend } from "../../features/trash/Mend";
import type { BoundCommand } from "../../hooks/commands";
import { notify } from "../../hooks/notify";
import { useKept } from "../../hooks/useKept";
import { useParts } from "../../hooks/useParts";
import { Button } from "../../kit/Button";
import { ConfirmDialog } from "../../kit/Dialog";
import { Empty } from "../../kit/Page";
import { Spinner } from "../../kit/Progress";
import { SplitPane } from "../../kit/SplitPane";
import { Workspace } from "../../kit/Workspace";
import { type Desk, DeskContext, type TabName, useDesk, useSelection } from "./desk";
import { HeaderActions, ScriptState, Title } from "./Header";
import { COMMENT_FIELD } from "./panel/Comments";
import { Panel } from "./panel/Panel";
import { RewriteProposal } from "./panel/Rewriting";
import { Sheet } from "./sheet/Sheet";
import { Tools } from "./Tools";
import { type OpenScriptState, useOpenScript } from "./useOpenScript";
import { useRewriting } from "./useRewriting";
import { useScriptActions } from "./useScriptActions";
import { useScriptCommands } from "./useScriptCommands";

const TOOLS = 336;

// How many are still open.
function countByBlock(comments: ScriptComment[]) {
    const counts: Record<string, number> = {};
    for (const { block_id: block, resolved } of comments)
        if (block && !resolved) counts[block] = (counts[block] ?? 0) + 1;
    return counts;
}

const blockIds = ({ scenes }: Script) => scenes.flatMap(({ blocks }) => blocks.map(({ id }) => id));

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
    const { document, comments, commentsError, sheet, selection } = open;
    const isReadOnly = script.status === "ARCHIVED";
    useParts(script, blockIds);
    const actions = useScriptActions(script, document, frame.onOpen);
    const [tab, setTab] = useKept<TabName>("pestaña", "bloque");
    const [linkedBlock, setLinkedBlock] = useState<string | null>(null);
    const [isDeleting, setIsDeleting] = useState(false);

    const marks = useMemo(() => countByBlock(comments), [comments]);

    function openTab(name: TabName) {
        setTab(name);
        frame.onShowTools(true);
    }

    const rewriting = useRewriting({ script, sheet, flush: document.flush }, (block) => {
        sheet.current?.select({ id: block });
        openTab("bloque");
        rewriting.show(block);
    });

    const bound = useScriptCommands(open, {
        isReadOnly,
        actions,
        link: (block) => setLinkedBlock(block),
        comment() {
            flushSync(() => openTab("comentarios"));
            window.document.getElementById(COMMENT_FIELD)?.focus();
        },
        rewrite: rewriting.isOffered
            ? rewriting.ask
            : () => notify.info("No hay reescritura asistida", rewriting.note ?? ""),
        remove: () => setIsDeleting(true),
    });

    const desk: Desk = {
        script,
        isReadOnly,
        sheet,
        selection,
        comments,
        commentsError,
        change: (fields) => document.change("Cambiar el guion", (last) => ({ ...last, ...fields })),
        flush: document.flush,
        replace: document.replace,
        duplicate: actions.duplicate.run,
        linkSource: () => void bound.link.run(),
        rewriting,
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
                    <Tools
                        commands={{ ...bound, ...frame.actions }}
                        showsShelf={frame.showsShelf}
                        floatingShelf={frame.floatingShelf}
                        showsTools={frame.showsTools}
                    />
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
                                ref={sheet}
                                script={script}
                                isReadOnly={isReadOnly || document.isLocked}
                                comments={marks}
                                onChange={document.write}
                                onSelect={(next) => selection.setState(next, true)}
                                onOpenMark={(mark) => openTab(mark === "comments" ? "comentarios" : "bloque")}
                            />
                        </div>
                    </SplitPane>
                </div>
            </Workspace>
            <RewriteProposal />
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
                Se eliminarán «{script.title}», sus comentarios, las afirmaciones revisadas en él y su
                historial de versiones. Las grabaciones hechas con este guion no se tocan, pero sus piezas
                aprobadas tendrán que firmarse de nuevo. Esta acción no se puede deshacer.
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
        <AddSource
            tab="biblioteca"
            several
            linked={linked}
            onPick={({ id, title }) => {
                sheet.current?.changeBlock(block, { source_ids: [...(linked ?? []), id] });
                notify.ok("Fuente enlazada", `«${title || "(sin título)"}»`);
            }}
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
        <Empty
            isPage
            icon="triangle"
            title="No se ha podido abrir el guion"
            body={[error.message, error.recovery].filter(Boolean).join(" ")}
            action={
                <div className="vm-row">
                    <Mend error={error} />
                    <Button onClick={() => frame.onOpen(null)}>Cerrar</Button>
                </div>
            }
        />
    );
}
