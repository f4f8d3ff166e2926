import {
    cloneElement,
    type KeyboardEvent,
    type MouseEvent,
    type ReactElement,
    type ReactNode,
    useRef,
    useState,
} from "react";
import { type Action, shownKeys } from "./action";
import { IconButton } from "./Button";
import { Icon } from "./Icon";
import { Keys } from "./Key";
import { names } from "./names";
import { usePopover } from "./Popover";
import { isTab } from "./presses";
import "./popover.css";

export type MenuItem = Action | "separator" | false | null | undefined;

const steps: Record<string, number> = { ArrowDown: 1, ArrowUp: -1 };

function focusable(menu: HTMLElement) {
    return [...menu.querySelectorAll<HTMLElement>("[role^=menuitem]")];
}

// The arrows, Home, End and the first letters move through a menu.
function useMenuKeys(close: () => void) {
    const typed = useRef({ text: "", at: 0 });
    return (event: KeyboardEvent<HTMLElement>) => {
        const items = focusable(event.currentTarget);
        const at = items.indexOf(document.activeElement as HTMLElement);
        const step = steps[event.key];
        let next = { Home: items[0], End: items.at(-1) }[event.key];
        if (step) next = items.at((at + step + (at < 0 && step < 0 ? 1 : 0)) % items.length);
        if (isTab(event)) close();
        if (event.key.length === 1 && event.key !== " " && !event.ctrlKey && !event.metaKey) {
            const now = Date.now();
            const text = (now - typed.current.at < 800 ? typed.current.text : "") + event.key.toLowerCase();
            typed.current = { text, at: now };
            const order = [...items.slice(at + Number(text.length === 1)), ...items];
            next = order.find((item) => item.textContent?.toLowerCase().startsWith(text));
        }
        if (!next) return;
        event.preventDefault();
        next.focus();
    };
}

function Entry({ action, onRun }: { action: Action; onRun: () => void }) {
    const { label, icon, keys, disabled, danger, checked } = action;
    const shown = shownKeys(keys);
    return (
        // biome-ignore lint/a11y/useAriaPropsSupportedByRole: it has the state together with the role for it
        <button
            type="button"
            role={checked === undefined ? "menuitem" : "menuitemcheckbox"}
            aria-checked={checked}
            aria-disabled={disabled || undefined}
            tabIndex={-1}
            className={names("vm-menu__item", danger && "vm-menu__item--danger")}
            onPointerMove={(event) => event.currentTarget.focus({ preventScroll: true })}
            onClick={() => !disabled && onRun()}
        >
            {checked ? (
                <Icon name="check" />
            ) : icon ? (
                <Icon name={icon} />
            ) : (
                <svg width={16} height={16} aria-hidden />
            )}
            <span>{label}</span>
            {shown && (
                <span className="vm-menu__keys" aria-hidden style={{ flex: "none" }}>
                    <Keys>{shown}</Keys>
                </span>
            )}
        </button>
    );
}

type PopoverOfMenu = ReturnType<typeof usePopover>;

function MenuPanel({ label, items, popover }: { label: string; items: MenuItem[]; popover: PopoverOfMenu }) {
    const onKeyDown = useMenuKeys(popover.close);
    function run(action: Action) {
        // First, so that the focus is back where the action expects it.
        popover.close();
        void action.run();
    }
    return (
        <div
            {...popover.panel}
            className="vm-menu"
            role="menu"
            aria-label={label}
            tabIndex={-1}
            onKeyDown={onKeyDown}
        >
            {popover.isOpen &&
                items.map((item, index) =>
                    item === "separator" ? (
                        // biome-ignore lint/suspicious/noArrayIndexKey: the lines have nothing but their place
                        <hr key={index} />
                    ) : (
                        // biome-ignore lint/suspicious/noArrayIndexKey: two things may have one name
                        item && <Entry key={`${index} ${item.label}`} action={item} onRun={() => run(item)} />
                    ),
                )}
        </div>
    );
}

type MenuProps = {
    label: string;
    items: MenuItem[];
    // The button that opens it; three dots, unless another is given.
    button?: ReactElement<{ popoverTarget?: string }>;
    align?: "start" | "end";
};

export function Menu({ label, items, button, align }: MenuProps) {
    const popover = usePopover({ align, onOpen: (menu) => focusable(menu)[0]?.focus() });
    return (
        <>
            {cloneElement(button ?? <IconButton icon="more" label={label} />, {
                ...popover.button,
                "aria-haspopup": "menu",
            } as object)}
            <MenuPanel label={label} items={items} popover={popover} />
        </>
    );
}

// The program's window asks for the menu of what happens to stand in the middle of the focused element.
function activeIn(area: Element) {
    const focused = document.activeElement;
    if (!focused || !area.contains(focused)) return null;
    return document.getElementById(focused.getAttribute("aria-activedescendant") ?? "") ?? focused;
}

type ContextMenuProps = {
    label: string;
    // For what was clicked; nothing gives no menu.
    items: (target: Element) => MenuItem[];
    className?: string;
    children: ReactNode;
};

// A menu at the pointer, or beside what has the focus when it is asked for with the keyboard. The same actions belong
// somewhere in sight too.
export function ContextMenu({ label, items, className, children }: ContextMenuProps) {
    const [shown, setShown] = useState<MenuItem[]>([]);
    const popover = usePopover({ onOpen: (menu) => focusable(menu)[0]?.focus() });
    // In the program's window the event looks as if it came from the mouse.
    const isByKey = useRef(false);
    function open(event: MouseEvent) {
        const isByKeyboard = event.button !== 2 || isByKey.current;
        const target = (isByKeyboard && activeIn(event.currentTarget)) || (event.target as Element);
        const found = items(target);
        if (found.filter(Boolean).length === 0) return;
        event.preventDefault();
        setShown(found);
        const place = isByKeyboard
            ? target.getBoundingClientRect()
            : new DOMRect(event.clientX, event.clientY - 6, 0, 6);
        // Letting go of the mouse would close what was opened while it was pressed.
        if (event.buttons === 0) popover.openAt(place);
        else
            window.addEventListener("pointerup", () => setTimeout(() => popover.openAt(place)), {
                once: true,
            });
    }
    return (
        // biome-ignore lint/a11y/noStaticElementInteractions: it only listens for what happens inside
        <div
            className={className}
            onContextMenu={open}
            onKeyDownCapture={() => (isByKey.current = true)}
            onPointerDownCapture={() => (isByKey.current = false)}
        >
            {children}
            <MenuPanel label={label} items={shown} popover={popover} />
        </div>
    );
}
