import { useEffect, useRef } from "react";
import { previewUrl } from "../../api/connection";
import type { PreviewStream } from "../../api/contracts";
import { trackKinds } from "../../labels/recording";

// A live picture. Its connection ends with it, else the next ones would have to wait.
export function Preview({ stream, className }: { stream: PreviewStream; className: string }) {
    const picture = useRef<HTMLImageElement>(null);
    useEffect(() => {
        const element = picture.current;
        if (!element) return;
        element.src = previewUrl(stream.stream_id);
        return () => {
            element.src = "";
        };
    }, [stream.stream_id]);
    return <img ref={picture} className={className} alt={`Vista previa: ${trackKinds[stream.kind].label}`} />;
}
