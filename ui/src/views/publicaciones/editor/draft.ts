import type { Publication, PublicationSaveArgs } from "../../../api/contracts";

// What the author changes, and beside it what only the backend sets.
export type Draft = Omit<PublicationSaveArgs, "piece_id" | "before"> & {
    platform: string;
    line_id: string | null;
    scheduled_for: string | null;
    brief: string;
    stored: Omit<Publication, "units" | "brief">;
};

export function toDraft({ units, brief, ...stored }: Publication): Draft {
    return {
        title: stored.piece.title,
        audience: stored.audience,
        line_id: stored.line_id ?? null,
        platform: stored.rules.platform,
        length_goal: stored.length_goal,
        brief,
        include_references: stored.include_references,
        include_coi: stored.include_coi,
        number_units: stored.number_units,
        scheduled_for: stored.piece.scheduled_for,
        units,
        stored,
    };
}

export function toSaved({ stored, ...fields }: Draft, before?: Draft): PublicationSaveArgs {
    return { ...fields, piece_id: stored.piece.id, before: before && toSaved(before) };
}
