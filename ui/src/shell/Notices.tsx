import { createPortal } from "react-dom";
import { dismissNotice, type NoticeItem, useNotices } from "../hooks/notify";
import { Button, IconButton } from "../kit/Button";
import { Notice } from "../kit/Notice";
import { useOverlayRoot } from "../kit/overlays";
import "./notices.css";

function Toast({ id, tone, title, body, action }: NoticeItem) {
    function act() {
        dismissNotice(id);
        action?.run();
    }
    return (
        <div className="vm-toast">
            <Notice
                tone={tone}
                title={title}
                body={body}
                action={
                    action && (
                        <Button size="sm" onClick={act}>
                            {action.label}
                        </Button>
                    )
                }
            />
            <IconButton icon="x" size="sm" label="Cerrar aviso" onClick={() => dismissNotice(id)} />
        </div>
    );
}

export function Notices() {
    const items = useNotices((state) => state.items);
    return createPortal(
        <div className="vm-toasts" aria-live="polite" aria-relevant="additions">
            {items.map((item) => (
                <Toast key={item.id} {...item} />
            ))}
        </div>,
        useOverlayRoot(),
    );
}
