import { useEffect, useMemo, useRef } from "react";
import { create } from "zustand";
import type { Action } from "../kit/action";
import { settleField } from "../kit/focus";
import { areLettersOn } from "../kit/letters";
import { isCovered } from "../kit/overlays";
import { isLent, isReachedByKeys } from "../kit/presses";

export type Command = Pick<Action, "label" | "icon" | "keys" | "danger" | "decides"> & {
    // Is heard even while the user writes in a field, or in one that stands in what this selects.
    whileTyping?: boolean | string;
    // Goes on for as long as the key is held.
    repeats?: boolean;
};

export type CommandGroup<Name extends string = string> = { title: string; commands: Record<Name, Command> };

// What a view can do, declared in its file commands.ts:
//
//     export const commands = defineCommands("Montaje", {
//         split: { label: "Cortar aquí", keys: "S", icon: "scissors" },
//     });
//
// Menus, tooltips, the palette and the settings' list of shortcuts all read it.
export function defineCommands<Name extends string>(
    title: string,
    commands: Record<Name, Command>,
): CommandGroup<Name> {
    return { title, commands };
}

export type BoundCommand = Command & Action;

// Those of the views that are shown, the last one first.
export const useActiveCommands = create<{ title: string; commands: BoundCommand[] }[]>(() => []);

const keyNames: Record<string, string> = {
    " ": "Espacio",
    ArrowLeft: "←",
    ArrowRight: "→",
    ArrowUp: "↑",
    ArrowDown: "↓",
    Enter: "Intro",
    Escape: "Esc",
    Delete: "Supr",
    Backspace: "Retroceso",
    Home: "Inicio",
    End: "Fin",
    PageUp: "Re Pág",
    PageDown: "Av Pág",
};

// "Ctrl Mayús Z", as commands name their keys. Shift is part of what a sign key gives: "?" needs no "Mayús".
export function keysOf(event: KeyboardEvent) {
    const isSign =
        event.key.length === 1 && event.key.toLowerCase() === event.key.toUpperCase() && event.key !== " ";
    return [
        (event.ctrlKey || event.metaKey) && "Ctrl",
        event.altKey && "Alt",
        event.shiftKey && !isSign && "Mayús",
        keyNames[event.key] ?? (event.key.length === 1 ? event.key.toUpperCase() : event.key),
    ]
        .filter(Boolean)
        .join(" ");
}

export function isTyping() {
    const element = document.activeElement;
    if (!(element instanceof HTMLElement)) return false;
    if (element.isContentEditable || element.matches("textarea, select, [role=combobox]")) return true;
    return element.matches("input:not([type=checkbox], [type=radio], [type=range], [type=button])");
}

// A control that was reached with the keyboard keeps the keys that work it. One that has got the focus only since what had
// it went leaves the space bar to whoever plays or reads with it.
function belongsToControl(keys: string) {
    const element = document.activeElement;
    if (!element || !isReachedByKeys(element) || (keys === "Espacio" && isLent(element))) return false;
    if (["Espacio", "Intro"].includes(keys))
        return element.matches("button, a, summary, input, [role=option], [role=row]");
    if (element.matches("[role=grid] *")) return true;
    const moves = /[←→↑↓]$|^(Inicio|Fin|Re Pág|Av Pág)$/.test(keys);
    return (
        moves && element.matches("[role=slider], [role=separator], [role=tab], [role=radio], [type=range]")
    );
}

const isLetter = (keys: string) => /^(Mayús )?[^←→↑↓]$/u.test(keys);

const isHeardThere = ({ whileTyping }: Command) =>
    typeof whileTyping === "string"
        ? document.activeElement?.closest(whileTyping) !== null
        : whileTyping === true;

function onKeyDown(event: KeyboardEvent) {
    if (event.defaultPrevented || event.isComposing || isCovered()) return;
    const keys = keysOf(event);
    if (isLetter(keys) && !areLettersOn()) return;
    const typing = isTyping();
    for (const { commands } of useActiveCommands.getState())
        for (const command of commands) {
            if (!(Array.isArray(command.keys) ? command.keys : [command.keys]).includes(keys)) continue;
            if ((typing && !isHeardThere(command)) || belongsToControl(keys)) return;
            event.preventDefault();
            // What one part of a view can't do now, another may.
            if (command.disabled) continue;
            // With what is still being typed, which counts once its field is left.
            if (keys === "Ctrl S") settleField();
            if (command.repeats || !event.repeat) command.run();
            return;
        }
}

type Handlers<Name extends string> = Partial<Record<Name, (() => unknown) | false | null>>;

// Gives the commands what they do, for as long as the view is shown. One without a function can't be used now.
export function useCommands<Name extends string>(
    { title, commands }: CommandGroup<Name>,
    handlers: Handlers<Name>,
): Record<Name, BoundCommand> {
    const current = useRef(handlers);
    useEffect(() => {
        current.current = handlers;
    });
    const usable = Object.keys(commands)
        .filter((name) => handlers[name as Name])
        .join(" ");
    const bound = useMemo(() => {
        const known = usable.split(" ");
        return Object.fromEntries(
            (Object.keys(commands) as Name[]).map((name) => [
                name,
                {
                    ...commands[name],
                    disabled: !known.includes(name),
                    run: () => {
                        const handler = current.current[name];
                        return handler ? handler() : undefined;
                    },
                },
            ]),
        ) as Record<Name, BoundCommand>;
    }, [commands, usable]);
    useEffect(() => {
        const group = { title, commands: Object.values<BoundCommand>(bound) };
        useActiveCommands.setState((groups) => [group, ...groups], true);
        window.addEventListener("keydown", onKeyDown);
        return () => useActiveCommands.setState((groups) => groups.filter((other) => other !== group), true);
    }, [title, bound]);
    return bound;
}

// The commands of all views, for the list of shortcuts. Whoever knows the views says how to get them.
let readAll = async (): Promise<CommandGroup[]> => [];

export function provideCommandGroups(read: () => Promise<CommandGroup[]>) {
    readAll = read;
}

export function allCommandGroups() {
    return readAll();
}
