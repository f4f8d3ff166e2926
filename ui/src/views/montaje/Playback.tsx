import { useQuery } from "@tanstack/react-query";
import type { Derivatives, ThumbsRef, WaveformRef } from "../../api/contracts";
import { Filmstrip } from "../../kit/Filmstrip";
import { Notice } from "../../kit/Notice";
import { Player } from "../../kit/Player";
import type { PlayerControl } from "../../kit/playerControl";
import { Waveform } from "../../kit/Waveform";
import { trackKinds } from "../../labels/recording";
import { copyUrl, thumbnailPath } from "./player/copyUrl";
import { soundOf } from "./soundOf";

const MILLISECOND = 1_000_000;

type SoundProps = { waveform: WaveformRef; copies: Derivatives; end: number; player: PlayerControl };

function Sound({ waveform, copies, end, player }: SoundProps) {
    const { data, isError } = useQuery(soundOf(waveform, copies));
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
            bucketMs={data?.bucketMs ?? waveform.bucket_ms}
            from={0}
            to={end}
            player={player}
        />
    );
}

// The preview, and under it what the whole recording looks and sounds like.
export function Playback({
    copies,
    end: recordedEnd,
    player,
}: {
    copies: Derivatives;
    end: number;
    player: PlayerControl;
}) {
    const end = player.shownTime(recordedEnd);
    const {
        preview,
        preview_has_video: hasVideo,
        preview_track_id: mainTrack,
        tracks,
        thumbs,
        waveforms,
    } = copies;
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
                src={preview && copyUrl(preview, copies)}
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
                        urlOf={(index) => copyUrl(thumbnailPath(strip, index), copies)}
                        player={player}
                    />
                ))}
                {waveforms.map((waveform) => (
                    <Sound key={waveform.track_id} {...{ waveform, copies, end, player }} />
                ))}
            </div>
        </>
    );
}
