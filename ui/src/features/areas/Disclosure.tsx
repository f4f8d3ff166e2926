import { type ReactNode, useState } from "react";

type Props = { summary: ReactNode; children: ReactNode };

// What isn't needed at once. It is made when it is opened.
export function Disclosure({ summary, children }: Props) {
    const [open, setOpen] = useState(false);
    return (
        <details
            className="disclosure"
            open={open}
            onToggle={({ currentTarget, target }) => currentTarget === target && setOpen(currentTarget.open)}
        >
            <summary>{summary}</summary>
            {open && children}
        </details>
    );
}
