import { type ReactNode, useEffect, useRef } from "react";
import type { EditDecisionList, SessionOverview } from "../../api/contracts";
import { useCommands } from "../../hooks/commands";
import { useAction } from "../../hooks/useAction";
import { useAddress } from "../../hooks/useAddress";
import { useKept } from "../../hooks/useKept";
import { useParts } from "../../hooks/useParts";
import { ToolButton } from "../../kit/Button";
import { SaveMark } from "../../kit/SaveMark";
import { SplitPane } from "../../kit/SplitPane";
import { Assistant } from "./assistant/Assistant";
import { useAssistant } from "./assistant/useAssistant";
import { BehindWarning } from "./BehindWarning";
import { commands } from "./commands";
import { whereLeft } from "./editing/cursor";
import { editsOf } from "./editing/edits";
import { maskAsked } from "./editing/maskFindings";
import type { OpenList } from "./editing/openList";
import { useMeaning } from "./editing/useMeaning";
import { useStepNotice } from "./editing/useStepNotice";
import { keepFocus } from "./inspector/handFocus";
import { Inspector } from "./inspector/Inspector";
import { MaskWarnings } from "./MaskWarnings";
import { Picture } from "./player/Picture";
import { usePiecePlayer } from "./player/usePiecePlayer";
import { RenamePiece } from "./RenamePiece";
import { SubtitleWarnings } from "./SubtitleWarnings";
import type { Board } from "./timeline/board";
import { Timeline } from "./timeline/Timeline";
import "./editor.css";

const itemsOf = ({ tracks }: EditDecisionList) => tracks.flatMap(({ items }) => items.map(({ id }) => id));

type Props = {
    open: OpenList;
    overview: SessionOverview;
    // What else can be done with the piece.
    actions?: ReactNode;
};

export function Editor({ open, overview, actions }: Props) {
    const player = usePiecePlayer(open, overview);
    const { id } = open.list;
    useEffect(() => {
        const left = whereLeft(id);
        player.seek(left.at);
        return () => {
            left.at = player.now;
        };
    }, [player, id]);
    const address = useAddress("montaje");
    const moment = address.get("momento");
    // biome-ignore lint/correctness/useExhaustiveDependencies: once for each link that was followed
    useEffect(() => {
        if (moment === null) return;
        player.seek(Number(moment) * 1e9 || 0);
        address.put({ momento: null }, { replace: true });
    }, [player, moment]);
    const asked = address.get("tapar");
    const cover = useAction((finding: string) => maskAsked(open, overview.session, player, finding));
    // biome-ignore lint/correctness/useExhaustiveDependencies: once for each link that was followed
    useEffect(() => {
        if (asked === null) return;
        address.put({ tapar: null }, { replace: true });
        void cover.run(asked);
    }, [asked]);
    useMeaning(open);
    useStepNotice(open);
    useParts(open.list, itemsOf);
    const assistant = useAssistant(open);
    const [isAssisted, setIsAssisted] = useKept("asistente", false);
    const board = useRef<Board | null>(null);
    const bound = useCommands(commands, {
        ...editsOf(open, player),
        zoomIn: () => board.current?.view.zoom(1),
        zoomOut: () => board.current?.view.zoom(-1),
        showAll: () => board.current?.view.showAll(),
        assistant: () => setIsAssisted((isOpen) => !isOpen),
    });
    const undo = { ...bound.undo, label: open.undoLabel ? `Deshacer: ${open.undoLabel}` : "Deshacer" };
    const redo = { ...bound.redo, label: open.redoLabel ? `Rehacer: ${open.redoLabel}` : "Rehacer" };

    return (
        <div className="editor">
            {/* biome-ignore lint/a11y/noStaticElementInteractions: its buttons are what is worked with */}
            <div className="vm-toolbar editor__bar" onMouseDown={keepFocus}>
                {/* Before what is as long as it says. Otherwise they would move away below the pointer. */}
                <ToolButton action={undo} />
                <ToolButton action={redo} />
                <span className="vm-toolbar__sep" />
                <h2 title={open.list.title}>{open.list.title}</h2>
                <RenamePiece open={open} />
                <SaveMark {...open.progress} onRetry={() => void open.save().catch(() => {})} />
                <div className="editor__actions">
                    <ToolButton text action={{ ...bound.assistant, checked: isAssisted }} />
                    {actions}
                </div>
            </div>
            <BehindWarning open={open} />
            <MaskWarnings open={open} />
            <SubtitleWarnings open={open} player={player} />
            <SplitPane
                name="montaje.linea"
                label="la línea de tiempo"
                side="bottom"
                size={260}
                min={140}
                max={640}
                pane={
                    // biome-ignore lint/a11y/noStaticElementInteractions: its buttons are what is worked with
                    <div className="editor__timeline" onMouseDown={keepFocus}>
                        <div className="editor__tools" role="group" aria-label="Línea de tiempo">
                            <ToolButton size="sm" text action={bound.split} />
                            <ToolButton size="sm" action={bound.removeBefore} />
                            <ToolButton size="sm" action={bound.removeAfter} />
                            <ToolButton size="sm" action={bound.remove} />
                            <span className="vm-toolbar__sep" />
                            <ToolButton size="sm" action={bound.markStart} />
                            <ToolButton size="sm" action={bound.markEnd} />
                            <ToolButton size="sm" action={bound.marker} />
                            <ToolButton size="sm" action={bound.toggle} />
                            <div className="editor__actions">
                                <ToolButton size="sm" action={bound.zoomOut} />
                                <ToolButton size="sm" action={bound.zoomIn} />
                                <ToolButton size="sm" action={bound.showAll} />
                            </div>
                        </div>
                        <Timeline open={open} overview={overview} player={player} board={board} />
                    </div>
                }
            >
                <div className="editor__top">
                    <Picture open={open} overview={overview} player={player} actions={bound} />
                    {isAssisted ? (
                        <Assistant {...{ open, player, assistant }} onClose={() => setIsAssisted(false)} />
                    ) : (
                        <Inspector open={open} overview={overview} player={player} />
                    )}
                </div>
            </SplitPane>
        </div>
    );
}
