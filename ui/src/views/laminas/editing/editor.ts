import { createContext, useContext, useEffect, useRef, useState } from "react";
import type { Deck, NormRect, Slide, SlideElement, SlidePresets } from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { type DeckPlace, textsOf } from "../../../features/slides/contents";
import type { SlideFonts } from "../../../features/slides/fonts";
import type { ElementKind } from "../../../features/slides/kinds";
import { copyOfElement, copyOfSlide, newElement } from "../../../features/slides/parts";
import { filledFrames } from "../../../features/slides/room";
import type { DeckResources } from "../../../features/slides/useDeckResources";
import { GivenWay } from "../../../features/writing/givenWay";
import { notify } from "../../../hooks/notify";
import { requireRead } from "../../../hooks/requireRead";
import { useDocument } from "../../../hooks/useDocument";
import { useKept } from "../../../hooks/useKept";
import { useShown } from "../stage/shown";
import { tidyFrame } from "./frames";

// The deck as it is stored now.
export async function keepVersion(id: string, summary: string) {
    const deck = await rpc("slides.deck_get", { id });
    return rpc("slides.deck_save", { deck, snapshot: true, summary });
}

// Nothing is kept of a deck while something that was typed into its forms has not been understood.
export function requireUnderstood(deck: Deck) {
    for (const part of partsOf(deck)) requireRead(part);
}

// All that has a form of its own.
export const partsOf = ({ id, slides }: Deck) => [
    id,
    ...slides.flatMap((slide) => [slide.id, ...slide.elements.map((element) => element.id)]),
];

const writtenIn = ({ slides }: Deck) =>
    new Map(
        slides.flatMap(({ elements }) =>
            elements.flatMap(({ id, content }) =>
                textsOf(content).map((text, index): [string, string] => [`${id} ${index}`, text]),
            ),
        ),
    );

export function useDeck(id: string) {
    const [givenWay] = useState(() => new GivenWay());
    const document = useDocument<Deck>("deck", id, {
        load: () => rpc("slides.deck_get", { id }),
        save: (deck) => rpc("slides.deck_save", { deck }),
        isStored: (reply): reply is Deck => reply !== null,
        stamps: ["revision", "updated_at"],
        onTaken: (before, now) =>
            givenWay.take({ kind: "deck", id, title: now.title }, writtenIn(before), writtenIn(now)),
        async onLost() {
            await keepVersion(id, "Lo escrito en otra ventana");
            notify.warn(
                "Otra ventana ha cambiado el mismo texto",
                "Se queda lo que has escrito aquí. Lo otro está en las versiones del mazo.",
            );
        },
    });
    useEffect(() => {
        if (document.data) givenWay.begin(writtenIn(document.data));
    }, [givenWay, document.data]);
    return document;
}

export type OpenDeck = ReturnType<typeof useDeck>;

const withSlide = (deck: Deck, id: string, change: (slide: Slide) => Slide): Deck => ({
    ...deck,
    slides: deck.slides.map((slide) => (slide.id === id ? change(slide) : slide)),
});

const withElement = (slide: Slide, id: string, change: (element: SlideElement) => SlideElement): Slide => ({
    ...slide,
    elements: slide.elements.map((element) => (element.id === id ? change(element) : element)),
});

function inserted<Item>(items: Item[], index: number, ...added: Item[]) {
    return [...items.slice(0, index), ...added, ...items.slice(index)];
}

export function moved<Item extends { id: string }>(items: Item[], id: string, index: number) {
    const item = items.find((other) => other.id === id);
    return item
        ? inserted(
              items.filter((other) => other !== item),
              index,
              item,
          )
        : items;
}

// Everything that can be done to the open deck, and what of it is shown. Each change is one step to undo; those of one
// field that follow each other quickly are one.
export function useEditorOf(open: OpenDeck, deck: Deck, presets: SlidePresets) {
    const [slideId, setSlideId] = useKept<string | null>(`lámina de ${deck.id}`, null);
    const [elementId, setElementId] = useKept<string | null>(`componente de ${deck.id}`, null);
    const place = deck.slides.findIndex(({ id }) => id === slideId);
    const lastPlace = useRef(0);
    useEffect(() => {
        if (place >= 0) lastPlace.current = place;
    }, [place]);
    // Of a slide that has gone, as when its addition is undone, the one before it takes the place.
    const before = Math.min(lastPlace.current, deck.slides.length) - 1;
    const slide = deck.slides[place] ?? deck.slides[before] ?? deck.slides[0];
    const element = slide?.elements.find(({ id }) => id === elementId);
    const index = deck.slides.indexOf(slide);

    const change = (label: string, next: (deck: Deck) => Deck, place: string = crypto.randomUUID()) =>
        open.change(label, next, place);

    function select(nextSlide: string | undefined, nextElement: string | null = null) {
        setSlideId(nextSlide ?? null);
        setElementId(nextElement);
    }

    function changeSlide(label: string, next: Partial<Slide> | ((slide: Slide) => Slide), place?: string) {
        if (!slide) return;
        const apply = typeof next === "function" ? next : (last: Slide) => ({ ...last, ...next });
        change(label, (last) => withSlide(last, slide.id, apply), place && `${slide.id} ${place}`);
    }

    type ElementChange = Partial<SlideElement> | ((element: SlideElement) => SlideElement);

    function changeElement(id: string, label: string, next: ElementChange, place?: string) {
        const apply = typeof next === "function" ? next : (last: SlideElement) => ({ ...last, ...next });
        changeSlide(label, (last) => withElement(last, id, apply), place && `${id} ${place}`);
    }

    function hasRoom(count: number, most: number, what: string) {
        if (count < most) return true;
        notify.info(`No caben más ${what}`, `Se admiten ${most} como máximo.`);
        return false;
    }

    function addSlide(label: string, added: Slide) {
        if (!hasRoom(deck.slides.length, presets.max_slides, "láminas en el mazo")) return;
        change(label, (last) => ({ ...last, slides: inserted(last.slides, index + 1, added) }));
        select(added.id);
    }

    function addElement(label: string, added: SlideElement) {
        const { max_elements_per_slide: most } = presets;
        if (!slide || !hasRoom(slide.elements.length, most, "componentes en la lámina")) return false;
        changeSlide(label, (last) => ({ ...last, elements: [...last.elements, added] }));
        setElementId(added.id);
        return true;
    }

    return {
        deck,
        presets,
        slide,
        index,
        element,
        change,
        changeSlide,
        select,
        addSlide,
        duplicateSlide: () => slide && addSlide("Duplicar lámina", copyOfSlide(slide)),
        moveSlide(id: string, place: number) {
            // The first is open without having been chosen, and stays so wherever it goes.
            if (id === slide?.id) setSlideId(id);
            change("Mover lámina", (last) => ({ ...last, slides: moved(last.slides, id, place) }));
        },
        removeSlide(doomed: string) {
            change("Eliminar lámina", (last) => ({
                ...last,
                slides: last.slides.filter(({ id }) => id !== doomed),
            }));
            if (doomed === slide?.id) select((deck.slides[index + 1] ?? deck.slides[index - 1])?.id);
        },
        // Both say whether there was room for it.
        addElement(kind: ElementKind) {
            const { now: shown } = useShown.getState();
            const filled = shown && slide && filledFrames(deck, slide, shown.res, shown.fonts);
            const added = newElement(kind, deck.format, slide?.elements, filled ?? []);
            return addElement("Añadir componente", added);
        },
        duplicateElement() {
            if (!element) return false;
            const copy = copyOfElement(element);
            return addElement("Duplicar componente", { ...copy, frame: tidyFrame(copy.frame) });
        },
        removeElement(id: string) {
            changeSlide("Eliminar componente", (last) => ({
                ...last,
                elements: last.elements.filter((other) => other.id !== id),
            }));
            if (id === elementId) setElementId(null);
        },
        changeElement,
        setFrame: (id: string, frame: NormRect) =>
            changeElement(id, "Mover o ajustar componente", { frame: tidyFrame(frame) }, "marco"),
    };
}

export type Editor = ReturnType<typeof useEditorOf> & {
    open: OpenDeck;
    resources: DeckResources;
    fonts: SlideFonts;
    // Shows the form of the selected component, with the cursor in its first field; behind its text, for who goes on with it.
    write: (isGoingOn?: boolean) => void;
    // Leads to what a finding is about, and opens its form.
    go: (place: DeckPlace) => void;
};

export const EditorContext = createContext<Editor | null>(null);

export function useEditor() {
    const editor = useContext(EditorContext);
    if (!editor) throw new Error("There is no open deck around this");
    return editor;
}
