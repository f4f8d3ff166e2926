import { useEffect, useState } from "react";
import { mediaUrl } from "../../api/connection";
import { useAddress } from "../../hooks/useAddress";
import { Filmstrip } from "../../kit/Filmstrip";
import { LevelMeter } from "../../kit/LevelMeter";
import { Panel } from "../../kit/Page";
import { Player } from "../../kit/Player";
import { usePlayer, usePlayerState } from "../../kit/playerControl";
import { Waveform } from "../../kit/Waveform";
import { makeRecording } from "./sample";

function pictureOf(index: number) {
    const color = `hsl(${index * 50} 40% 35%)`;
    const picture = `<svg xmlns="http://www.w3.org/2000/svg" width="16" height="9"><rect width="16" height="9" fill="${color}"/></svg>`;
    return `data:image/svg+xml,${encodeURIComponent(picture)}`;
}

function Sound() {
    const player = usePlayer();
    const { duration, start, end } = usePlayerState(player);
    const [recording, setRecording] = useState<ReturnType<typeof makeRecording>>();
    useEffect(() => {
        const made = makeRecording();
        setRecording(made);
        return () => URL.revokeObjectURL(made.url);
    }, []);
    if (!recording) return null;
    const wave = { peaks: recording.peaks, bucketMs: 40, player };
    return (
        <Panel title="Sonido" flush>
            <Filmstrip
                label="Miniaturas"
                from={0}
                to={duration || 30_000_000_000}
                interval={5_000_000_000}
                count={6}
                urlOf={pictureOf}
                player={player}
            />
            <Waveform {...wave} label="Toda la grabación" from={0} to={duration || 30_000_000_000} />
            <Waveform {...wave} label="Los primeros segundos" from={0} to={4_000_000_000} />
            <Player player={player} src={recording.url} label="Grabación de prueba" isSoundOnly marks />
            <p className="kit-note muted">
                Entrada {start === null ? "sin marcar" : start / 1e9} · salida{" "}
                {end === null ? "sin marcar" : end / 1e9}
            </p>
        </Panel>
    );
}

// /kit?archivo=/ruta/del/archivo.mp4#medios plays a recording of an allowed folder.
function Picture() {
    const path = useAddress("kit").get("archivo");
    const player = usePlayer({ frameRate: 30 });
    return (
        <Panel title="Imagen" flush>
            <div style={{ height: "22rem", display: "grid" }}>
                <Player player={player} src={path && mediaUrl(path)} label="Vídeo de prueba" marks />
            </div>
        </Panel>
    );
}

export function Media() {
    const [level, setLevel] = useState(-20);
    useEffect(() => {
        const timer = setInterval(() => setLevel(-20 + 18 * Math.sin(Date.now() / 700)), 80);
        return () => clearInterval(timer);
    }, []);
    return (
        <>
            <Sound />
            <Picture />
            <Panel title="Nivel">
                <div className="vm-stack">
                    <LevelMeter label="Micrófono" level={level} peak={-4} />
                    <LevelMeter label="Micrófono que satura" level={-1} peak={0} isClipping />
                    <LevelMeter label="Micrófono sin señal" level={null} />
                </div>
            </Panel>
        </>
    );
}
