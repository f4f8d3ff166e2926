import { useEffect, useLayoutEffect, useMemo, useRef, useState } from "react";
import { flushSync } from "react-dom";
import type { Deck, SlidePresets } from "../../api/contracts";
import type { SlideFonts } from "../../features/slides/fonts";
import { type ElementKind, elementKinds } from "../../features/slides/kinds";
import { useDeckResources } from "../../features/slides/useDeckResources";
import { useSlideFonts } from "../../features/slides/useSlideFonts";
import { Mend } from "../../features/trash/Mend";
import { useCommands } from "../../hooks/commands";
import { useAction } from "../../hooks/useAction";
import { useKept } from "../../hooks/useKept";
import { useStable } from "../../hooks/useStable";
import { Button, IconButton, ToolButton } from "../../kit/Button";
import { ConfirmDialog } from "../../kit/Dialog";
import { catchFocus, takeFocus } from "../../kit/focus";
import { count } from "../../kit/format";
import { Loaded } from "../../kit/Loaded";
import { Menu } from "../../kit/Menu";
import { Empty } from "../../kit/Page";
import { SaveMark } from "../../kit/SaveMark";
import { SplitPane } from "../../kit/SplitPane";
import { FieldsOf } from "../../kit/unread";
import { ValidText } from "../../kit/ValidText";
import { Workspace } from "../../kit/Workspace";
import { deckCommands } from "./commands";
import { NewSlide, Template, Versions } from "./dialogs";
import {
    type Editor,
    EditorContext,
    type OpenDeck as Open,
    requireUnderstood,
    useDeck,
    useEditorOf,
} from "./editing/editor";
import { ExportDialog } from "./export/ExportDialog";
import { ELEMENT_FORM, Panel, type PanelTab } from "./panel/Panel";
import { Stage } from "./stage/Stage";
import { Strip, type StripEntry } from "./stage/Strip";
import { useShown } from "./stage/shown";

const STRIP = 184;
const PANEL = 304;
const LONGEST_TITLE = 200;

// Without a new title the last one stays: no save takes a deck without one.
function checkTitle(title: string) {
    if (!title.trim()) return "El mazo necesita un título.";
    return title.length > LONGEST_TITLE && `Caben ${LONGEST_TITLE} caracteres.`;
}

// The same list until one of its entries changes, so that a typed letter leaves the strip alone.
function useEntries({ slides }: Deck) {
    const entries = slides.map(
        ({ id, name, hidden }, index): StripEntry => ({
            id,
            label: `${index + 1}. ${name}`,
            isHidden: hidden,
        }),
    );
    const key = JSON.stringify(entries);
    return useMemo(() => JSON.parse(key) as StripEntry[], [key]);
}

// In the strip.
const currentSlide = () => document.querySelector<HTMLElement>("[data-slide][aria-current]");

type DialogName = "addSlide" | "removeSlide" | "versions" | "template" | "export";

type Props = { open: Open; deck: Deck; presets: SlidePresets; fonts: SlideFonts; onClose: () => void };

function Working({ open, deck, presets, fonts, onClose }: Props) {
    const base = useEditorOf(open, deck, presets);
    const { slide, index, element } = base;
    const resources = useDeckResources(deck);
    const { res, pictures } = resources;
    const [tab, setTab] = useKept<PanelTab>("pestaña", "lamina");
    const [showsStrip, setShowsStrip] = useKept("láminas", true);
    const [showsPanel, setShowsPanel] = useKept("propiedades", true);
    const [showsSafeZone, setShowsSafeZone] = useKept("zona segura", true);
    const [dialog, setDialog] = useState<DialogName | null>(null);
    const closeDialog = () => setDialog(null);

    // Whoever has just made a deck goes on writing, and its title is all there is to write in.
    const titlePlace = useRef<HTMLDivElement>(null);
    const wasEmpty = useRef(deck.slides.length === 0);
    useEffect(() => {
        if (wasEmpty.current) titlePlace.current?.querySelector("input")?.focus();
    }, []);

    // What had the focus may have gone: with the library, or because its addition was undone.
    // biome-ignore lint/correctness/useExhaustiveDependencies: it says when something else is shown
    useEffect(() => catchFocus(currentSlide()), [slide]);

    useLayoutEffect(
        () => useShown.setState({ now: { deck, fonts, res, pictures } }),
        [deck, fonts, res, pictures],
    );

    const editor: Editor = {
        ...base,
        open,
        resources,
        fonts,
        addSlide(label, added) {
            flushSync(() => {
                base.addSlide(label, added);
                setTab("lamina");
            });
            // On the first text of the new slide, where one begins to write.
            const first = added.elements.find(({ content }) => "text" in content);
            const box = first && document.querySelector<HTMLElement>(`[data-element="${first.id}"]`);
            takeFocus(box ?? currentSlide());
        },
        removeElement(id) {
            flushSync(() => base.removeElement(id));
            // What had the focus has gone with it.
            catchFocus(document.querySelector<HTMLElement>("[data-element]") ?? currentSlide());
        },
        select(nextSlide, nextElement) {
            base.select(nextSlide, nextElement);
            if (nextElement) setTab("componente");
        },
        write(isGoingOn = false) {
            flushSync(() => {
                setTab("componente");
                setShowsPanel(true);
            });
            const field = document
                .getElementById(ELEMENT_FORM)
                ?.querySelector<HTMLInputElement>("[data-first-focus], input, textarea");
            field?.focus();
            if (isGoingOn) field?.setSelectionRange(field.value.length, field.value.length);
        },
        go({ slide: wanted, elementId }) {
            flushSync(() => {
                closeDialog();
                base.select(wanted?.id, elementId);
                setTab("lamina");
                setShowsPanel(true);
            });
            if (elementId) editor.write();
        },
    };

    function add(kind: ElementKind) {
        let isAdded = false;
        flushSync(() => {
            isAdded = base.addElement(kind);
        });
        if (isAdded) editor.write();
    }

    const save = useAction(async () => {
        requireUnderstood(deck);
        await open.flush();
    });
    const bound = useCommands(deckCommands, {
        undo: open.undo,
        redo: open.redo,
        save: save.run,
        previous: index > 0 && (() => base.select(deck.slides[index - 1].id)),
        next: index < deck.slides.length - 1 && (() => base.select(deck.slides[index + 1].id)),
        addSlide: () => setDialog("addSlide"),
        duplicateSlide: slide && base.duplicateSlide,
        moveBefore: index > 0 && (() => base.moveSlide(slide.id, index - 1)),
        moveAfter: index < deck.slides.length - 1 && (() => base.moveSlide(slide.id, index + 1)),
        removeSlide: slide && (() => setDialog("removeSlide")),
        duplicate: element && base.duplicateElement,
        safeZone: () => setShowsSafeZone(!showsSafeZone),
        slides: () => setShowsStrip(!showsStrip),
        panel: () => setShowsPanel(!showsPanel),
        versions: () => setDialog("versions"),
        template: () => setDialog("template"),
        export: () => setDialog("export"),
    });

    const entries = useEntries(deck);
    const strip = useStable({
        select: (id: string) => base.select(id),
        move: base.moveSlide,
        add: () => setDialog("addSlide"),
    });

    return (
        <EditorContext value={editor}>
            <Workspace
                title={deck.title}
                field={
                    <div ref={titlePlace} className="deck-title">
                        <IconButton icon="arrowLeft" label="Volver a todos los mazos" onClick={onClose} />
                        <FieldsOf value={deck.id}>
                            <ValidText
                                label="Título del mazo"
                                hideLabel
                                value={deck.title}
                                check={checkTitle}
                                onChange={(title) =>
                                    base.change(
                                        "Escribir título del mazo",
                                        (last) => ({ ...last, title }),
                                        "título",
                                    )
                                }
                            />
                        </FieldsOf>
                    </div>
                }
                state={<SaveMark {...open.save} onRetry={() => void open.flush().catch(() => {})} />}
                actions={
                    <>
                        <ToolButton action={bound.undo} />
                        <ToolButton action={bound.redo} />
                        <ToolButton action={bound.versions} />
                        <ToolButton action={bound.template} />
                        <ToolButton action={{ ...bound.slides, checked: showsStrip }} />
                        <ToolButton action={{ ...bound.panel, checked: showsPanel }} />
                        <ToolButton action={bound.export} text />
                    </>
                }
            >
                <div className="deck">
                    <SplitPane
                        name="laminas-tira"
                        label="las láminas"
                        side="left"
                        size={STRIP}
                        min={136}
                        max={320}
                        isOpen={showsStrip}
                        pane={
                            <Strip
                                entries={entries}
                                current={slide?.id}
                                onSelect={strip.select}
                                onMove={strip.move}
                                onAdd={strip.add}
                            />
                        }
                    >
                        <SplitPane
                            name="laminas-propiedades"
                            label="las propiedades"
                            side="right"
                            size={PANEL}
                            min={272}
                            max={480}
                            isOpen={showsPanel}
                            pane={<Panel tab={tab} onChange={setTab} onClose={() => setShowsPanel(false)} />}
                        >
                            {slide ? (
                                <div className="deck__work">
                                    <div
                                        className="vm-toolbar"
                                        role="toolbar"
                                        aria-label="Añadir componentes"
                                    >
                                        {(Object.keys(elementKinds) as ElementKind[]).map((kind) => (
                                            <IconButton
                                                key={kind}
                                                icon={elementKinds[kind].icon}
                                                label={elementKinds[kind].label}
                                                onClick={() => add(kind)}
                                            />
                                        ))}
                                        <span className="vm-toolbar__sep" />
                                        <ToolButton action={{ ...bound.safeZone, checked: showsSafeZone }} />
                                        <Menu
                                            label="Más acciones de la lámina"
                                            align="end"
                                            items={[
                                                bound.duplicateSlide,
                                                bound.moveBefore,
                                                bound.moveAfter,
                                                "separator",
                                                { ...bound.removeSlide, danger: true },
                                            ]}
                                        />
                                    </div>
                                    <Stage {...{ fonts, res, pictures, showsSafeZone }} />
                                </div>
                            ) : (
                                <Empty
                                    icon="slides"
                                    title="Este mazo aún no tiene láminas"
                                    body="Empieza por una portada o elige otra composición. Todo nace vacío: el contenido lo pones tú."
                                    action={
                                        <Button
                                            variant="primary"
                                            ref={catchFocus}
                                            onClick={() => bound.addSlide.run()}
                                        >
                                            Añadir la primera lámina
                                        </Button>
                                    }
                                />
                            )}
                        </SplitPane>
                    </SplitPane>
                </div>
            </Workspace>
            {dialog === "addSlide" && <NewSlide onClose={closeDialog} />}
            {dialog === "versions" && <Versions onClose={closeDialog} />}
            {dialog === "template" && <Template onClose={closeDialog} />}
            {dialog === "export" && <ExportDialog onClose={closeDialog} />}
            <ConfirmDialog
                open={dialog === "removeSlide" && slide !== undefined}
                danger
                title="Eliminar lámina"
                confirmLabel="Eliminar lámina"
                onConfirm={() => {
                    closeDialog();
                    base.removeSlide();
                }}
                onClose={closeDialog}
            >
                Se eliminará «{slide?.name}» con{" "}
                {count(slide?.elements.length ?? 0, "componente", "componentes")}. Puedes recuperarla con
                Deshacer.
            </ConfirmDialog>
        </EditorContext>
    );
}

type OpenProps = { id: string; presets: SlidePresets; onClose: () => void };

export function OpenDeck({ id, presets, onClose }: OpenProps) {
    const open = useDeck(id);
    const fonts = useSlideFonts();
    if (open.error && !open.data)
        return (
            <Empty
                isPage
                icon="triangle"
                title={open.error.message}
                body={open.error.recovery ?? "Vuelve a la lista de mazos y ábrelo de nuevo."}
                action={
                    <div className="vm-row">
                        <Mend error={open.error} />
                        <Button onClick={onClose}>Volver a todos los mazos</Button>
                    </div>
                }
            />
        );
    return (
        <Loaded from={open} label="Cargando…">
            {(deck) => (
                <Loaded from={fonts} label="Cargando tipografías…">
                    {(loaded) => <Working {...{ open, deck, presets, onClose }} fonts={loaded} />}
                </Loaded>
            )}
        </Loaded>
    );
}
