import { useEffect, useRef, useState } from "react";
import { mediaUrl } from "../../../api/connection";
import type { AspectPreset, BrandState, KitDerivation, VideoFrameLayout } from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { readScript } from "../../../features/videoTexts/subtitleScript";
import { loadFonts, paintTexts } from "../../../features/videoTexts/textPainter";
import { useAction } from "../../../hooks/useAction";
import { useKept } from "../../../hooks/useKept";
import { Button } from "../../../kit/Button";
import { Notice } from "../../../kit/Notice";
import { Segmented } from "../../../kit/Segmented";
import { Switch } from "../../../kit/Toggle";

const aspects: { value: AspectPreset; label: string }[] = [
    { value: "HORIZONTAL16X9", label: "16:9" },
    { value: "VERTICAL9X16", label: "9:16" },
];

// In which the picture is kept, as the real one is.
const SCALE = 0.5;

function paintFrame(canvas: HTMLCanvasElement, frame: VideoFrameLayout, hasGuide: boolean) {
    const { width, height, safe_side: side, safe_top: top, safe_bottom: bottom } = frame;
    const context = canvas.getContext("2d");
    if (!context) return;
    canvas.width = width * SCALE;
    canvas.height = height * SCALE;
    context.scale(SCALE, SCALE);
    const picture = context.createLinearGradient(0, 0, width, height);
    picture.addColorStop(0, "#9AA3AD");
    picture.addColorStop(1, "#3F464F");
    context.fillStyle = picture;
    context.fillRect(0, 0, width, height);
    if (hasGuide) {
        context.strokeStyle = "#FFFFFFB3";
        context.lineWidth = width / 480;
        context.setLineDash([width / 80, width / 120]);
        context.strokeRect(side, top, width - 2 * side, height - top - bottom);
    }
    paintTexts(context, readScript(frame.script), 0, frame);
}

// The last picture stays until the fonts of the next one are there.
function LiveFrame({ frame, hasGuide }: { frame: VideoFrameLayout; hasGuide: boolean }) {
    const canvas = useRef<HTMLCanvasElement>(null);
    useEffect(() => {
        let isWanted = true;
        loadFonts(readScript(frame.script)).then(() => {
            if (isWanted && canvas.current) paintFrame(canvas.current, frame, hasGuide);
        });
        return () => {
            isWanted = false;
        };
    }, [frame, hasGuide]);
    return (
        <canvas
            ref={canvas}
            className="marca-frame"
            style={{ aspectRatio: `${frame.width} / ${frame.height}` }}
            role="img"
            aria-label={`Fotograma de prueba ${frame.width} × ${frame.height} con tu rótulo inferior y un subtítulo de muestra`}
        />
    );
}

export function Video({ derived, state }: { derived: KitDerivation; state: BrandState }) {
    const [aspect, setAspect] = useKept<AspectPreset>("formato del vídeo", "HORIZONTAL16X9");
    const [hasGuide, setHasGuide] = useKept("zona segura", true);
    const [real, setReal] = useState<{ path: string; script: string } | null>(null);
    const frame = derived.video.find((one) => one.aspect === aspect) ?? derived.video[0];
    const drawing = useAction(
        async () => {
            const { path } = await rpc("brand.video_frame", { kit: derived.kit, aspect: frame.aspect });
            setReal({ path, script: frame.script });
        },
        { quiet: true },
    );
    // Its script says all that can be seen on it.
    const shown = real?.script === frame.script ? real : null;
    return (
        <>
            <div className="vm-row">
                <Segmented
                    label="Formato del vídeo"
                    options={aspects}
                    value={frame.aspect}
                    onChange={setAspect}
                />
                <Switch
                    label="Mostrar la zona segura"
                    checked={hasGuide && !shown}
                    disabled={shown !== null}
                    onCheckedChange={setHasGuide}
                />
            </div>
            {shown ? (
                <img
                    className="marca-frame"
                    style={{ aspectRatio: `${frame.width} / ${frame.height}` }}
                    src={mediaUrl(shown.path)}
                    alt="Fotograma real: rótulo y subtítulo como en una exportación de Montaje"
                />
            ) : (
                <LiveFrame frame={frame} hasGuide={hasGuide} />
            )}
            <p className="vm-field__hint">
                {shown
                    ? "Fotograma real, hecho igual que una exportación de Montaje."
                    : "Vista aproximada con las medidas que usará Montaje. Fotograma de prueba: un degradado neutro."}
            </p>
            {drawing.error && (
                <Notice tone="warn" title={drawing.error.message} recovery={drawing.error.recovery} />
            )}
            {!state.exact_frame_available ? (
                <p className="vm-field__hint">
                    Para el fotograma real hace falta instalar FFmpeg, el programa que crea los vídeos. La
                    vista aproximada sigue funcionando.
                </p>
            ) : shown ? (
                <Button size="sm" onClick={() => setReal(null)}>
                    Volver a la vista en vivo
                </Button>
            ) : (
                <Button size="sm" icon="frame" busy={drawing.busy} onClick={() => drawing.run()}>
                    Generar fotograma real
                </Button>
            )}
        </>
    );
}
