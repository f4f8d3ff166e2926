import { type RefObject, useLayoutEffect } from "react";

const positions = new Map<string, number>();

// Finds what scrolls where it was left, as soon as it has grown long enough again.
export function useKeptScroll(area: RefObject<HTMLElement | null>, name: string) {
    useLayoutEffect(() => {
        const element = area.current;
        if (!element) return;
        const key = `${window.location.pathname}${window.location.search} ${name}`;
        const wanted = positions.get(key) ?? 0;
        let isRestoring = wanted > 0;
        const restore = () => {
            if (!isRestoring) return;
            element.scrollTop = wanted;
            isRestoring = element.scrollTop < wanted - 1;
        };
        restore();
        const growth = new ResizeObserver(restore);
        for (const child of element.children) growth.observe(child);
        const stop = () => {
            isRestoring = false;
        };
        const remember = () => void (isRestoring || positions.set(key, element.scrollTop));
        element.addEventListener("scroll", remember, { passive: true });
        for (const type of ["wheel", "pointerdown", "keydown"])
            element.addEventListener(type, stop, { passive: true });
        return () => {
            growth.disconnect();
            element.removeEventListener("scroll", remember);
            for (const type of ["wheel", "pointerdown", "keydown"]) element.removeEventListener(type, stop);
        };
    }, [area, name]);
}
