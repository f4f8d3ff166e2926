import * as Radix from "radix-ui/tooltip";
import { type ReactNode, useState } from "react";
import { Key } from "./Key";
import { overlayRoot } from "./overlays";
import "./tooltip.css";

// One for the page: once a tooltip has opened, its neighbours open without delay.
export function TooltipProvider({ children }: { children: ReactNode }) {
    return (
        <Radix.Provider delayDuration={400} skipDelayDuration={150}>
            {children}
        </Radix.Provider>
    );
}

type Props = { content: ReactNode; shortcut?: string; children: ReactNode };

export function Tooltip({ content, shortcut, children }: Props) {
    const [open, setOpen] = useState(false);
    return (
        <Radix.Root open={open} onOpenChange={setOpen}>
            <Radix.Trigger asChild>{children}</Radix.Trigger>
            {open && (
                <Radix.Portal container={overlayRoot()}>
                    <Radix.Content className="vm-tooltip" sideOffset={6} collisionPadding={8}>
                        {content}
                        {shortcut && (
                            <>
                                {" "}
                                <Key>{shortcut}</Key>
                            </>
                        )}
                    </Radix.Content>
                </Radix.Portal>
            )}
        </Radix.Root>
    );
}
