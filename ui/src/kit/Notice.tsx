import type { ReactNode } from "react";
import { Advice } from "./Advice";
import { Icon } from "./Icon";
import type { IconName } from "./icons";
import "./notice.css";

export type NoticeTone = "info" | "ok" | "warn" | "block";

export const noticeTones: Record<NoticeTone, { icon: IconName; role: "status" | "alert" }> = {
    info: { icon: "info", role: "status" },
    ok: { icon: "check", role: "status" },
    warn: { icon: "triangle", role: "alert" },
    block: { icon: "octagon", role: "alert" },
};

type Props = {
    tone?: NoticeTone;
    title: ReactNode;
    body?: ReactNode;
    recovery?: ReactNode;
    action?: ReactNode;
    role?: "status" | "alert" | "none";
};

export function Notice({ tone = "info", title, body, recovery, action, role }: Props) {
    return (
        <div className={`vm-notice vm-notice--${tone}`} role={role ?? noticeTones[tone].role}>
            <Icon className="vm-notice__icon" name={noticeTones[tone].icon} size={18} />
            <div className="vm-notice__text">
                <p className="vm-notice__title">{title}</p>
                {body && (
                    <div className="vm-notice__body">
                        <Advice>{body}</Advice>
                    </div>
                )}
                {recovery && (
                    <p className="vm-notice__body">
                        <Advice>{recovery}</Advice>
                    </p>
                )}
                {action && <div className="vm-notice__action">{action}</div>}
            </div>
        </div>
    );
}
