import { type ReactNode, useId } from "react";
import "./split-pane.css";

type Props = {
    // The name of what is worked on.
    title: string;
    // Where the name can be changed: the field for it, which stands in its place.
    field?: ReactNode;
    // Its state, such as a badge and whether it is saved.
    state?: ReactNode;
    actions?: ReactNode;
    children: ReactNode;
};

// For views that want the whole window for their work: one line above it, and no margins.
export function Workspace({ title, field, state, actions, children }: Props) {
    const titleId = useId();
    return (
        <section className="vm-workspace" aria-labelledby={titleId} tabIndex={-1}>
            <header>
                <h1 id={titleId} title={title} className={field ? "sr-only" : undefined}>
                    {title}
                </h1>
                {field}
                <div className="vm-workspace__state">{state}</div>
                {actions}
            </header>
            {children}
        </section>
    );
}
