import { useQueries } from "@tanstack/react-query";
import { useMemo } from "react";
import type { Deck, DeckImage, SourceRecord } from "../../api/contracts";
import { rpc } from "../../api/rpc";
import { useMethod } from "../../hooks/useMethod";
import type { SlideResources } from "./context";
import type { Pictures } from "./draw";
import { useDeckPictures } from "./pictures";

const none: never[] = [];

function citedBy({ slides }: Deck) {
    const cited = slides.flatMap(({ elements }) =>
        elements.flatMap(({ content }) => {
            if (content.type === "BIBLIOGRAPHY") return content.source_ids;
            return "source_id" in content && content.source_id ? [content.source_id] : none;
        }),
    );
    return [...new Set(cited)];
}

// By their ids: a library may have thousands. Null for one that it no longer has.
function useSources(ids: string[]) {
    return useQueries({
        queries: ids.map((id) => ({
            queryKey: ["store.source", { id }],
            queryFn: () => rpc("store.source", { id }),
            meta: { changes: ["source"] },
        })),
        combine: combineSources,
    });
}

const combineSources = (results: { data?: SourceRecord; isPending: boolean }[]) => ({
    sources: results.flatMap(({ data }) => data ?? none),
    areComing: results.some(({ isPending }) => isPending),
});

export type DeckResources = {
    res: SlideResources;
    pictures: Pictures;
    // Those that the project has, whether or not the deck shows them.
    images: DeckImage[];
    // What isn't here yet may still come: until then, nobody can say that it is missing.
    isLoading: boolean;
    // After an import.
    refresh: () => Promise<unknown>;
};

// What the slides of a deck show besides their own texts.
export function useDeckResources(deck: Deck): DeckResources {
    const {
        data: images = none,
        isPending,
        refetch,
    } = useMethod("slides.images", { project_id: deck.project_id }, { changes: ["deck"] });
    const { data: conflicts = none } = useMethod("store.conflicts", {}, { changes: ["conflict"] });
    const { sources, areComing } = useSources(citedBy(deck));
    const present = useMemo(
        () => new Set(images.filter((image) => image.present).map(({ path }) => path)),
        [images],
    );
    const { loaded, isLoading: arePicturesComing } = useDeckPictures(deck, present);
    const isLoading = isPending || areComing || arePicturesComing;
    return useMemo(
        () => ({
            res: {
                images: new Map([...loaded].map(([path, { width, height }]) => [path, { width, height }])),
                sources: new Map(sources.map((source) => [source.id, source])),
                conflicts,
            },
            pictures: new Map([...loaded].map(([path, { canvas }]) => [path, canvas])),
            images,
            isLoading,
            refresh: refetch,
        }),
        [loaded, sources, conflicts, images, isLoading, refetch],
    );
}
