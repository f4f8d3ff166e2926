import { useEffect, useState } from "react";
import type { LibrarySearchHit } from "../api/contracts";
import { rpc } from "../api/rpc";
import { type BoundCommand, useActiveCommands } from "../hooks/commands";
import { shownKeys } from "../kit/action";
import type { IconName } from "../kit/icons";
import { plainText } from "../kit/text";
import { addresses } from "../labels/addresses";
import { addressOf, foundAs, tellFound } from "../labels/entities";
import { findPlaces } from "../labels/places";

export type PaletteItem = {
    key: string;
    group: string;
    icon: IconName;
    title: string;
    subtitle?: string;
    // Where it leads, or what it does.
    address?: () => string | Promise<string>;
    run?: () => unknown;
};

const MOST_FOUND = 12;

const placeItems = (query: string): PaletteItem[] =>
    findPlaces(query).map(({ to, icon, label, hint }) => ({
        key: to,
        group: "Ir a",
        icon,
        title: label,
        subtitle: hint,
        address: () => to,
    }));

// What can be done in the view that is shown.
function commandItems(query: string, groups: { title: string; commands: BoundCommand[] }[]): PaletteItem[] {
    const wanted = plainText(query.trim());
    return groups.flatMap(({ title, commands }) =>
        commands
            .filter(({ disabled, label }) => !disabled && plainText(label).includes(wanted))
            .map(({ label, icon, keys, run }) => ({
                key: `${title} ${label}`,
                group: title,
                icon: icon ?? "circle",
                title: label,
                subtitle: shownKeys(keys),
                run,
            })),
    );
}

function hitItem(hit: LibrarySearchHit, _: number, all: LibrarySearchHit[]): PaletteItem {
    const { entity_type: kind, entity_id: id, title, snippet } = hit;
    return {
        key: `${kind} ${id}`,
        group: "En tu biblioteca",
        icon: foundAs(hit).icon ?? "search",
        title: title || "(sin título)",
        subtitle: [tellFound(hit, all), snippet.replace(/[‹›]/g, "")].filter(Boolean).join(" · "),
        address: () => addressOf(kind, id, hit.at_ns),
    };
}

// What was typed before is nobody's any more.
const ASKER = crypto.randomUUID();

function useLibrarySearch(query: string) {
    const [found, setFound] = useState<{ query: string; hits: LibrarySearchHit[] }>({ query: "", hits: [] });
    useEffect(() => {
        if (query.trim().length < 2) return setFound({ query, hits: [] });
        let isCurrent = true;
        const timer = setTimeout(async () => {
            const hits = await rpc("library.search", { query, limit: MOST_FOUND, asker: ASKER }).catch(
                () => [],
            );
            if (isCurrent) setFound({ query, hits });
        }, 120);
        return () => {
            isCurrent = false;
            clearTimeout(timer);
        };
    }, [query]);
    return { ...found, isSearching: found.query !== query };
}

// Where all the others are found.
const moreItem = (query: string): PaletteItem => ({
    key: "más resultados",
    group: "En tu biblioteca",
    icon: "search",
    title: `Buscar «${query.trim()}» en Archivo`,
    subtitle: "Puede haber más resultados",
    address: () => addresses.search(query.trim()),
});

// The places and the stored records that match what was typed. Until the search ends, the last records stay.
export function usePaletteItems(query: string) {
    const { hits, isSearching, ...found } = useLibrarySearch(query);
    const commands = useActiveCommands();
    const more = hits.length === MOST_FOUND ? [moreItem(found.query)] : [];
    const items = [...commandItems(query, commands), ...placeItems(query), ...hits.map(hitItem), ...more];
    return { items, isSearching };
}
