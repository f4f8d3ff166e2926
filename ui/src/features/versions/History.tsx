import { useId, useState } from "react";
import type { EntityKind, HistoryEntry, ScriptDiff } from "../../api/contracts";
import { useAction } from "../../hooks/useAction";
import { useMethod } from "../../hooks/useMethod";
import { Button } from "../../kit/Button";
import { ConfirmDialog, Dialog } from "../../kit/Dialog";
import { formatDate } from "../../kit/format";
import { Loaded } from "../../kit/Loaded";
import { VirtualList } from "../../kit/VirtualList";
import { withoutPartName } from "../../labels/storedTexts";
import { Difference } from "./Difference";
import "./versions.css";

type Props = {
    // The record whose versions these are.
    kind: EntityKind;
    id: string;
    // What a version is called that was given no name.
    unnamed?: string;
    // What is said while there is none.
    empty: string;
    // There may be thousands: the list fills the height that it is given.
    isLong?: boolean;
    // How the record as it stands differs from a version.
    compare?: (version: number) => Promise<ScriptDiff>;
    // Null while the record takes no changes.
    restore: ((version: number) => Promise<unknown>) | null;
    // What restoring means, for whoever is asked first.
    question?: string;
};

// The versions of a stored record, the newest first.
export function History({
    kind,
    id,
    unnamed = "Sin descripción",
    empty,
    isLong = false,
    compare,
    restore,
    question,
}: Props) {
    const list = useId();
    const history = useMethod(
        "store.history",
        { entity_type: kind, entity_id: id },
        { changes: [kind], isFleeting: isLong },
    );
    const [difference, setDifference] = useState<ScriptDiff | null>(null);
    const [asked, setAsked] = useState<HistoryEntry | null>(null);

    const comparing = useAction(async (version: number) => {
        if (compare) setDifference(await compare(version));
    });
    const restoring = useAction(async ({ version }: HistoryEntry) => {
        await restore?.(version);
        setAsked(null);
    });

    // Tells which version a button is about.
    const nameOf = ({ version }: HistoryEntry) => `${list}${version}`;
    const row = (entry: HistoryEntry) => (
        <div className="versions-entry">
            <div id={nameOf(entry)}>
                <p>{withoutPartName(entry.summary) || unnamed}</p>
                <p className="muted">
                    Versión {entry.version} · {formatDate(entry.created_at, { time: true })}
                </p>
            </div>
            <div className="vm-row">
                {compare && (
                    <Button
                        size="sm"
                        aria-describedby={nameOf(entry)}
                        disabled={comparing.busy}
                        onClick={() => comparing.run(entry.version)}
                    >
                        Comparar con el actual
                    </Button>
                )}
                {restore && (
                    <Button
                        decides
                        size="sm"
                        aria-describedby={nameOf(entry)}
                        busy={restoring.busy && !question}
                        onClick={() => (question ? setAsked(entry) : restoring.run(entry))}
                    >
                        Restaurar
                    </Button>
                )}
            </div>
        </div>
    );

    return (
        <>
            <Loaded from={history} label="Cargando historial…">
                {(entries) => {
                    if (entries.length === 0) return <p className="muted">{empty}</p>;
                    if (isLong)
                        return (
                            <VirtualList
                                label="Historial"
                                items={entries}
                                height={60}
                                keyOf={({ version }) => String(version)}
                            >
                                {row}
                            </VirtualList>
                        );
                    return (
                        <ul>
                            {entries.map((entry) => (
                                <li key={entry.version}>{row(entry)}</li>
                            ))}
                        </ul>
                    );
                }}
            </Loaded>
            <Dialog
                open={difference !== null}
                wide
                title="Comparar versiones"
                onClose={() => setDifference(null)}
                footer={<Button onClick={() => setDifference(null)}>Cerrar</Button>}
            >
                {difference && <Difference difference={difference} />}
            </Dialog>
            <ConfirmDialog
                open={asked !== null}
                title="Restaurar esta versión"
                confirmLabel="Restaurar"
                busy={restoring.busy}
                onConfirm={() => asked && restoring.run(asked)}
                onClose={() => setAsked(null)}
            >
                {question}
            </ConfirmDialog>
        </>
    );
}
