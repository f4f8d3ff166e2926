import { useQuery } from "@tanstack/react-query";
import { mediaUrl } from "../../api/connection";
import type { Derivatives, ThumbsRef } from "../../api/contracts";
import { Filmstrip } from "../../kit/Filmstrip";
import { Notice } from "../../kit/Notice";
import { Player } from "../../kit/Player";
import type { PlayerControl } from "../../kit/playerControl";
import { Waveform } from "../../kit/Waveform";
import { trackKinds } from "../../labels/recording";

const MILLISECOND = 1_000_000;

type Peaks = { bucket_ms: number; peaks: number[] };

async function readPeaks(url: string): Promise<Peaks> {
    const reply = await fetch(url);
    if (!reply.ok) throw new Error(`${reply.status}`);
    return reply.json();
}

function Sound({ url, end, player }: { url: string; end: number; player: PlayerControl }) {
    const { data, isError } = useQuery({
        queryKey: ["waveform", url],
        queryFn: () => readPeaks(url),
        staleTime: Number.POSITIVE_INFINITY,
    });
    if (isError)
        return (
            <Notice
                title="No se ha podido leer la forma de onda"
                recovery="Quita las copias ligeras y vuelve a procesar la sesión."
            />
        );
    return (
        <Waveform
            label="Forma de onda"
            peaks={data?.peaks ?? []}
            bucketMs={data?.bucket_ms ?? 40}
            from={0}
            to={end}
            player={player}
        />
    );
}

// The preview, and under it what the whole recording looks and sounds like.
export function Playback({
    copies,
    end,
    player,
}: {
    copies: Derivatives;
    end: number;
    player: PlayerControl;
}) {
    const {
        preview,
        preview_has_video: hasVideo,
        preview_track_id: mainTrack,
        tracks,
        thumbs,
        waveforms,
    } = copies;
    // Copies that were made anew have the names of the old ones, which the browser may still hold.
    const urlOf = (path: string) => `${mediaUrl(path)}&v=${encodeURIComponent(copies.built_at)}`;
    const nameOf = ({ track_id: id }: ThumbsRef) => {
        const copy = tracks.find(({ track_id: other }) => other === id);
        return copy ? trackKinds[copy.kind].label : "Imagen principal";
    };
    const strips = [...thumbs].sort(
        (one, other) => Number(other.track_id === mainTrack) - Number(one.track_id === mainTrack),
    );
    return (
        <>
            <Player
                player={player}
                src={preview && urlOf(preview)}
                label="Grabación"
                isSoundOnly={!hasVideo}
            />
            <div className="montaje__strips">
                {strips.map((strip) => (
                    <Filmstrip
                        key={strip.track_id}
                        label={`Miniaturas: ${nameOf(strip)}`}
                        from={0}
                        to={end}
                        interval={strip.interval_ms * MILLISECOND}
                        count={strip.count}
                        urlOf={(index) =>
                            mediaUrl(`${strip.dir}/m_${String(index + 1).padStart(5, "0")}.jpg`)
                        }
                        player={player}
                    />
                ))}
                {waveforms.map(({ track_id: id, path }) => (
                    <Sound key={id} url={urlOf(path)} end={end} player={player} />
                ))}
            </div>
        </>
    );
}
