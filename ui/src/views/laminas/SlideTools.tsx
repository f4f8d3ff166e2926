import { flushSync } from "react-dom";
import { type ElementKind, elementKinds } from "../../features/slides/kinds";
import type { BoundCommand } from "../../hooks/commands";
import { IconButton, ToolButton } from "../../kit/Button";
import { Menu } from "../../kit/Menu";
import type { deckCommands } from "./commands";
import { useEditor } from "./editing/editor";

type Props = {
    commands: Record<keyof (typeof deckCommands)["commands"], BoundCommand>;
    showsSafeZone: boolean;
};

// Above the slide: what can be added to it, and what can be done with it.
export function SlideTools({ commands, showsSafeZone }: Props) {
    const editor = useEditor();

    function add(kind: ElementKind) {
        let isAdded = false;
        flushSync(() => {
            isAdded = editor.addElement(kind);
        });
        if (isAdded) editor.write();
    }

    return (
        <div className="vm-toolbar" role="toolbar" aria-label="Añadir componentes">
            {(Object.keys(elementKinds) as ElementKind[]).map((kind) => (
                <IconButton
                    key={kind}
                    icon={elementKinds[kind].icon}
                    label={elementKinds[kind].label}
                    onClick={() => add(kind)}
                />
            ))}
            <span className="vm-toolbar__sep" />
            <ToolButton action={{ ...commands.safeZone, checked: showsSafeZone }} />
            <Menu
                label="Más acciones de la lámina"
                align="end"
                items={[
                    commands.duplicateSlide,
                    commands.moveBefore,
                    commands.moveAfter,
                    "separator",
                    { ...commands.removeSlide, danger: true },
                ]}
            />
        </div>
    );
}
