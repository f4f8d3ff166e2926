import { useState } from "react";
import type { HistoryEntry } from "../../api/contracts";
import { rpc } from "../../api/rpc";
import { useAction } from "../../hooks/useAction";
import { useMethod } from "../../hooks/useMethod";
import { Button } from "../../kit/Button";
import { Dialog } from "../../kit/Dialog";
import { formatDate } from "../../kit/format";
import { Loaded } from "../../kit/Loaded";
import { VirtualList } from "../../kit/VirtualList";
import type { OpenList } from "./editing/openList";

function List({ open, onClose }: { open: OpenList; onClose: () => void }) {
    const { id } = open.list;
    const history = useMethod(
        "store.history",
        { entity_type: "edl", entity_id: id },
        { changes: ["edl"], isFleeting: true },
    );
    const restore = useAction(async ({ version }: HistoryEntry) => {
        await open.replace("Recuperar versión", () => rpc("media.edl_restore", { edl_id: id, version }));
        onClose();
    });
    return (
        <Loaded from={history} label="Buscando versiones…">
            {(versions) =>
                versions.length === 0 ? (
                    <p className="muted">
                        Aún no hay versiones anteriores. Cada vez que se guarda queda una.
                    </p>
                ) : (
                    <div className="montaje__versions">
                        <VirtualList
                            label="Versiones anteriores"
                            items={versions}
                            height={44}
                            keyOf={({ version }) => String(version)}
                        >
                            {(entry, index) => (
                                <div className="vm-list__item">
                                    <span>
                                        {entry.summary || "Edición"}{" "}
                                        <span className="muted">
                                            {formatDate(entry.created_at, { time: true })}
                                        </span>
                                    </span>
                                    {/* The newest is the list as it stands. */}
                                    {index === 0 ? (
                                        <span className="muted">Versión actual</span>
                                    ) : (
                                        <Button
                                            size="sm"
                                            busy={restore.busy}
                                            onClick={() => restore.run(entry)}
                                        >
                                            Recuperar
                                            <span className="sr-only"> la versión {entry.version}</span>
                                        </Button>
                                    )}
                                </div>
                            )}
                        </VirtualList>
                    </div>
                )
            }
        </Loaded>
    );
}

// The list as it was. Going back is a step like any other, and so can be undone.
export function Versions({ open }: { open: OpenList }) {
    const [isOpen, setIsOpen] = useState(false);
    const close = () => setIsOpen(false);
    function show() {
        void open.save().catch(() => {});
        setIsOpen(true);
    }
    return (
        <>
            <Button variant="ghost" icon="history" onClick={show}>
                Versiones
            </Button>
            <Dialog open={isOpen} wide title="Versiones" onClose={close}>
                <List open={open} onClose={close} />
            </Dialog>
        </>
    );
}
