import { useEffect, useLayoutEffect, useState } from "react";
import { flushSync } from "react-dom";
import { Link } from "react-router";
import type { Deck, SlidePresets } from "../../api/contracts";
import type { SlideFonts } from "../../features/slides/fonts";
import { useDeckResources } from "../../features/slides/useDeckResources";
import { useSlideFonts } from "../../features/slides/useSlideFonts";
import { Mend } from "../../features/trash/Mend";
import { useCommands } from "../../hooks/commands";
import { useAction } from "../../hooks/useAction";
import { useKept } from "../../hooks/useKept";
import { useParts } from "../../hooks/useParts";
import { Button, ToolButton } from "../../kit/Button";
import { catchFocus } from "../../kit/focus";
import { Loaded } from "../../kit/Loaded";
import { Empty } from "../../kit/Page";
import { SaveMark } from "../../kit/SaveMark";
import { SplitPane } from "../../kit/SplitPane";
import { Workspace } from "../../kit/Workspace";
import { viewAddress } from "../../labels/addresses";
import { deckCommands } from "./commands";
import { DeckTitle } from "./DeckTitle";
import { NewSlide, Template, Versions } from "./dialogs";
import { changedSlide } from "./editing/changed";
import {
    EditorContext,
    type OpenDeck as Open,
    partsOf,
    requireUnderstood,
    useDeck,
    useEditorOf,
} from "./editing/editor";
import { ExportDialog } from "./export/ExportDialog";
import { currentSlide, leading } from "./leading";
import { Panel, type PanelTab } from "./panel/Panel";
import { SlideTools } from "./SlideTools";
import { DeckStrip } from "./stage/DeckStrip";
import { Stage } from "./stage/Stage";
import { useShown } from "./stage/shown";

const STRIP = 184;
const PANEL = 304;

type DialogName = "addSlide" | "versions" | "template" | "export";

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
    useParts(deck, partsOf);

    // What had the focus may have gone: with the library, or because its addition was undone.
    // biome-ignore lint/correctness/useExhaustiveDependencies: they say when something else is shown
    useEffect(() => catchFocus(currentSlide()), [slide?.id, slide?.elements.length]);

    useLayoutEffect(
        () => useShown.setState({ now: { deck, fonts, res, pictures } }),
        [deck, fonts, res, pictures],
    );

    const around = { setTab, showPanel: () => setShowsPanel(true), closeDialog };
    const editor = { ...leading(base, around), open, resources, fonts };

    // Whoever takes a step back sees what has changed by it.
    function showing(step: typeof open.undo) {
        flushSync(() => step?.());
        const changed = changedSlide(deck, useShown.getState().now?.deck ?? deck, slide?.id);
        if (changed) base.select(changed);
    }
    const save = useAction(async () => {
        requireUnderstood(deck);
        await open.flush();
    });
    const bound = useCommands(deckCommands, {
        undo: open.undo && (() => showing(open.undo)),
        redo: open.redo && (() => showing(open.redo)),
        save: save.run,
        previous: index > 0 && (() => base.select(deck.slides[index - 1].id)),
        next: index < deck.slides.length - 1 && (() => base.select(deck.slides[index + 1].id)),
        addSlide: () => setDialog("addSlide"),
        duplicateSlide: slide && base.duplicateSlide,
        moveBefore: index > 0 && (() => base.moveSlide(slide.id, index - 1)),
        moveAfter: index < deck.slides.length - 1 && (() => base.moveSlide(slide.id, index + 1)),
        removeSlide: slide && (() => base.removeSlide(slide.id)),
        duplicate: element && editor.duplicateElement,
        safeZone: () => setShowsSafeZone(!showsSafeZone),
        slides: () => setShowsStrip(!showsStrip),
        panel: () => setShowsPanel(!showsPanel),
        versions: () => setDialog("versions"),
        template: () => setDialog("template"),
        export: () => setDialog("export"),
    });

    return (
        <EditorContext value={editor}>
            <Workspace
                title={deck.title}
                field={<DeckTitle onClose={onClose} />}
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
                        pane={<DeckStrip onAdd={() => setDialog("addSlide")} />}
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
                                    <SlideTools commands={bound} showsSafeZone={showsSafeZone} />
                                    <Stage {...{ fonts, res, pictures, showsSafeZone }} />
                                </div>
                            ) : (
                                <Empty
                                    icon="slides"
                                    title="Este mazo aún no tiene láminas"
                                    body={
                                        <>
                                            Empieza por una portada o elige otra composición. Todo nace vacío:
                                            el contenido lo pones tú. Si partes de un guion, crea antes su
                                            texto de carrusel en{" "}
                                            <Link to={viewAddress("publicaciones")}>Publicaciones</Link>: se
                                            revisa frase a frase, y de él sale el mazo.
                                        </>
                                    }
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
