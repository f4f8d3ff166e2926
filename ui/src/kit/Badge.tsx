import type { ReactNode } from "react";
import { Icon } from "./Icon";
import type { IconName } from "./icons";
import { names } from "./names";
import "./badge.css";

export type BadgeTone = "neutral" | "accent" | "outline" | "ok" | "info" | "warn" | "danger";

type BadgeProps = { tone?: BadgeTone; icon?: IconName; children: ReactNode };

export function Badge({ tone = "neutral", icon, children }: BadgeProps) {
    return (
        <span className={names("vm-badge", tone !== "neutral" && `vm-badge--${tone}`)}>
            {icon && <Icon name={icon} size={12} />}
            {children}
        </span>
    );
}
