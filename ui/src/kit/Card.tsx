import type { ReactNode } from "react";
import { Icon } from "./Icon";
import type { IconName } from "./icons";
import { names } from "./names";
import "./card.css";

type Props = {
    title: ReactNode;
    icon?: IconName;
    picture?: ReactNode;
    // Beside the title, such as a badge or a menu.
    aside?: ReactNode;
    footer?: ReactNode;
    isSelected?: boolean;
    // Makes the title a button that covers the card.
    onOpen?: () => void;
    children?: ReactNode;
};

// One of several things that stand side by side.
export function Card({ title, icon, picture, aside, footer, isSelected, onOpen, children }: Props) {
    return (
        <article className={names("vm-card", isSelected && "vm-card--selected")}>
            {picture && <div className="vm-card__picture">{picture}</div>}
            <div className="vm-card__body">
                <header>
                    {icon && <Icon name={icon} />}
                    <h3>
                        {onOpen ? (
                            <button type="button" className="vm-card__open" onClick={onOpen}>
                                {title}
                            </button>
                        ) : (
                            title
                        )}
                    </h3>
                    {aside}
                </header>
                {children}
            </div>
            {footer && <footer>{footer}</footer>}
        </article>
    );
}
