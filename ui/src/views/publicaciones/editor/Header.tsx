import type { Audience } from "../../../api/contracts";
import type { BoundCommand } from "../../../hooks/commands";
import { useMethod } from "../../../hooks/useMethod";
import { useTyped } from "../../../hooks/useTyped";
import { Badge } from "../../../kit/Badge";
import { Button, ToolButton } from "../../../kit/Button";
import { DateField } from "../../../kit/DateField";
import { Select } from "../../../kit/Field";
import { Icon } from "../../../kit/Icon";
import { Menu } from "../../../kit/Menu";
import { SaveMark } from "../../../kit/SaveMark";
import { tooltip } from "../../../kit/Tooltip";
import { FieldsOf } from "../../../kit/unread";
import { audiences } from "../../../labels/audiences";
import { optionsOf } from "../../../labels/codes";
import { isDraft, publicationStatus } from "../../../labels/publications";
import type { textCommands } from "../commands";
import { useDesk } from "./desk";
import { Family } from "./Family";

type Commands = Record<keyof (typeof textCommands)["commands"], BoundCommand>;

export function Title({ edition }: { edition: number }) {
    const { draft, isReadOnly, editing } = useDesk();
    const typed = useTyped(draft.title, (title) => editing.set({ title }, "Cambiar el título"), edition);
    return (
        <input
            {...typed}
            type="text"
            className="pub-title"
            aria-label="Título de trabajo"
            placeholder="Título de trabajo (no se publica)"
            maxLength={200}
            readOnly={isReadOnly}
        />
    );
}

export function State() {
    const { draft, save, flush } = useDesk();
    const { status } = draft.stored.piece;
    const { label, icon } = publicationStatus(status);
    return (
        <>
            <Badge tone={status === "APPROVED" || status === "EXPORTED" ? "accent" : "outline"} icon={icon}>
                {label}
            </Badge>
            <SaveMark {...save} onRetry={() => void flush().catch(() => {})} />
        </>
    );
}

type ActionsProps = { commands: Commands; onReview: () => void };

export function Actions({ commands, onReview }: ActionsProps) {
    const { draft, actions, measured } = useDesk();
    const { status } = draft.stored.piece;
    const isEmpty = measured.units === 0;
    const { rules } = draft.stored;
    const replies =
        rules.multi_unit || rules.references_inline
            ? []
            : measured.blocks.filter(({ kind }) => kind === "CLOSING");
    if (status === "ARCHIVED")
        return (
            <Button decides busy={actions.unarchive.busy} onClick={() => actions.unarchive.run()}>
                Restaurar
            </Button>
        );
    return (
        <>
            {isDraft(status) && (
                <Button
                    decides
                    disabled={isEmpty}
                    busy={actions.setStatus.busy}
                    onClick={() => {
                        void actions.setStatus.run("REVIEW");
                        onReview();
                    }}
                >
                    Enviar a revisión
                </Button>
            )}
            <Button
                icon="copy"
                disabled={isEmpty}
                busy={actions.copy.busy}
                {...tooltip(commands.copy.label, commands.copy.keys as string)}
                onClick={() => void commands.copy.run()}
            >
                Copiar
            </Button>
            {replies.map(({ text }, index) => (
                <Button
                    key={text}
                    icon="copy"
                    busy={actions.copyReply.busy}
                    onClick={() => actions.copyReply.run(index)}
                >
                    {replies.length > 1 ? `Copiar respuesta ${index + 1}` : "Copiar respuesta"}
                </Button>
            ))}
            <Button
                icon="download"
                disabled={isEmpty}
                {...tooltip(commands.save.label, commands.save.keys as string)}
                onClick={() => void commands.save.run()}
            >
                Exportar…
            </Button>
            <Menu label="Más acciones con la publicación" align="end" items={[commands.archive]} />
        </>
    );
}

function Line() {
    const { draft, isReadOnly, editing } = useDesk();
    const lines = useMethod("store.lines", {}, { changes: ["line"] });
    const offered = (lines.data ?? []).filter(({ id, archived }) => !archived || id === draft.line_id);
    return (
        <Select
            label="Línea editorial"
            hideLabel
            disabled={isReadOnly}
            options={[
                { value: "", label: "Sin línea editorial" },
                ...offered.map(({ id, name }) => ({ value: id, label: name })),
            ]}
            value={draft.line_id ?? ""}
            onChange={({ target }) => editing.set({ line_id: target.value || null }, "Cambiar la línea")}
        />
    );
}

// The second line: for whom, in which line, when, and the other forms of the same text.
export function Settings({ commands, showsTools }: { commands: Commands; showsTools: boolean }) {
    const { draft, isReadOnly, editing, measured } = useDesk();
    const { rules } = draft.stored;
    const network = rules.platform_label.replace(/\s*\(.*\)$/, "");
    return (
        <div className="vm-toolbar pub-settings">
            <ToolButton action={commands.back} />
            <span className="vm-toolbar__sep" />
            {isReadOnly ? (
                <p className="pub-archived" role="status">
                    <Icon name="archive" />
                    <strong>Publicación archivada</strong>
                    <span>Está en modo de solo lectura. Restáurala para volver a editarla.</span>
                </p>
            ) : (
                <>
                    <ToolButton action={commands.undo} />
                    <ToolButton action={commands.redo} />
                    <span className="vm-toolbar__sep" />
                </>
            )}
            <span className="pub-kind">
                {rules.kind_label}
                {rules.kind === "CAROUSEL" && ` · ${network}`}
            </span>
            <Select
                label="Audiencia"
                hideLabel
                disabled={isReadOnly}
                options={optionsOf(audiences)}
                value={draft.audience}
                onChange={({ target }) =>
                    editing.set({ audience: target.value as Audience }, "Cambiar la audiencia")
                }
            />
            <Line />
            <span
                className="pub-date"
                {...tooltip("Fecha prevista en el calendario editorial. No publica nada.")}
            >
                <span aria-hidden>Prevista</span>
                <FieldsOf value={draft.stored.piece.id}>
                    <DateField
                        label="Fecha prevista en el calendario editorial"
                        hideLabel
                        disabled={isReadOnly}
                        value={draft.scheduled_for}
                        onChange={(day) => editing.set({ scheduled_for: day }, "Cambiar la fecha")}
                    />
                </FieldsOf>
            </span>
            <Family />
            {!isReadOnly && (
                <Button
                    variant="ghost"
                    icon="split"
                    disabled={measured.units === 0}
                    {...tooltip(commands.vary.label, commands.vary.keys as string)}
                    onClick={() => void commands.vary.run()}
                >
                    Variante…
                </Button>
            )}
            <ToolButton className="pub-settings__last" action={{ ...commands.tools, checked: showsTools }} />
        </div>
    );
}
