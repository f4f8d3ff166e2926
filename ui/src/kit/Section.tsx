import type { ReactNode } from "react";
import "./section.css";

type Props = { title: string; help?: ReactNode; actions?: ReactNode; children?: ReactNode };

// One matter of what stands beside the work.
export function Section({ title, help, actions, children }: Props) {
    return (
        <section className="vm-section" aria-label={title}>
            <header>
                <h2>{title}</h2>
                {actions}
            </header>
            {help && <p className="vm-section__help">{help}</p>}
            {children}
        </section>
    );
}
