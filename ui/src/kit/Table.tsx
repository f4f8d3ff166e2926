import type { ReactNode } from "react";

type TableProps = { columns: ReactNode[]; children: ReactNode };

// The children are the rows.
export function Table({ columns, children }: TableProps) {
    return (
        <table className="vm-table">
            <thead>
                <tr>
                    {columns.map((column, index) => (
                        // biome-ignore lint/suspicious/noArrayIndexKey: the columns of a table stay as they are
                        <th key={index}>{column}</th>
                    ))}
                </tr>
            </thead>
            <tbody>{children}</tbody>
        </table>
    );
}

type ScrollAreaProps = { label: string; maxHeight: string; children: ReactNode };

// A long table or text that scrolls by itself, with the arrow keys too.
export function ScrollArea({ label, maxHeight, children }: ScrollAreaProps) {
    return (
        // biome-ignore lint/a11y/noNoninteractiveTabindex: without the focus the keys would not scroll it
        <section className="vm-scroll" aria-label={label} tabIndex={0} style={{ maxHeight }}>
            {children}
        </section>
    );
}
