import type { ReactNode } from "react";

type Props = { title: ReactNode; actions: ReactNode; isOpen?: boolean; children: ReactNode };

// One of a list: what it says on the left, what can be done with it on the right.
export function Entry({ title, actions, isOpen, children }: Props) {
    return (
        <li className="perfil-entry" data-open={isOpen || undefined}>
            <div>
                <h3>{title}</h3>
                {children}
            </div>
            <div className="vm-row">{actions}</div>
        </li>
    );
}
