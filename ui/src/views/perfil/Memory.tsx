import { useState } from "react";
import type { EditorialMemoryItem, EditorialMemoryKind } from "../../api/contracts";
import { rpc } from "../../api/rpc";
import { insteadOf } from "../../hooks/merge";
import { notify } from "../../hooks/notify";
import { useAction } from "../../hooks/useAction";
import { useDraft } from "../../hooks/useDraft";
import { useKept } from "../../hooks/useKept";
import { useMethod } from "../../hooks/useMethod";
import { Badge } from "../../kit/Badge";
import { Button, IconButton } from "../../kit/Button";
import { ConfirmDialog } from "../../kit/Dialog";
import { Input, Select } from "../../kit/Field";
import { focusNextEntry } from "../../kit/focus";
import { count, formatDate } from "../../kit/format";
import { inForce } from "../../kit/inForce";
import { oneStop } from "../../kit/listStops";
import { Notice } from "../../kit/Notice";
import { Panel } from "../../kit/Page";
import { Spinner } from "../../kit/Progress";
import { Switch } from "../../kit/Toggle";
import { optionsOf } from "../../labels/codes";
import { memoryKinds } from "../../labels/memory";
import { Entry } from "./Entry";
import { Scrolled } from "./Scrolled";

// The decisions of a year are thousands.
const FIRST_SHOWN = 50;

const { ACCEPTED_CHANGE: _accepted, REJECTED_CHANGE: _rejected, ...written } = memoryKinds;

function useLineNames() {
    const lines = useMethod("store.lines", {}, { changes: ["line"] }).data;
    return {
        // Those that something can still be written for.
        offered: lines
            ?.filter(({ archived }) => !archived)
            .map(({ id, name }) => ({ value: id, label: name })),
        nameOf: (id: string | null) => lines?.find((line) => line.id === id)?.name,
    };
}

function Adding() {
    const { offered } = useLineNames();
    const [kind, setKind] = useKept<EditorialMemoryKind>("tipo recordado", "FORBIDDEN_PHRASE");
    const [chosen, setLine] = useKept("ámbito recordado", "");
    const [key, setKey] = useDraft("texto recordado", "");
    const [value, setValue] = useKept("detalle recordado", "");
    const line = inForce(chosen, offered);
    const isTerm = kind === "TERM";
    const add = useAction(async () => {
        await rpc("editorial.memory_save", { kind, key, value, line_id: line || null });
        setKey(insteadOf(key, ""));
        setValue(insteadOf(value, ""));
    });
    return (
        <Panel title="Añadir a la memoria">
            <form
                className="vm-stack"
                onSubmit={(event) => {
                    event.preventDefault();
                    if (key.trim()) void add.run();
                }}
            >
                <div className="vm-fields">
                    <Select
                        label="Tipo"
                        options={optionsOf(written)}
                        value={kind}
                        onChange={({ target }) => setKind(target.value as EditorialMemoryKind)}
                    />
                    <Select
                        label="Ámbito"
                        options={[{ value: "", label: "Todas las líneas" }, ...(offered ?? [])]}
                        value={line}
                        onChange={({ target }) => setLine(target.value)}
                    />
                </div>
                <div className="vm-fields">
                    <Input
                        label={isTerm ? "Término" : "Texto"}
                        value={key}
                        onChange={({ target }) => setKey(target.value)}
                    />
                    <Input
                        label={isTerm ? "Explicación o forma preferida (opcional)" : "Detalle (opcional)"}
                        value={value}
                        onChange={({ target }) => setValue(target.value)}
                    />
                    <Button type="submit" icon="plus" busy={add.busy} disabled={!key.trim()}>
                        Añadir
                    </Button>
                </div>
            </form>
        </Panel>
    );
}

const isExpired = ({ expires_at: end }: EditorialMemoryItem) => end !== null && new Date(end) < new Date();

function Remembered({ item, scope }: { item: EditorialMemoryItem; scope: string }) {
    const { id, key, value, note, origin, hits, expires_at: end } = item;
    const hasExpired = isExpired(item);
    const details = [
        origin === "LEARNED" ? "Aprendido" : "Añadido por ti",
        scope,
        hits > 1 && `reforzado ${hits} veces`,
        end && `${hasExpired ? "caducó" : "caduca"} el ${formatDate(end)}`,
        note,
    ];
    return (
        <Entry
            title={
                <>
                    {key}
                    {value && <span className="muted"> → {value}</span>}
                </>
            }
            actions={
                <>
                    {hasExpired && <Badge>Caducado: no se aplica</Badge>}
                    <IconButton
                        icon="trash"
                        label={`Olvidar «${key}»`}
                        onClick={({ currentTarget }) => {
                            focusNextEntry(currentTarget);
                            rpc("editorial.memory_delete", { id }).catch(notify.error);
                        }}
                    />
                </>
            }
        >
            <p className="muted">{details.filter(Boolean).join(" · ")}</p>
        </Entry>
    );
}

function OfKind({ kind, items }: { kind: EditorialMemoryKind; items: EditorialMemoryItem[] }) {
    const { nameOf } = useLineNames();
    const [showsAll, setShowsAll] = useState(false);
    const rest = items.length - FIRST_SHOWN;
    return (
        <section aria-label={memoryKinds[kind]}>
            <h3>{memoryKinds[kind]}</h3>
            <ul ref={oneStop}>
                {(showsAll ? items : items.slice(0, FIRST_SHOWN)).map((item) => (
                    <Remembered
                        key={item.id}
                        item={item}
                        scope={
                            item.line_id ? (nameOf(item.line_id) ?? "Línea eliminada") : "Todas las líneas"
                        }
                    />
                ))}
            </ul>
            {!showsAll && rest > 0 && (
                <Button onClick={() => setShowsAll(true)}>
                    {`Mostrar ${count(rest, "elemento más", "elementos más")}`}
                </Button>
            )}
        </section>
    );
}

type Mode = "learned" | "all";

const modes: Record<Mode, { title: string; confirm: string; text: string }> = {
    learned: {
        title: "Olvidar lo aprendido",
        confirm: "Olvidar",
        text: "Se eliminarán las preferencias aprendidas de tus decisiones. Lo que añadiste a mano se conserva.",
    },
    all: {
        title: "Vaciar la memoria editorial",
        confirm: "Vaciar",
        text: "Se eliminará toda la memoria editorial de este equipo. Tus guiones y tu voz de marca no cambian.",
    },
};

function Everything({ items }: { items: EditorialMemoryItem[] }) {
    const [mode, setMode] = useState<Mode | null>(null);
    const reset = useAction(async () => {
        const forgotten = await rpc("editorial.memory_reset", { only_learned: mode === "learned" });
        setMode(null);
        notify.ok(`${count(forgotten, "elemento eliminado", "elementos eliminados")} de la memoria`);
    });
    return (
        <Panel
            title={`Lo que recuerda (${items.length})`}
            actions={
                <>
                    <Button
                        decides
                        size="sm"
                        disabled={items.every(({ origin }) => origin !== "LEARNED")}
                        onClick={() => setMode("learned")}
                    >
                        Olvidar lo aprendido
                    </Button>
                    <Button decides size="sm" disabled={items.length === 0} onClick={() => setMode("all")}>
                        Vaciar todo
                    </Button>
                </>
            }
        >
            {items.length === 0 && (
                <p className="muted">
                    La memoria está vacía. Se irá llenando con lo que añadas aquí y, si está activada, con las
                    propuestas que aceptes o rechaces.
                </p>
            )}
            {(Object.keys(memoryKinds) as EditorialMemoryKind[]).map((kind) => {
                const own = items.filter((item) => item.kind === kind);
                return own.length > 0 && <OfKind key={kind} kind={kind} items={own} />;
            })}
            {mode && (
                <ConfirmDialog
                    open
                    danger
                    title={modes[mode].title}
                    confirmLabel={modes[mode].confirm}
                    busy={reset.busy}
                    onConfirm={() => reset.run()}
                    onClose={() => setMode(null)}
                >
                    {modes[mode].text} No se puede deshacer.
                </ConfirmDialog>
            )}
        </Panel>
    );
}

// What the program has been taught, for the author to see and to take back.
export function Memory() {
    const memory = useMethod("editorial.memory_state", {}, { changes: ["editorial_memory"] });
    const turn = useAction((enabled: boolean) => rpc("editorial.memory_set_enabled", { enabled }));
    if (memory.isPending)
        return (
            <Scrolled>
                <Spinner label="Cargando memoria editorial…" />
            </Scrolled>
        );
    if (!memory.data)
        return (
            <Scrolled>
                <Notice
                    tone="warn"
                    title="No se ha podido leer la memoria editorial"
                    body={memory.error?.message}
                    recovery={memory.error?.recovery}
                />
            </Scrolled>
        );
    const { enabled, explanation, items } = memory.data;
    return (
        <Scrolled>
            <Panel title="Memoria editorial" description={explanation}>
                <Switch
                    label="Usar la memoria editorial"
                    description={
                        enabled
                            ? "Se aplica al análisis de estilo y aprende de las propuestas que aceptas o rechazas."
                            : "Desactivada: no se aplica ni aprende nada. Lo guardado se conserva para que puedas revisarlo."
                    }
                    checked={enabled}
                    disabled={turn.busy}
                    onCheckedChange={turn.run}
                />
            </Panel>
            <Adding />
            <Everything items={items} />
        </Scrolled>
    );
}
