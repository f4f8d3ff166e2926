import type { AspectPreset, BatchRejection, ExportSettings } from "../../../api/contracts";
import { RpcError, rpc } from "../../../api/rpc";
import { tellStart } from "../../../hooks/program";
import { requireRead } from "../../../hooks/requireRead";
import { formats } from "../../../labels/formats";
import { itemsOf } from "../list/items";

export type Files = Pick<
    ExportSettings,
    "burn_subtitles" | "write_srt" | "write_vtt" | "write_cover" | "write_companion_text"
>;

export const usualFiles: Files = {
    burn_subtitles: true,
    write_srt: true,
    write_vtt: false,
    write_cover: true,
    write_companion_text: true,
};

// What goes out, in the order in which it was chosen.
export type Wanted = { items: { piece: string; aspects: AspectPreset[] }[]; files: Files; batchName: string };

export type Batch = { jobs: string[]; folders: string[] };

function settingsFor(aspect: AspectPreset, files: Files): ExportSettings {
    const { width, height } = formats[aspect];
    const quality = { fps: 30, crf: 20, audio_kbps: 192, audio_sample_rate: 48_000 };
    return { aspect, width, height, ...quality, ...files };
}

// Starts the exports, and says which could not be started and where several of them will lie.
export async function requestExports(
    { items: wanted, files, batchName }: Wanted,
    isFinal: boolean,
): Promise<{ rejected: BatchRejection[]; batch: Batch | null }> {
    const lists = await Promise.all(
        wanted.map(async ({ piece, aspects }) => ({
            list: await rpc("media.edl_for_piece", { piece_id: piece }),
            aspects,
        })),
    );
    for (const { id } of lists.flatMap(({ list }) => (list ? itemsOf(list) : []))) requireRead(id);
    const items = lists.flatMap(({ list, aspects }) =>
        list && aspects.length > 0 ? [{ edl_id: list.id, aspects }] : [],
    );
    if (items.length === 0)
        throw new RpcError({
            code: "INVALID_INPUT",
            message: "Las piezas elegidas no tienen línea de tiempo.",
            retryable: false,
        });
    const settings = settingsFor(items[0].aspects[0], files);
    if (items.length === 1 && items[0].aspects.length === 1) {
        const job = await rpc("media.export", { edl_id: items[0].edl_id, settings, final_export: isFinal });
        tellStart(job, "Exportación pedida", "Sigue el progreso aquí o en la barra de estado.");
        return { rejected: [], batch: null };
    }
    const { jobs, rejected, folders } = await rpc("media.export_batch", {
        name: batchName.trim() || "Lote",
        items,
        final_export: isFinal,
        options: settings,
    });
    return { rejected, batch: jobs.length > 0 ? { jobs: jobs.map(({ id }) => id), folders } : null };
}
