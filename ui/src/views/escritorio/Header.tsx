import { useState } from "react";
import { flushSync } from "react-dom";
import type { ScriptStatus } from "../../api/contracts";
import { FindingList } from "../../features/privacy/FindingList";
import type { BoundCommand } from "../../hooks/commands";
import { useMethod } from "../../hooks/useMethod";
import { useTyped } from "../../hooks/useTyped";
import { Badge } from "../../kit/Badge";
import { Button } from "../../kit/Button";
import { ConfirmDialog } from "../../kit/Dialog";
import { count, formatLength } from "../../kit/format";
import { Menu } from "../../kit/Menu";
import { SaveMark } from "../../kit/SaveMark";
import { tooltip } from "../../kit/Tooltip";
import { pieceKinds } from "../../labels/pieces";
import { scriptStatuses } from "../../labels/scripts";
import { useDesk } from "./desk";
import { FoundBeside } from "./panel/Analysis";
import { titlesOf } from "./places";
import { useFoundData } from "./useFoundData";
import type { OpenScriptState } from "./useOpenScript";
import type { ScriptActions } from "./useScriptActions";

export function Title() {
    const { script, isReadOnly, change, sheet } = useDesk();
    const typed = useTyped(script.title, (title) => change({ title }));
    return (
        <input
            type="text"
            className="desk-title"
            aria-label="Título del guion"
            placeholder="Guion sin título"
            maxLength={200}
            disabled={isReadOnly}
            {...typed}
            onKeyDown={(event) => {
                if (event.key !== "Enter" || event.nativeEvent.isComposing) return;
                event.preventDefault();
                sheet.current?.focus();
            }}
        />
    );
}

type StateProps = { save: OpenScriptState["document"]["save"]; onRetry: () => void };

export function ScriptState({ save, onRetry }: StateProps) {
    const { script } = useDesk();
    const length = useMethod(
        "store.script_summary",
        { id: script.id },
        { changes: ["script", "brand_profile"] },
    ).data;
    return (
        <>
            <Badge tone={script.status === "APPROVED" ? "accent" : "outline"}>
                {scriptStatuses[script.status]}
            </Badge>
            {script.variant_of && <Badge tone="outline">Variante por audiencia</Badge>}
            <span className="desk-length" {...tooltip(pieceKinds[script.kind].label)}>
                {length &&
                    `${count(length.word_count, "palabra", "palabras")} · ${formatLength(length.estimated_seconds)} estimados`}
            </span>
            <SaveMark {...save} onRetry={onRetry} />
        </>
    );
}

const next: Record<ScriptStatus, { to: ScriptStatus; label: string }> = {
    DRAFT: { to: "APPROVED", label: "Aprobar" },
    APPROVED: { to: "DRAFT", label: "Volver a borrador" },
    ARCHIVED: { to: "DRAFT", label: "Restaurar" },
};

type ActionsProps = {
    actions: ScriptActions;
    commands: Record<"record" | "duplicate" | "archive" | "remove", BoundCommand>;
};

export function HeaderActions({ actions, commands }: ActionsProps) {
    const { script, isReadOnly } = useDesk();
    const { to, label } = next[script.status];
    const { critical, wayTo } = useFoundData();
    const [isAsking, setIsAsking] = useState(false);
    const lost = useMethod("editorial.lost_support", isAsking ? { id: script.id } : null, {
        changes: ["script", "claim", "source"],
    });
    const close = () => setIsAsking(false);
    return (
        <>
            <Button
                decides
                busy={actions.approve.busy || actions.setStatus.busy}
                onClick={() =>
                    to === "APPROVED"
                        ? actions.approve.run(() => setIsAsking(true))
                        : actions.setStatus.run(to)
                }
            >
                {label}
            </Button>
            <ConfirmDialog
                open={isAsking}
                title={
                    critical.length === 0 && lost.data?.length
                        ? "¿Aprobar el guion aunque cita un estudio retractado?"
                        : "¿Aprobar el guion con posibles datos personales?"
                }
                confirmLabel="Aprobar"
                onConfirm={() => {
                    close();
                    void actions.setStatus.run(to);
                }}
                onClose={close}
            >
                {lost.data?.map(({ sentence, source_title: source }) => (
                    <p key={`${sentence} ${source}`}>
                        «{sentence}» se apoya en «{source}», retractado o retirado.
                    </p>
                ))}
                <FoundBeside
                    texts={titlesOf(script)}
                    title="Un título lleva posibles datos personales"
                    where="Lo lee quien recibe el guion"
                />
                <FindingList
                    findings={critical}
                    canAcceptRisk
                    wayTo={(finding) => {
                        const show = wayTo(finding);
                        return (
                            show &&
                            (() => {
                                flushSync(close);
                                show();
                            })
                        );
                    }}
                />
            </ConfirmDialog>
            <Button icon="camera" busy={actions.record.busy} onClick={() => actions.record.run()}>
                Grabar
            </Button>
            <Menu
                label="Más acciones con el guion"
                align="end"
                items={[commands.duplicate, isReadOnly ? commands.remove : commands.archive]}
            />
        </>
    );
}
