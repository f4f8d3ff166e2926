import type { IconName } from "./icons";

// Something that can be done, as buttons, menus and lists of keys show it.
export type Action = {
    label: string;
    run: () => unknown;
    icon?: IconName;
    // As on the keys' caps: "Ctrl Z". Of several, the first is shown.
    keys?: string | string[];
    disabled?: boolean;
    // Deletes something, or can't be taken back.
    danger?: boolean;
    // Gives something up, accepts or signs it. Nobody should do that with an Enter that was meant for another button.
    decides?: boolean;
    // For what is on or off.
    checked?: boolean;
};

export function shownKeys(keys: string | string[] | undefined) {
    return typeof keys === "string" ? keys : keys?.[0];
}
