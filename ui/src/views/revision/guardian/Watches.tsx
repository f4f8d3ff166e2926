import { useState } from "react";
import type { GuardianAlert, GuardianWatch, WatchKind } from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { insteadOf } from "../../../hooks/merge";
import { useAction } from "../../../hooks/useAction";
import { useKept } from "../../../hooks/useKept";
import { Button, IconButton } from "../../../kit/Button";
import { ConfirmDialog } from "../../../kit/Dialog";
import { Input, Select } from "../../../kit/Field";
import { count, formatDate } from "../../../kit/format";
import { Loaded } from "../../../kit/Loaded";
import { Empty, Panel } from "../../../kit/Page";
import { Switch } from "../../../kit/Toggle";
import { VirtualList } from "../../../kit/VirtualList";
import { optionsOf } from "../../../labels/codes";
import { watchKinds, watchOutcome } from "../../../labels/guardian";
import { useWatches } from "./overview";

const SHORTEST = 3;

const placeholders: Record<WatchKind, string> = {
    PUBMED_QUERY: "hypertension AND older adults AND randomized controlled trial[pt]",
    DOI: "10.xxxx/…",
    PMID: "12345678",
};

function NewWatch() {
    const [kind, setKind] = useKept<WatchKind>("tipo de vigilancia", "PUBMED_QUERY");
    const [target, setTarget] = useKept("vigilancia nueva", "");
    const add = useAction(async () => {
        await rpc("evidence.watch_add", { kind, target });
        setTarget(insteadOf(target, ""));
    });
    const isLongEnough = [...target.trim()].length >= SHORTEST;
    function submit(event: React.FormEvent) {
        event.preventDefault();
        if (isLongEnough) void add.run();
    }
    return (
        <form className="vm-fields" onSubmit={submit}>
            <Select
                label="Tipo"
                options={optionsOf(watchKinds)}
                value={kind}
                onChange={(event) => setKind(event.target.value as WatchKind)}
            />
            <Input
                className="guardian-target"
                label={kind === "PUBMED_QUERY" ? "Ecuación de búsqueda" : watchKinds[kind]}
                placeholder={placeholders[kind]}
                spellCheck={false}
                value={target}
                onChange={(event) => setTarget(event.target.value)}
            />
            <Button type="submit" variant="primary" icon="bell" busy={add.busy} disabled={!isLongEnough}>
                Vigilar
            </Button>
        </form>
    );
}

type RowProps = { watch: GuardianWatch; onDelete: () => void };

function Row({ watch, onDelete }: RowProps) {
    const { id, kind, target, enabled } = watch;
    const toggle = useAction((wanted: boolean) => rpc("evidence.watch_toggle", { id, enabled: wanted }));
    return (
        <div className="guardian-watch">
            <span>{watchKinds[kind]}</span>
            <span className="mono guardian-what">{target}</span>
            <span className="muted">
                {watch.last_checked_at ? formatDate(watch.last_checked_at, { time: true }) : "Sin comprobar"}
            </span>
            <span className="muted">{watchOutcome(watch.last_outcome)}</span>
            <Switch
                label={<span className="sr-only">Vigilancia activa de {target}</span>}
                checked={enabled}
                disabled={toggle.busy}
                onCheckedChange={toggle.run}
            />
            <IconButton size="sm" icon="trash" label={`Dejar de vigilar ${target}`} onClick={onDelete} />
        </div>
    );
}

const ROW = 48;
const MOST_ROWS = 8;

export function Watches({ alerts }: { alerts: GuardianAlert[] }) {
    const listed = useWatches();
    const watches = listed.data ?? [];
    const [leaving, setLeaving] = useState<GuardianWatch | null>(null);
    const notesOf = ({ id }: GuardianWatch) =>
        alerts.filter(({ watch_id: watch, human_note: note }) => watch === id && note).length;
    const remove = useAction(async ({ id }: GuardianWatch) => {
        await rpc("evidence.watch_delete", { id });
        setLeaving(null);
    });
    return (
        <Panel title={listed.data ? `Qué se vigila (${watches.length})` : "Qué se vigila"}>
            <NewWatch />
            {!listed.data ? (
                <Loaded from={listed} label="Leyendo lo que se vigila…">
                    {() => null}
                </Loaded>
            ) : watches.length === 0 ? (
                <Empty
                    icon="bell"
                    title="Nada vigilado todavía"
                    body="Las fuentes que enlaces a una afirmación se añaden solas. También puedes vigilar una consulta de PubMed para enterarte de artículos nuevos."
                />
            ) : (
                <div
                    className="guardian-watches"
                    style={{ height: Math.min(watches.length, MOST_ROWS) * ROW }}
                >
                    <VirtualList label="Lo que se vigila" items={watches} height={ROW} keyOf={({ id }) => id}>
                        {(watch) => (
                            <Row
                                watch={watch}
                                onDelete={() =>
                                    notesOf(watch) > 0 ? setLeaving(watch) : void remove.run(watch)
                                }
                            />
                        )}
                    </VirtualList>
                </div>
            )}
            {leaving && (
                <ConfirmDialog
                    open
                    danger
                    title="Dejar de vigilar"
                    confirmLabel="Dejar de vigilar"
                    busy={remove.busy}
                    onConfirm={() => remove.run(leaving)}
                    onClose={() => setLeaving(null)}
                >
                    Con «{leaving.target}» se eliminan sus alertas y{" "}
                    {count(notesOf(leaving), "nota que escribiste", "notas que escribiste")} sobre ellas.
                </ConfirmDialog>
            )}
        </Panel>
    );
}
