import { useRef } from "react";
import type { Audience, ScriptBlockKind } from "../../api/contracts";
import type { BoundCommand } from "../../hooks/commands";
import { Button, ToolButton } from "../../kit/Button";
import { Select } from "../../kit/Field";
import { Icon } from "../../kit/Icon";
import { tooltip } from "../../kit/Tooltip";
import { audiences } from "../../labels/audiences";
import { optionsOf } from "../../labels/codes";
import { scriptBlocks } from "../../labels/scripts";
import type { scriptCommands } from "./commands";
import { useDesk, useSelection } from "./desk";

type Commands = Record<"shelf" | "tools" | keyof (typeof scriptCommands)["commands"], BoundCommand>;

const kinds = Object.entries(scriptBlocks).map(([value, { label }]) => ({ value, label }));

// Whoever has picked something with the mouse goes on writing: the keys of his next word would pick something else.
function usePicked() {
    const { sheet } = useDesk();
    const isByMouse = useRef(false);
    return {
        list: {
            onPointerDown: () => {
                isByMouse.current = true;
            },
            onKeyDown: () => {
                isByMouse.current = false;
            },
        },
        goOn: () => isByMouse.current && sheet.current?.focus(),
    };
}

function KindChoice({ commands }: { commands: Commands }) {
    const { list, goOn } = usePicked();
    const kind = useSelection((selection) => selection?.block?.kind ?? "");
    return (
        <Select
            label="Tipo del bloque seleccionado"
            hideLabel
            placeholder="Tipo de bloque"
            options={kinds}
            disabled={!kind}
            value={kind}
            {...list}
            onChange={({ target }) => {
                void commands[target.value as ScriptBlockKind].run();
                goOn();
            }}
        />
    );
}

type FormatProps = { name: "bold" | "italic"; letter: string; commands: Commands };

function Format({ name, letter, commands }: FormatProps) {
    const isOn = useSelection((selection) => selection?.[name === "bold" ? "isBold" : "isItalic"] ?? false);
    const { label, keys, run } = commands[name];
    return (
        <Button
            variant="ghost"
            className={`desk-format desk-format--${name}`}
            aria-label={label}
            aria-pressed={isOn}
            {...tooltip(label, keys as string)}
            onClick={() => void run()}
        >
            {letter}
        </Button>
    );
}

function EditingTools({ commands }: { commands: Commands }) {
    const { script, change } = useDesk();
    const { list, goOn } = usePicked();
    const canUndo = useSelection((selection) => selection?.canUndo ?? false);
    const canRedo = useSelection((selection) => selection?.canRedo ?? false);
    return (
        <>
            <ToolButton action={commands.undo} disabled={!canUndo} />
            <ToolButton action={commands.redo} disabled={!canRedo} />
            <span className="vm-toolbar__sep" />
            <Format name="bold" letter="N" commands={commands} />
            <Format name="italic" letter="C" commands={commands} />
            <span className="vm-toolbar__sep" />
            <KindChoice commands={commands} />
            <Button
                variant="ghost"
                icon="plus"
                {...tooltip(commands.block.label, commands.block.keys as string)}
                onClick={() => void commands.block.run()}
            >
                Bloque
            </Button>
            <Button
                variant="ghost"
                icon="plus"
                {...tooltip(commands.scene.label, commands.scene.keys as string)}
                onClick={() => void commands.scene.run()}
            >
                Escena
            </Button>
            <span className="vm-toolbar__sep" />
            <Select
                label="Audiencia del guion"
                hideLabel
                options={optionsOf(audiences)}
                value={script.audience}
                {...list}
                onChange={({ target }) => {
                    change({ audience: target.value as Audience });
                    goOn();
                }}
            />
        </>
    );
}

type Props = {
    commands: Commands;
    showsShelf: boolean;
    floatingShelf: string | undefined;
    showsTools: boolean;
};

// The line above the sheet. A click on it leaves the caret where it is.
export function Tools({ commands, showsShelf, floatingShelf, showsTools }: Props) {
    const { isReadOnly } = useDesk();
    return (
        <div
            className="vm-toolbar desk-tools"
            role="toolbar"
            aria-label="Herramientas del guion"
            onMouseDown={(event) => {
                if ((event.target as Element).closest("button")) event.preventDefault();
            }}
        >
            <ToolButton
                action={{ ...commands.shelf, checked: showsShelf }}
                // By itself, the click that opens it again would first close it.
                {...(floatingShelf && { popoverTarget: floatingShelf, onClick: undefined })}
            />
            <span className="vm-toolbar__sep" />
            {isReadOnly ? (
                <p className="desk-archived" role="status">
                    <Icon name="archive" />
                    <strong>Guion archivado</strong>
                    <span>Está en modo de solo lectura. Restáuralo para volver a editarlo.</span>
                </p>
            ) : (
                <EditingTools commands={commands} />
            )}
            <ToolButton className="desk-tools__last" action={{ ...commands.tools, checked: showsTools }} />
        </div>
    );
}
