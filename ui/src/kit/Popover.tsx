import { cloneElement, type ReactElement, type ReactNode, useEffect, useId, useRef, useState } from "react";
import { names } from "./names";
import { place } from "./place";
import "./popover.css";

type Align = "start" | "end";

// What lies over the page until the user looks elsewhere. As the browser's own popovers they lie over modal dialogs too,
// and Escape closes what was opened last: first these, one by one, then the dialog below.
export function usePopover({
    align = "start",
    onOpen,
}: {
    align?: Align;
    onOpen?: (panel: HTMLElement) => void;
} = {}) {
    const id = useId();
    const panel = useRef<HTMLDivElement>(null);
    const anchor = useRef<Element | DOMRect>(null);
    const [isOpen, setIsOpen] = useState(false);

    const arrange = () => {
        const at = anchor.current;
        if (panel.current && at)
            place(panel.current, at instanceof Element ? at.getBoundingClientRect() : at, { align });
    };
    useEffect(() => {
        if (!isOpen) return;
        const listening = new AbortController();
        const options = { capture: true, passive: true, signal: listening.signal };
        window.addEventListener("scroll", arrange, options);
        window.addEventListener("resize", arrange, options);
        // Whoever goes on with Tab would have it over what he comes to.
        const isOwn = (target: Node) =>
            panel.current?.contains(target) ||
            (anchor.current instanceof Element && anchor.current.contains(target));
        window.addEventListener(
            "focusin",
            ({ target }) => !isOwn(target as Node) && panel.current?.hidePopover(),
            options,
        );
        return () => listening.abort();
    });

    return {
        isOpen,
        close: () => panel.current?.hidePopover(),
        // At a place of the window instead of beside the button.
        openAt(place: DOMRect) {
            anchor.current = place;
            panel.current?.showPopover();
        },
        button: { popoverTarget: id, "aria-expanded": isOpen },
        panel: {
            id,
            ref: panel,
            popover: "auto" as const,
            onBeforeToggle: ({ newState, target, currentTarget }: React.ToggleEvent<HTMLElement>) => {
                // Of another one inside.
                if (target !== currentTarget) return;
                setIsOpen(newState === "open");
                if (newState !== "open") return;
                if (!(anchor.current instanceof DOMRect))
                    anchor.current = document.querySelector(`[popovertarget="${CSS.escape(id)}"]`);
                // It has a size only once it is shown, which is before anything is painted.
                requestAnimationFrame(() => {
                    arrange();
                    if (panel.current) onOpen?.(panel.current);
                });
            },
        },
    };
}

type Props = {
    label: string;
    // The button that opens it.
    button: ReactElement<{ popoverTarget?: string }>;
    align?: Align;
    className?: string;
    children: ReactNode | ((close: () => void) => ReactNode);
};

export function Popover({ label, button, align, className, children }: Props) {
    const popover = usePopover({ align });
    return (
        <>
            {cloneElement(button, { ...popover.button, "aria-haspopup": "dialog" } as object)}
            <div
                {...popover.panel}
                className={names("vm-popover", className)}
                role="dialog"
                aria-label={label}
            >
                {popover.isOpen && (typeof children === "function" ? children(popover.close) : children)}
            </div>
        </>
    );
}
