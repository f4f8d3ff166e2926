import { useLayoutEffect, useRef, useState } from "react";

// How much room an element has, measured again whenever that changes. Nothing until it is there.
export function useSize<Part extends HTMLElement>() {
    const element = useRef<Part>(null);
    const [size, setSize] = useState({ width: 0, height: 0 });
    useLayoutEffect(() => {
        if (!element.current) return;
        const observer = new ResizeObserver(
            ([
                {
                    contentRect: { width, height },
                },
            ]) => setSize({ width, height }),
        );
        observer.observe(element.current);
        return () => observer.disconnect();
    }, []);
    return [element, size] as const;
}
