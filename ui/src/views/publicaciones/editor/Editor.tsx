import { memo, useCallback, useEffect, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { Mend } from "../../../features/trash/Mend";
import { useKept } from "../../../hooks/useKept";
import { Button } from "../../../kit/Button";
import { catchFocus } from "../../../kit/focus";
import { Empty } from "../../../kit/Page";
import { Spinner } from "../../../kit/Progress";
import { SplitPane } from "../../../kit/SplitPane";
import { Workspace } from "../../../kit/Workspace";
import { Export } from "../dialogs/Export";
import { LinkSource } from "../dialogs/LinkSource";
import { Proposals } from "../dialogs/Proposals";
import { Variant } from "../dialogs/Variant";
import { Panel, REVIEW_TAB, type TabName } from "../panel/Panel";
import { cite } from "./cite";
import { DeskContext, isOffered } from "./desk";
import type { Draft } from "./draft";
import { Actions, Settings, State, Title } from "./Header";
import { Text } from "./Text";
import { useActions } from "./useActions";
import { useAiHelp } from "./useAiHelp";
import { useCalmDesk } from "./useCalmDesk";
import { useMeasured } from "./useMeasured";
import { type OpenPublication, textFieldOf, usePublication } from "./usePublication";
import { type DialogName, useTextCommands } from "./useTextCommands";

const TOOLS = 384;

const Tools = memo(Panel);

type WritingProps = {
    open: OpenPublication;
    draft: Draft;
    onOpen: (id: string) => void;
    onBack: () => void;
};

function Writing({ open, draft, onOpen, onBack }: WritingProps) {
    const { document, editing, edition, replace } = open;
    const { piece, rules } = draft.stored;
    const { id } = piece;
    const isReadOnly = piece.status === "ARCHIVED";
    const actions = useActions(id, open, onOpen);
    const ai = useAiHelp(id, document.flush, editing.written);
    const [tab, setTab] = useKept<TabName>("pestaña", "plataforma");
    const [showsTools, setShowsTools] = useKept("herramientas", true);
    const [dialog, setDialog] = useState<DialogName | null>(null);
    const [removing, setRemoving] = useState<string | null>(null);
    const [focused, setFocused] = useState<string | null>(null);
    const lastUnit = useRef<string>(null);

    // Whoever opens a text goes on with it, and begins with one that was just made.
    // biome-ignore lint/correctness/useExhaustiveDependencies: once
    useEffect(() => {
        const [first] = editing.units();
        if (first) catchFocus(textFieldOf(first.id));
    }, []);

    const { checking, measured, labels, parts } = useMeasured(id, draft);

    const onFocus = useCallback((unit: string) => {
        lastUnit.current = unit;
        setFocused(unit);
    }, []);
    const active = (parts.find((unit) => unit.id === focused) ?? parts[0])?.id ?? null;

    const commands = useTextCommands(open, draft, {
        measured,
        actions,
        ai,
        lastUnit,
        askToRemove: setRemoving,
        show: setDialog,
        toggleTools: () => setShowsTools(!showsTools),
        onBack,
    });

    // The button that leads there is gone afterwards, so the focus goes along.
    function showReview() {
        flushSync(() => {
            setTab("revision");
            setShowsTools(true);
        });
        window.document.getElementById(REVIEW_TAB)?.focus();
    }

    const desk = useCalmDesk({
        draft,
        isReadOnly,
        check: checking.data,
        unchecked: checking.error,
        measured,
        labels,
        active,
        editing,
        save: document.save,
        flush: document.flush,
        refresh: () => Promise.all([document.refetch(), checking.refetch()]),
        replace,
        actions,
        ai,
        onOpen,
        linkSource: () => setDialog("link"),
        cite: (source) => cite(editing, active, focused === active, source),
    });

    return (
        <DeskContext value={desk}>
            <Workspace
                title={draft.title}
                field={<Title edition={edition} />}
                state={<State />}
                actions={<Actions commands={commands} onReview={showReview} />}
            >
                <div className="pub-writing">
                    <Settings commands={commands} showsTools={showsTools} />
                    <SplitPane
                        name="publicaciones-herramientas"
                        label="el panel de herramientas"
                        side="right"
                        size={TOOLS}
                        min={304}
                        max={640}
                        isOpen={showsTools}
                        pane={<Tools tab={tab} onChange={setTab} />}
                    >
                        <Text
                            units={draft.units}
                            rules={rules}
                            measured={measured}
                            edition={edition}
                            isLocked={document.isLocked}
                            canRewrite={isOffered(ai.status, "REWRITE")}
                            commands={commands}
                            onFocus={onFocus}
                            removing={removing}
                            onRemoved={() => setRemoving(null)}
                        />
                    </SplitPane>
                </div>
            </Workspace>
            {dialog === "vary" && <Variant onClose={() => setDialog(null)} />}
            {dialog === "export" && (
                <Export
                    onClose={() => setDialog(null)}
                    onReview={() => {
                        setDialog(null);
                        showReview();
                    }}
                />
            )}
            {dialog === "link" && <LinkSource onClose={() => setDialog(null)} />}
            <Proposals />
        </DeskContext>
    );
}

type Props = { id: string; onOpen: (id: string) => void; onBack: () => void };

export function Editor({ id, onOpen, onBack }: Props) {
    const open = usePublication(id);
    const { data, error } = open.document;
    if (data) return <Writing open={open} draft={data} onOpen={onOpen} onBack={onBack} />;
    if (!error) return <Spinner label="Abriendo la publicación…" />;
    return (
        <Empty
            isPage
            icon="triangle"
            title={error.message}
            body={error.recovery ?? "Vuelve a la lista y ábrela de nuevo."}
            action={
                <div className="vm-row">
                    <Mend error={error} />
                    <Button onClick={onBack}>Volver a Publicaciones</Button>
                </div>
            }
        />
    );
}
