import { useEffect, useRef } from "react";
import { previewFrameUrl } from "../../api/connection";
import type { PreviewStream } from "../../api/contracts";
import { trackKinds } from "../../labels/recording";

// After a request that brought nothing.
const PAUSE = 250;

// Shows one picture after another until somebody ends it. Each is a request of its own that ends by itself: a stream
// would stay open in the program's window, which then has no connection left for films.
function showLive(stream: string, canvas: HTMLCanvasElement) {
    let hasEnded = false;
    let last = "";
    async function showNext() {
        const reply = await fetch(`${previewFrameUrl(stream)}?after=${last}`, { cache: "no-store" });
        if (reply.status !== 200) return false;
        last = reply.headers.get("etag")?.replaceAll('"', "") ?? last;
        const picture = await createImageBitmap(await reply.blob());
        if (!hasEnded) {
            if (canvas.width !== picture.width) canvas.width = picture.width;
            if (canvas.height !== picture.height) canvas.height = picture.height;
            canvas.getContext("2d")?.drawImage(picture, 0, 0);
        }
        picture.close();
        return true;
    }
    async function run() {
        while (!hasEnded) {
            const hasShown = await showNext().catch(() => false);
            // Where nobody sees the window, there are no frames.
            if (hasShown) await new Promise(requestAnimationFrame);
            else await new Promise((goOn) => setTimeout(goOn, PAUSE));
        }
    }
    void run();
    return () => {
        hasEnded = true;
    };
}

// A live picture.
export function Preview({ stream, className }: { stream: PreviewStream; className: string }) {
    const canvas = useRef<HTMLCanvasElement>(null);
    useEffect(
        () => (canvas.current ? showLive(stream.stream_id, canvas.current) : undefined),
        [stream.stream_id],
    );
    return (
        <canvas
            ref={canvas}
            className={className}
            role="img"
            aria-label={`Vista previa: ${trackKinds[stream.kind].label}`}
        />
    );
}
