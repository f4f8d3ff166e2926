import { type ReactNode, useRef } from "react";
import { useKeptScroll } from "../../kit/useKeptScroll";

// One tab's matters, from top to bottom.
export function Scrolled({ children }: { children: ReactNode }) {
    const area = useRef<HTMLDivElement>(null);
    useKeptScroll(area, "perfil");
    return (
        // biome-ignore lint/a11y/noNoninteractiveTabindex: without the focus the keys would not scroll it
        <div role="group" aria-label="Contenido" className="perfil-scrolled vm-stack" ref={area} tabIndex={0}>
            {children}
        </div>
    );
}
