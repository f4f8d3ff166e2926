import { type ComponentProps, type ReactNode, useId, useLayoutEffect, useRef } from "react";
import { Button, IconButton } from "./Button";
import { names } from "./names";
import { pushDialog } from "./overlays";
import "./dialog.css";

type ModalProps = Omit<ComponentProps<"dialog">, "onClose" | "open"> & { onClose: () => void };

// A modal dialog for as long as it is rendered. The focus returns to where it was.
export function Modal({ onClose, children, ...rest }: ModalProps) {
    const dialog = useRef<HTMLDialogElement>(null);
    useLayoutEffect(() => {
        const element = dialog.current;
        if (!element) return;
        element.showModal();
        const forget = pushDialog(element);
        return () => {
            forget();
            element.close();
        };
    }, []);
    return (
        <dialog
            {...rest}
            ref={dialog}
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
        </dialog>
    );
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
    children,
}: ConfirmProps) {
    return (
        <Dialog
            open={open}
            onClose={onClose}
            title={title}
            footer={
                <>
                    <Button onClick={onClose}>{cancelLabel}</Button>
                    <Button variant="primary" busy={busy} onClick={onConfirm}>
                        {confirmLabel}
                    </Button>
                </>
            }
        >
            {children}
        </Dialog>
    );
}
