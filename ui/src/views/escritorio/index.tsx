import { useEffect, useId, useRef, useState } from "react";
import { useCommands } from "../../hooks/commands";
import { useAddress } from "../../hooks/useAddress";
import { useKept } from "../../hooks/useKept";
import { Button } from "../../kit/Button";
import { Empty } from "../../kit/Page";
import { SplitPane } from "../../kit/SplitPane";
import { useSize } from "../../kit/useSize";
import { deskCommands } from "./commands";
import { FromTranscript } from "./dialogs/FromTranscript";
import { ImportText } from "./dialogs/ImportText";
import { NewScript } from "./dialogs/NewScript";
import { OpenScript } from "./OpenScript";
import { Shelf, useShelfFilter } from "./Shelf";
import "./escritorio.css";

const SHELF = 272;
const TOOLS = 336;
// What sixty letters a line need, with what stands beside them.
const TEXT = 720;

type DialogName = "create" | "importText" | "reuse";

export default function Escritorio() {
    const address = useAddress("escritorio");
    const id = address.get("guion");
    const source = address.get("fuente");
    const wantsNew = address.get("nuevo") === "1";
    const [, setStatus] = useShelfFilter();
    const [chosen, setDialog] = useState<DialogName | null>(null);
    const dialog = wantsNew ? "create" : chosen;
    const [showsShelf, setShowsShelf] = useKept("estante", true);
    const [showsTools, setShowsTools] = useKept("herramientas", true);
    const [area, { width }] = useSize<HTMLDivElement>();
    const floating = useRef<HTMLDivElement>(null);
    const floatingId = useId();
    const [isFloating, setIsFloating] = useState(false);

    useEffect(() => {
        if (isFloating) floating.current?.querySelector("input")?.focus();
    }, [isFloating]);

    const isOpen = id !== null;
    // The text comes first: where the shelf would take its room, it lies over it when it is called.
    const hasRoom = !isOpen || width >= SHELF + TEXT + (showsTools ? TOOLS : 0);
    const actions = useCommands(deskCommands, {
        create: () => setDialog("create"),
        importText: () => setDialog("importText"),
        reuse: () => setDialog("reuse"),
        shelf: isOpen && (() => (hasRoom ? setShowsShelf(!showsShelf) : floating.current?.togglePopover())),
        tools: isOpen && (() => setShowsTools(!showsTools)),
    });

    // One step back leads to the last script, never to the dialog again.
    const show = (script: string | null) =>
        address.put({ guion: script, nuevo: null, fuente: null }, { replace: wantsNew });

    function open(script: string) {
        floating.current?.hidePopover();
        show(script);
    }

    function openNew(script: string) {
        setDialog(null);
        setStatus("DRAFT");
        open(script);
    }

    function closeDialog() {
        setDialog(null);
        if (wantsNew) address.put({ nuevo: null, fuente: null }, { replace: true });
    }

    const shelf = <Shelf openId={id} onOpen={open} actions={actions} />;
    return (
        <div ref={area} className="desk">
            <SplitPane
                name="escritorio-estante"
                label="el estante"
                side="left"
                size={SHELF}
                min={224}
                max={400}
                isOpen={hasRoom && (showsShelf || !isOpen)}
                pane={shelf}
            >
                {id ? (
                    <OpenScript
                        key={id}
                        id={id}
                        actions={actions}
                        showsShelf={hasRoom ? showsShelf : isFloating}
                        floatingShelf={hasRoom ? undefined : floatingId}
                        showsTools={showsTools}
                        onOpen={show}
                        onShowTools={setShowsTools}
                    />
                ) : (
                    <Empty
                        isPage
                        icon="pen"
                        title="Elige un guion o empieza uno nuevo"
                        body="Escribe por escenas, enlaza cada afirmación a su fuente y comprueba la legibilidad antes de grabar."
                        action={
                            <>
                                <Button variant="primary" onClick={() => actions.create.run()}>
                                    Nuevo guion
                                </Button>
                                <Button onClick={() => actions.importText.run()}>Importar texto</Button>
                            </>
                        }
                    />
                )}
            </SplitPane>
            <div
                ref={floating}
                id={floatingId}
                popover="auto"
                role="dialog"
                aria-label="Estante de guiones"
                className="desk-floating"
                onBeforeToggle={({ newState, currentTarget }) => {
                    // Below the button by which it is closed again.
                    const tools = currentTarget.parentElement?.querySelector(".desk-tools");
                    if (newState === "open" && tools)
                        currentTarget.style.top = `${tools.getBoundingClientRect().bottom}px`;
                }}
                onToggle={({ newState, target, currentTarget }) => {
                    if (target === currentTarget) setIsFloating(newState === "open");
                }}
            >
                {isFloating && shelf}
            </div>
            {dialog === "create" && <NewScript source={source} onCreated={openNew} onClose={closeDialog} />}
            {dialog === "importText" && <ImportText onCreated={openNew} onClose={closeDialog} />}
            {dialog === "reuse" && <FromTranscript onCreated={openNew} onClose={closeDialog} />}
        </div>
    );
}
