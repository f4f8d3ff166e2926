import { useEffect, useState } from "react";
import type { DeckSummary, DeckTemplateSummary, SlidePresets } from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { useCommands } from "../../../hooks/commands";
import { useAction } from "../../../hooks/useAction";
import { useFirst } from "../../../hooks/useFirst";
import { useKept } from "../../../hooks/useKept";
import { useMethod } from "../../../hooks/useMethod";
import { Badge } from "../../../kit/Badge";
import { Button, IconButton } from "../../../kit/Button";
import { ConfirmDialog } from "../../../kit/Dialog";
import { catchFocus } from "../../../kit/focus";
import { count, formatDate } from "../../../kit/format";
import { Loaded } from "../../../kit/Loaded";
import { oneStop } from "../../../kit/listStops";
import { Empty, Page, Panel } from "../../../kit/Page";
import { Switch } from "../../../kit/Toggle";
import { forgetUnread } from "../../../kit/unread";
import { libraryCommands } from "../commands";
import { partsOf } from "../editing/editor";
import { NewDeck } from "./NewDeck";

type RowProps = {
    deck: DeckSummary;
    // The one that was open last.
    left: string | null;
    onOpen: (id: string) => void;
    onRemove: (deck: DeckSummary) => void;
};

function Row({ deck, left, onOpen, onRemove }: RowProps) {
    const { id, title, archived } = deck;
    const duplicate = useAction(() => rpc("slides.deck_duplicate", { id }));
    const archive = useAction(() => rpc("slides.deck_archive", { id, archived: !archived }));
    return (
        <li className="vm-list__item">
            <button
                type="button"
                ref={id === left ? catchFocus : undefined}
                className="decks__name"
                disabled={deck.damaged}
                onClick={() => onOpen(id)}
            >
                <strong>{title}</strong>
                <span className="muted">
                    {deck.damaged
                        ? "Está dañado y no se puede abrir. Restaura una copia de seguridad anterior."
                        : `${deck.format_label} · ${count(deck.slide_count, "lámina", "láminas")}`}
                </span>
                <span className="muted">
                    Editado el {formatDate(deck.updated_at, { time: true })} · revisión {deck.revision}
                </span>
            </button>
            {archived && <Badge tone="outline">Archivado</Badge>}
            <IconButton
                icon="copy"
                label={`Duplicar ${title}`}
                busy={duplicate.busy}
                onClick={() => duplicate.run()}
            />
            <IconButton
                decides
                icon={archived ? "undo" : "archive"}
                label={`${archived ? "Restaurar" : "Archivar"} ${title}`}
                busy={archive.busy}
                onClick={() => archive.run()}
            />
            <IconButton icon="trash" label={`Eliminar ${title}`} onClick={() => onRemove(deck)} />
        </li>
    );
}

function Templates() {
    const templates = useMethod("slides.templates", {}, { changes: ["deck_template"] });
    const [removed, setRemoved] = useState<DeckTemplateSummary | null>(null);
    const remove = useAction(async (id: string) => {
        await rpc("slides.template_delete", { id });
        setRemoved(null);
    });
    return (
        <Panel title="Plantillas guardadas" flush={templates.data && templates.data.length > 0}>
            <Loaded from={templates} label="Cargando plantillas…">
                {(all) =>
                    all.length === 0 ? (
                        <p className="muted">
                            Guarda cualquier mazo como plantilla desde el editor para reutilizar su tema y sus
                            composiciones.
                        </p>
                    ) : (
                        <ul ref={oneStop} className="vm-list">
                            {all.map((template) => (
                                <li key={template.id} className="vm-list__item">
                                    <p className="decks__name">
                                        <strong>{template.name}</strong>
                                        <span className="muted">
                                            {count(template.slide_count, "lámina", "láminas")}
                                            {template.description && ` · ${template.description}`}
                                        </span>
                                    </p>
                                    <IconButton
                                        icon="trash"
                                        label={`Eliminar la plantilla ${template.name}`}
                                        onClick={() => setRemoved(template)}
                                    />
                                </li>
                            ))}
                        </ul>
                    )
                }
            </Loaded>
            <ConfirmDialog
                open={removed !== null}
                danger
                title="Eliminar plantilla"
                confirmLabel="Eliminar plantilla"
                busy={remove.busy}
                onConfirm={() => removed && remove.run(removed.id)}
                onClose={() => setRemoved(null)}
            >
                Se eliminará «{removed?.name}». Los mazos hechos con ella no cambian.
            </ConfirmDialog>
        </Panel>
    );
}

const FIRST = 100;

type DecksProps = Omit<RowProps, "deck"> & { decks: DeckSummary[] };

function Decks({ decks, ...rest }: DecksProps) {
    const { shown, more } = useFirst("mazos", decks, FIRST);
    return (
        <>
            <Panel flush>
                <ul ref={oneStop} className="vm-list" aria-label="Mazos">
                    {shown.map((deck) => (
                        <Row key={deck.id} deck={deck} {...rest} />
                    ))}
                </ul>
            </Panel>
            {more && <p>{more}</p>}
        </>
    );
}

type Props = { presets: SlidePresets; left: string | null; onOpen: (id: string) => void };

export function Library({ presets, left, onOpen }: Props) {
    const [showsArchived, setShowsArchived] = useKept("archivados", false);
    const [isCreating, setIsCreating] = useState(false);
    const [removed, setRemoved] = useState<DeckSummary | null>(null);
    const decks = useMethod(
        "slides.decks",
        { include_archived: showsArchived },
        { changes: ["deck", "project"] },
    );
    const templates = useMethod("slides.templates", {}, { changes: ["deck_template"] });
    const bound = useCommands(libraryCommands, { create: () => setIsCreating(true) });
    const remove = useAction(async (id: string) => {
        // One that can't be read can be deleted all the same.
        const deck = await rpc("slides.deck_get", { id }).catch(() => null);
        await rpc("slides.deck_delete", { id });
        for (const part of deck ? partsOf(deck) : []) forgetUnread(part);
        setRemoved(null);
    });

    // What led here has gone with the deck, or with what was shown while this loaded.
    useEffect(() => catchFocus(document.querySelector<HTMLElement>(".vm-page__body")), []);

    return (
        <Page
            title="Láminas"
            description="Carruseles y diapositivas por componentes. Se exportan como imágenes, en PDF o en un PPTX que se puede cambiar, con las referencias de tu biblioteca de fuentes."
            actions={
                <Button variant="primary" icon="plus" onClick={() => bound.create.run()}>
                    Nuevo mazo
                </Button>
            }
        >
            <div className="vm-stack">
                <Loaded from={decks} label="Cargando mazos…">
                    {(all) =>
                        all.length === 0 ? (
                            <Empty
                                icon="slides"
                                title={
                                    showsArchived
                                        ? "No hay mazos, ni activos ni archivados"
                                        : "Aún no tienes láminas"
                                }
                                body="Elige un formato (carrusel 4:5, cuadrado, vertical 9:16 o diapositivas 16:9), añade componentes y exporta. Las láminas nacen vacías: ni texto de relleno ni cifras de ejemplo."
                                action={
                                    <Button onClick={() => bound.create.run()}>Crear el primer mazo</Button>
                                }
                            />
                        ) : (
                            <Decks decks={all} left={left} onOpen={onOpen} onRemove={setRemoved} />
                        )
                    }
                </Loaded>
                <Switch
                    label="Mostrar también los archivados"
                    checked={showsArchived}
                    onCheckedChange={setShowsArchived}
                />
                <Templates />
            </div>
            {isCreating && (
                <NewDeck
                    presets={presets}
                    templates={templates.data ?? []}
                    onCreated={onOpen}
                    onClose={() => setIsCreating(false)}
                />
            )}
            <ConfirmDialog
                open={removed !== null}
                danger
                title="Eliminar mazo"
                confirmLabel="Eliminar mazo"
                busy={remove.busy}
                onConfirm={() => removed && remove.run(removed.id)}
                onClose={() => setRemoved(null)}
            >
                Se eliminará «{removed?.title}» y su historial de versiones. Los archivos ya exportados y las
                imágenes importadas permanecen en la carpeta del proyecto. Si el mazo acompaña a una pieza
                aprobada, habrá que volver a firmarla.
            </ConfirmDialog>
        </Page>
    );
}
