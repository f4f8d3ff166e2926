import { queryOptions } from "@tanstack/react-query";
import type { Derivatives, WaveformRef } from "../../api/contracts";
import type { Sound } from "../../kit/paintPeaks";
import { copyUrl } from "./player/copyUrl";

// How loud a track is, as the light copies have it.
export function soundOf({ path }: WaveformRef, copies: Derivatives) {
    const url = copyUrl(path, copies);
    return queryOptions({
        queryKey: ["waveform", url],
        queryFn: async (): Promise<Sound> => {
            const reply = await fetch(url);
            if (!reply.ok) throw new Error(`${reply.status}`);
            const { bucket_ms: bucketMs, peaks } = (await reply.json()) as {
                bucket_ms: number;
                peaks: number[];
            };
            return { bucketMs, peaks };
        },
        staleTime: Number.POSITIVE_INFINITY,
    });
}
