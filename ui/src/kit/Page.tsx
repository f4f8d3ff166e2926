import { type ReactNode, useEffect, useId, useRef } from "react";
import { Icon } from "./Icon";
import type { IconName } from "./icons";
import { names } from "./names";
import { useToldResult } from "./say";
import { useKeptScroll } from "./useKeptScroll";
import "./page.css";

type PageProps = {
    title: string;
    description?: ReactNode;
    actions?: ReactNode;
    // Stays in sight below the body.
    footer?: ReactNode;
    flush?: boolean;
    children: ReactNode;
};

// What a view consists of: a heading that stays and a body that scrolls.
export function Page({ title, description, actions, footer, flush, children }: PageProps) {
    const body = useRef<HTMLDivElement>(null);
    const titleId = useId();
    useKeptScroll(body, title);
    // Where nothing inside takes the focus, the keys must scroll it all the same.
    useEffect(() => {
        if (body.current)
            body.current.tabIndex = body.current.querySelector("a, button, input, textarea") ? -1 : 0;
    });
    return (
        <section className="vm-page" aria-labelledby={titleId}>
            <header className="vm-page__header">
                <div>
                    <h1 className="vm-page__title" id={titleId}>
                        {title}
                    </h1>
                    {description && <p className="vm-page__desc">{description}</p>}
                </div>
                {actions && <div className="vm-page__actions">{actions}</div>}
            </header>
            <div
                ref={body}
                role="group"
                aria-labelledby={titleId}
                className={names("vm-page__body", flush && "vm-page__body--flush")}
                tabIndex={-1}
            >
                {children}
            </div>
            {footer && <footer className="vm-page__footer">{footer}</footer>}
        </section>
    );
}

type PanelProps = {
    title?: ReactNode;
    description?: ReactNode;
    actions?: ReactNode;
    flush?: boolean;
    className?: string;
    children: ReactNode;
};

export function Panel({ title, description, actions, flush, className, children }: PanelProps) {
    return (
        <section className={names("vm-panel", className)}>
            {(title || actions) && (
                <header className="vm-panel__header">
                    <div>
                        {title && <h2 className="vm-panel__title">{title}</h2>}
                        {description && <p className="vm-panel__desc">{description}</p>}
                    </div>
                    {actions && <div className="vm-row">{actions}</div>}
                </header>
            )}
            <div className={names("vm-panel__body", flush && "vm-panel__body--flush")}>{children}</div>
        </section>
    );
}

type EmptyProps = {
    icon: IconName;
    title: string;
    body?: ReactNode;
    action?: ReactNode;
    // Where it stands for the whole view, its title is the heading of the page.
    isPage?: boolean;
};

export function Empty({ icon, title, body, action, isPage }: EmptyProps) {
    const Title = isPage ? "h1" : "h2";
    const element = useRef<HTMLDivElement>(null);
    useToldResult(element, title);
    return (
        <div ref={element} className="vm-empty">
            <span className="vm-empty__icon">
                <Icon name={icon} size={28} />
            </span>
            <Title className="vm-empty__title">{title}</Title>
            {body && <p className="vm-empty__body">{body}</p>}
            {action && <div className="vm-row">{action}</div>}
        </div>
    );
}
