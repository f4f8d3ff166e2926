import { useEffect, useState } from "react";
import type { SearchHit } from "../api/contracts";
import { rpc } from "../api/rpc";
import type { IconName } from "../kit/icons";
import { addressOf, entities } from "../labels/entities";
import { mainNavigation, secondaryNavigation } from "../labels/navigation";

export type PaletteItem = {
    key: string;
    group: string;
    icon: IconName;
    title: string;
    subtitle?: string;
    address: () => string | Promise<string>;
};

// Without accents and capitals: "revision" finds "Revisión".
const normalise = (text: string) =>
    text
        .normalize("NFD")
        .replace(/[\u0300-\u036f]/g, "")
        .toLowerCase();

function sectionItems(query: string): PaletteItem[] {
    const wanted = normalise(query.trim());
    return [...mainNavigation, ...secondaryNavigation]
        .filter(({ label, hint }) => normalise(`${label} ${hint}`).includes(wanted))
        .map(({ to, icon, label, hint }) => ({
            key: to,
            group: "Ir a",
            icon,
            title: label,
            subtitle: hint,
            address: () => to,
        }));
}

function hitItem({ entity_type: kind, entity_id: id, title, snippet }: SearchHit): PaletteItem {
    const entity = entities[kind];
    return {
        key: `${kind} ${id}`,
        group: "En tu biblioteca",
        icon: entity?.icon ?? "search",
        title: title || "(sin título)",
        subtitle: [entity?.label ?? kind, snippet.replace(/[‹›]/g, "")].filter(Boolean).join(" · "),
        address: () => addressOf(kind, id),
    };
}

function useLibrarySearch(query: string) {
    const [found, setFound] = useState<{ query: string; hits: SearchHit[] }>({ query: "", hits: [] });
    useEffect(() => {
        if (query.trim().length < 2) return setFound({ query, hits: [] });
        let isCurrent = true;
        const timer = setTimeout(async () => {
            const hits = await rpc("search.query", { query, limit: 12 }).catch(() => []);
            if (isCurrent) setFound({ query, hits });
        }, 120);
        return () => {
            isCurrent = false;
            clearTimeout(timer);
        };
    }, [query]);
    return { hits: found.hits, isSearching: found.query !== query };
}

// The sections and the stored records that match what was typed. Until the search ends, the last records stay.
export function usePaletteItems(query: string) {
    const { hits, isSearching } = useLibrarySearch(query);
    return { items: [...sectionItems(query), ...hits.map(hitItem)], isSearching };
}
