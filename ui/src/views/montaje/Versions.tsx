import { useState } from "react";
import { rpc } from "../../api/rpc";
import { History } from "../../features/versions/History";
import { Button } from "../../kit/Button";
import { Dialog } from "../../kit/Dialog";
import type { OpenList } from "./editing/openList";

// The list as it was. Going back is a step like any other, and so can be undone.
export function Versions({ open }: { open: OpenList }) {
    const { id } = open.list;
    const [isOpen, setIsOpen] = useState(false);
    const close = () => setIsOpen(false);
    function show() {
        void open.save().catch(() => {});
        setIsOpen(true);
    }
    async function restore(version: number) {
        await open.replace("Restaurar una versión", () => rpc("media.edl_restore", { edl_id: id, version }));
        close();
    }
    return (
        <>
            <Button variant="ghost" icon="history" onClick={show}>
                Versiones
            </Button>
            <Dialog open={isOpen} wide title="Versiones" onClose={close}>
                <div className="montaje__versions">
                    <History
                        kind="edl"
                        id={id}
                        unnamed="Edición"
                        empty="Aún no hay versiones anteriores. Mientras editas queda una cada pocos minutos."
                        isLong
                        restore={restore}
                    />
                </div>
            </Dialog>
        </>
    );
}
