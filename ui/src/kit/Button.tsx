import type { ComponentProps } from "react";
import { type Action, shownKeys } from "./action";
import { Icon } from "./Icon";
import type { IconName } from "./icons";
import { names } from "./names";
import { tooltip } from "./Tooltip";
import "./button.css";

export type ButtonVariant = "secondary" | "primary" | "ghost" | "danger" | "rec";
export type ControlSize = "sm" | "md" | "lg";

type Look = { variant?: ButtonVariant; size?: ControlSize };

// A link that looks like a button takes the same classes.
export function buttonClass({ variant = "secondary", size = "md" }: Look = {}) {
    return names(
        "vm-btn",
        variant !== "secondary" && `vm-btn--${variant}`,
        size !== "md" && `vm-btn--${size}`,
    );
}

type ButtonProps = ComponentProps<"button"> &
    Look & {
        icon?: IconName;
        busy?: boolean;
        // Gives something up, accepts or signs it: no Enter that was meant for another button presses it.
        decides?: boolean;
    };

// For any other element that does what such a button does.
export const deciding = (decides = true) => ({ "data-decides": decides ? "" : undefined });

// Disabled, it would lose the focus for as long as it works.
const whileBusy: ComponentProps<"button"> = {
    "aria-busy": true,
    "aria-disabled": true,
    popoverTarget: undefined,
    // Nor does it send a form once more.
    onClick: (event) => event.preventDefault(),
};

export function Button({
    variant,
    size,
    icon,
    busy = false,
    decides = variant === "danger" || icon === "trash",
    disabled,
    className,
    children,
    ...rest
}: ButtonProps) {
    return (
        <button
            type="button"
            {...deciding(decides)}
            {...rest}
            className={names(buttonClass({ variant, size }), className)}
            disabled={disabled}
            {...(busy && whileBusy)}
        >
            {busy ? <span className="vm-spinner" aria-hidden /> : icon && <Icon name={icon} />}
            {children}
        </button>
    );
}

type IconButtonProps = Omit<ButtonProps, "children" | "icon"> & {
    icon: IconName;
    label: string;
    shortcut?: string;
};

export function IconButton({
    icon,
    label,
    shortcut,
    variant = "ghost",
    size,
    busy,
    decides = variant === "danger" || icon === "trash",
    disabled,
    className,
    ...rest
}: IconButtonProps) {
    return (
        <button
            type="button"
            {...deciding(decides)}
            {...tooltip(label, shortcut)}
            {...rest}
            className={names(buttonClass({ variant, size }), "vm-btn--icon", className)}
            disabled={disabled}
            {...(busy && whileBusy)}
            aria-label={label}
        >
            {busy ? (
                <span className="vm-spinner" aria-hidden />
            ) : (
                <Icon name={icon} size={size === "lg" ? 20 : 16} />
            )}
        </button>
    );
}

type ToolButtonProps = Omit<IconButtonProps, "icon" | "label" | "shortcut"> & {
    action: Action;
    text?: boolean;
};

// A button for something that a view can do. It stays pressed while what it stands for is on.
export function ToolButton({ action, text, ...rest }: ToolButtonProps) {
    const { label, icon = "circle", keys, disabled, checked, danger, decides = danger, run } = action;
    const common = { disabled, decides, "aria-pressed": checked, onClick: () => void run(), ...rest };
    if (text)
        return (
            <Button variant="ghost" icon={action.icon} {...tooltip(label, shownKeys(keys))} {...common}>
                {label}
            </Button>
        );
    return <IconButton icon={icon} label={label} shortcut={shownKeys(keys)} {...common} />;
}
