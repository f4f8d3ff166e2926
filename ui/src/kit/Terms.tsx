import type { ReactNode } from "react";

type Props = { items: readonly (readonly [term: string, text: ReactNode])[] };

// Short facts, each under its name.
export function Terms({ items }: Props) {
    return (
        <dl className="vm-terms">
            {items.map(([term, text]) => (
                <div key={term}>
                    <dt>{term}</dt>
                    <dd>{text}</dd>
                </div>
            ))}
        </dl>
    );
}
