import { type ComponentProps, type ReactNode, useId, useLayoutEffect, useRef } from "react";
import { createPortal } from "react-dom";
import { Button, IconButton } from "./Button";
import { names } from "./names";
import { pushDialog } from "./overlays";
import { last, spareSecondEnter } from "./presses";
import "./dialog.css";

const CONTROLS = "a, button, input, select, textarea, [tabindex]";

type ModalProps = Omit<ComponentProps<"dialog">, "onClose" | "open"> & { onClose: () => void };

// A modal dialog for as long as it is rendered. The focus returns to where it was. It stands outside of what opened it,
// whose styles, such as those for the buttons of a card, mean nothing to it.
export function Modal({ onClose, children, ...rest }: ModalProps) {
    const dialog = useRef<HTMLDialogElement>(null);
    // A button that is disabled while it works has lost the focus before its dialog opens.
    const opener = useRef(last.focused);
    useLayoutEffect(() => {
        const element = dialog.current;
        if (!element) return;
        // An open menu goes, and what opened it has the focus again.
        const menus = [...document.querySelectorAll<HTMLElement>("[popover=auto]:popover-open")];
        const isInMenu = menus.some((menu) => menu.contains(opener.current as Node | null));
        for (const menu of menus.reverse()) menu.hidePopover();
        if (isInMenu) opener.current = document.activeElement;
        element.showModal();
        element.querySelector<HTMLElement>("[data-first-focus]")?.focus();
        // While what it is about is still loading, there is nothing else to take the focus.
        if (document.activeElement?.matches(".vm-dialog__close")) element.focus();
        describe(element);
        const forget = pushDialog(element);
        return () => {
            forget();
            element.close();
            const focused = document.activeElement;
            const isLost = focused === document.body || element.contains(focused);
            if (isLost && opener.current instanceof HTMLElement) opener.current.focus();
            spareSecondEnter(document.activeElement);
        };
    }, []);
    return createPortal(
        <dialog
            {...rest}
            ref={dialog}
            tabIndex={-1}
            onCancel={(event) => {
                // A file field inside sends the same event.
                if (event.target !== event.currentTarget) return;
                event.preventDefault();
                onClose();
            }}
            // Pressed twice, Escape closes a dialog whatever the page says.
            onClose={() => dialog.current?.open === false && onClose()}
        >
            {children}
        </dialog>,
        document.body,
    );
}

// Read together with the title: all that stands before the first thing that can be done.
function describe(dialog: HTMLElement) {
    const ids: string[] = [];
    let parts = [...dialog.querySelectorAll(".vm-dialog__body")];
    while (parts[0]?.firstElementChild && parts[0].matches(".vm-dialog__body, form, .vm-stack"))
        parts = [...parts[0].children];
    for (const part of parts) {
        if (part.matches(CONTROLS) || part.querySelector(CONTROLS)) break;
        part.id ||= `${dialog.getAttribute("aria-labelledby")}-${ids.length}`;
        ids.push(part.id);
    }
    if (ids.length > 0) dialog.setAttribute("aria-describedby", ids.join(" "));
}

type DialogProps = {
    open: boolean;
    onClose: () => void;
    title: ReactNode;
    footer?: ReactNode;
    wide?: boolean;
    children: ReactNode;
};

export function Dialog({ open, onClose, title, footer, wide, children }: DialogProps) {
    const titleId = useId();
    if (!open) return null;
    return (
        <Modal
            className={names("vm-dialog", wide && "vm-dialog--wide")}
            aria-labelledby={titleId}
            onClose={onClose}
        >
            <header className="vm-dialog__header">
                <h2 id={titleId}>{title}</h2>
            </header>
            <div className="vm-dialog__body">{children}</div>
            {footer && <footer className="vm-dialog__footer">{footer}</footer>}
            {/* The last one, so that the focus begins with what the dialog is about. */}
            <IconButton className="vm-dialog__close" icon="x" label="Cerrar" onClick={onClose} />
        </Modal>
    );
}

type ConfirmProps = {
    open: boolean;
    title: ReactNode;
    confirmLabel: string;
    cancelLabel?: string;
    onConfirm: () => void;
    onClose: () => void;
    busy?: boolean;
    // It sends, deletes or can't be taken back: only its own button confirms it, never a hasty Enter.
    danger?: boolean;
    children?: ReactNode;
};

export function ConfirmDialog({
    open,
    title,
    confirmLabel,
    cancelLabel = "Cancelar",
    onConfirm,
    onClose,
    busy,
    danger,
    children,
}: ConfirmProps) {
    return (
        <Dialog
            open={open}
            onClose={onClose}
            title={title}
            footer={
                <>
                    <Button onClick={onClose} {...(danger && firstFocus)}>
                        {cancelLabel}
                    </Button>
                    <Button
                        variant={danger ? "danger" : "primary"}
                        busy={busy}
                        onClick={onConfirm}
                        {...(!danger && firstFocus)}
                    >
                        {confirmLabel}
                    </Button>
                </>
            }
        >
            {children}
        </Dialog>
    );
}

// The attribute of the element with which a dialog begins.
export const firstFocus = { "data-first-focus": "" };

type FormProps = Omit<ConfirmProps, "onConfirm"> & {
    onSubmit: () => void;
    // For a dialog that finds what was typed again when it was only closed.
    onCancel?: () => void;
    disabled?: boolean;
    wide?: boolean;
};

// A dialog that asks for something. Enter in one of its fields sends it, unless it is dangerous.
export function FormDialog({
    confirmLabel,
    cancelLabel = "Cancelar",
    onSubmit,
    onCancel,
    busy,
    danger,
    disabled,
    children,
    ...dialog
}: FormProps) {
    const form = useId();
    function submit(event: React.FormEvent) {
        event.preventDefault();
        if (!danger && !disabled && !busy) onSubmit();
    }
    return (
        <Dialog
            {...dialog}
            footer={
                <>
                    <Button onClick={onCancel ?? dialog.onClose}>{cancelLabel}</Button>
                    <Button
                        type={danger ? "button" : "submit"}
                        form={form}
                        variant={danger ? "danger" : "primary"}
                        busy={busy}
                        disabled={disabled}
                        onClick={danger ? onSubmit : undefined}
                    >
                        {confirmLabel}
                    </Button>
                </>
            }
        >
            <form className="vm-stack" id={form} noValidate onSubmit={submit}>
                {children}
            </form>
        </Dialog>
    );
}
