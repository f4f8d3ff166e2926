import { useQueries } from "@tanstack/react-query";
import { useMemo } from "react";
import type { Deck, DeckImage, SourceRecord } from "../../api/contracts";
import { type RpcError, rpc, toRpcError } from "../../api/rpc";
import { useMethod } from "../../hooks/useMethod";
import { useStable } from "../../hooks/useStable";
import type { SlideResources } from "./context";
import type { Pictures } from "./draw";
import { coloursIn, useDeckPictures } from "./pictures";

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

// By their ids: a library may have thousands.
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

type SourceQuery = {
    data?: SourceRecord;
    isPending: boolean;
    error: Error | null;
    refetch: () => Promise<unknown>;
};

const combineSources = (results: SourceQuery[]) => ({
    sources: results.flatMap(({ data }) => data ?? none),
    areComing: results.some(({ isPending }) => isPending),
    // One that the library no longer has isn't among them.
    failed: results.filter(({ error }) => error && toRpcError(error).code !== "NOT_FOUND"),
});

export type DeckResources = {
    res: SlideResources;
    pictures: Pictures;
    // Those that the project has, whether or not the deck shows them.
    images: DeckImage[];
    // What isn't here yet may still come, and what couldn't be asked for may be there: until then, nobody can say that
    // it is missing.
    isLoading: boolean;
    error: RpcError | null;
    // After an import, and before it is judged what is there.
    refresh: () => Promise<unknown>;
};

// What the slides of a deck show besides their own texts.
export function useDeckResources(deck: Deck): DeckResources {
    const stored = useMethod("slides.images", { project_id: deck.project_id }, { changes: ["deck"] });
    const declared = useMethod("store.conflicts", {}, { changes: ["conflict"] });
    const [images, conflicts] = [stored.data ?? none, declared.data ?? none];
    const { sources, areComing, failed } = useSources(citedBy(deck));
    const present = useMemo(
        () => new Set(images.filter((image) => image.present).map(({ path }) => path)),
        [images],
    );
    const pictures = useDeckPictures(deck, present);
    const { loaded } = pictures;
    const isLoading = stored.isPending || declared.isPending || areComing || pictures.isLoading;
    const failure = stored.error ?? declared.error ?? failed[0]?.error;
    const error = failure ? toRpcError(failure) : null;
    const { refresh } = useStable({
        refresh() {
            pictures.retry();
            return Promise.all([stored, declared, ...failed].map(({ refetch }) => refetch()));
        },
    });
    return useMemo(
        () => ({
            res: {
                images: new Map(
                    [...loaded].map(([path, picture]) => [
                        path,
                        { ...picture, coloursIn: (part) => coloursIn(picture, part) },
                    ]),
                ),
                sources: new Map(sources.map((source) => [source.id, source])),
                conflicts,
            },
            pictures: new Map([...loaded].map(([path, { canvas }]) => [path, canvas])),
            images,
            isLoading,
            error,
            refresh,
        }),
        [loaded, sources, conflicts, images, isLoading, error, refresh],
    );
}
