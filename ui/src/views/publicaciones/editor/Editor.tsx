import { memo, useCallback, useDeferredValue, useEffect, useMemo, useRef, useState } from "react";
import { flushSync } from "react-dom";
import type { SourceRecord } from "../../../api/contracts";
import { AddSource } from "../../../features/sources/adding/AddSource";
import { shortReference } from "../../../features/sources/references";
import { Mend } from "../../../features/trash/Mend";
import { isEmpty, joinSources } from "../../../features/writing/units";
import { useCommands } from "../../../hooks/commands";
import { notify } from "../../../hooks/notify";
import { useKept } from "../../../hooks/useKept";
import { useMethod } from "../../../hooks/useMethod";
import { Button } from "../../../kit/Button";
import { catchFocus, takeFocus } from "../../../kit/focus";
import { Empty } from "../../../kit/Page";
import { Spinner } from "../../../kit/Progress";
import { SplitPane } from "../../../kit/SplitPane";
import { Workspace } from "../../../kit/Workspace";
import { textCommands } from "../commands";
import { Export } from "../dialogs/Export";
import { Proposals } from "../dialogs/Proposals";
import { Variant } from "../dialogs/Variant";
import { Panel, REVIEW_TAB, type TabName } from "../panel/Panel";
import { measure } from "../text/measure";
import { addUnit, isMailLine, joinUnit, labelsOf, moveUnit, removeUnit, splitUnit } from "../text/units";
import { type Desk, DeskContext, isOffered } from "./desk";
import type { Draft } from "./draft";
import { Actions, Settings, State, Title } from "./Header";
import { Text } from "./Text";
import { useActions } from "./useActions";
import { useAiHelp } from "./useAiHelp";
import { type OpenPublication, textFieldOf, usePublication } from "./usePublication";

const TOOLS = 384;
// What is typed letter by letter.
const texts = ["units", "title", "brief", "stored"];
const noReferences = { references: [], coi_statements: [] };

const Tools = memo(Panel);

type DialogName = "vary" | "export" | "link";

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
    const actions = useActions(id, piece.status, open, onOpen);
    const ai = useAiHelp(id, document.flush, editing.written);
    const [tab, setTab] = useKept<TabName>("pestaña", "plataforma");
    const [showsTools, setShowsTools] = useKept("herramientas", true);
    const [dialog, setDialog] = useState<DialogName | null>(null);
    const [removing, setRemoving] = useState<string | null>(null);
    const [focused, setFocused] = useState<string | null>(null);
    const last = useRef<string>(null);

    // Whoever opens a text goes on with it, and begins with one that was just made.
    // biome-ignore lint/correctness/useExhaustiveDependencies: once
    useEffect(() => {
        const [first] = editing.units();
        if (first) catchFocus(textFieldOf(first.id));
    }, []);

    const checking = useMethod(
        "editorial.publication_check",
        { piece_id: id },
        { changes: ["piece", "script", "source", "conflict"] },
    );
    const check = checking.data;

    // All but the letters themselves may come a moment later.
    const shown = useDeferredValue(draft);
    const measured = useMemo(
        () =>
            measure(shown.stored.rules, shown.units, {
                ...(check ?? noReferences),
                include_references: shown.include_references,
                include_coi: shown.include_coi,
                number_units: shown.number_units,
            }),
        [shown, check],
    );

    const onFocus = useCallback((unit: string) => {
        last.current = unit;
        setFocused(unit);
    }, []);
    const parts = shown.units.filter((unit) => !isMailLine(unit));
    const active = (parts.find((unit) => unit.id === focused) ?? parts[0])?.id ?? null;

    const change = !isReadOnly && !document.isLocked;
    const onUnit = (run: (unit: string) => unknown) =>
        change &&
        (() => {
            const [first, second] = editing.units();
            const unit = last.current ?? (second ? null : first?.id);
            if (unit) run(unit);
            else if (first) takeFocus(textFieldOf(first.id));
        });
    const inParts = rules.multi_unit;
    const commands = useCommands(textCommands, {
        undo: change && document.undo && editing.undo,
        redo: change && document.redo && editing.redo,
        rewrite:
            isOffered(ai.status, "REWRITE") &&
            !ai.busy &&
            onUnit((unit) => ai.ask({ kind: "REWRITE", unit_id: unit, audience: draft.audience })),
        up: inParts && onUnit((unit) => editing.edit("Mover", (all) => moveUnit(all, unit, -1))),
        down: inParts && onUnit((unit) => editing.edit("Mover", (all) => moveUnit(all, unit, 1))),
        split:
            inParts &&
            onUnit((unit) => {
                const at = textFieldOf(unit)?.selectionStart;
                editing.edit("Partir", (all) => splitUnit(all, unit, at ?? Number.POSITIVE_INFINITY));
            }),
        join: inParts && onUnit((unit) => editing.edit("Unir", (all) => joinUnit(all, unit))),
        add: inParts && onUnit((unit) => editing.edit("Añadir", (all) => addUnit(rules.kind, all, unit))),
        remove:
            inParts &&
            onUnit((unit) => {
                const one = editing.units().find((other) => other.id === unit);
                if (!one) return;
                if (isEmpty(one)) editing.edit("Eliminar una unidad", (all) => removeUnit(all, unit));
                else if (removeUnit(editing.units(), unit)) setRemoving(unit);
            }),
        link: !isReadOnly && (() => setDialog("link")),
        tools: () => setShowsTools(!showsTools),
        copy: measured.units > 0 && !isReadOnly && actions.copy.run,
        save: measured.units > 0 && !isReadOnly && (() => setDialog("export")),
        vary: measured.units > 0 && !isReadOnly && (() => setDialog("vary")),
        archive: !isReadOnly && (() => actions.setStatus.run("ARCHIVED")),
        back: onBack,
    });

    const labels = useMemo(() => labelsOf(rules.kind, shown.units), [rules.kind, shown.units]);

    function link(source: string) {
        const unit = editing.units().find((other) => other.id === active);
        if (unit)
            editing.write(
                unit.id,
                { source_ids: joinSources(unit.source_ids, [source]) },
                "Vincular una fuente",
            );
    }

    // Where the author was writing, in the place of what is selected there.
    function cite(source: SourceRecord) {
        const unit = editing.units().find((other) => other.id === active);
        if (!unit) return;
        const field = focused === unit.id ? textFieldOf(unit.id) : null;
        const [start, end] = [field?.selectionStart, field?.selectionEnd].map(
            (place) => place ?? unit.text.length,
        );
        const before = unit.text.slice(0, start);
        const text = `${before}${/\S$/.test(before) ? " " : ""}(${shortReference(source)})`;
        editing.write(
            unit.id,
            {
                text: text + unit.text.slice(end),
                source_ids: joinSources(unit.source_ids, [source.id]),
            },
            "Insertar una cita",
        );
        editing.goTo({ id: unit.id, at: text.length });
        notify.ok("Cita insertada", "Edítala como cualquier otro texto: la referencia completa va aparte.");
    }

    // The button that leads there is gone afterwards, so the focus goes along.
    function showReview() {
        flushSync(() => {
            setTab("revision");
            setShowsTools(true);
        });
        window.document.getElementById(REVIEW_TAB)?.focus();
    }

    const desk: Desk = {
        draft,
        isReadOnly,
        check,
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
        cite,
    };

    // A letter shows at once, and what stands around the text follows. Whatever else is changed there shows at once too.
    // So does the end of a proposal: while its dialog is open, the text can't take the caret.
    const later = useDeferredValue(desk);
    const isWriting =
        ai.proposal === later.ai.proposal &&
        Object.entries(draft).every(
            ([name, value]) => texts.includes(name) || value === later.draft[name as keyof Draft],
        );

    return (
        <DeskContext value={isWriting ? later : desk}>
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
            {dialog === "link" && (
                <AddSource
                    tab="biblioteca"
                    several
                    linked={draft.units.find((unit) => unit.id === active)?.source_ids}
                    onPick={(source) => {
                        link(source.id);
                        notify.ok(
                            "Fuente vinculada",
                            parts.length > 1
                                ? `A ${labels.get(active ?? "")}.`
                                : "Aparecerá en las referencias de la pieza.",
                        );
                    }}
                    onClose={() => setDialog(null)}
                />
            )}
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
