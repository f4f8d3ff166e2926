import type { ReactNode } from "react";

type Props = { title: string; help?: ReactNode; actions?: ReactNode; children?: ReactNode };

// One matter of a tab.
export function Section({ title, help, actions, children }: Props) {
    return (
        <section className="desk-section" aria-label={title}>
            <header>
                <h2>{title}</h2>
                {actions}
            </header>
            {help && <p className="desk-section__help">{help}</p>}
            {children}
        </section>
    );
}
