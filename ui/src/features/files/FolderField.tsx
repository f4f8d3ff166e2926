import { isInWebview } from "../../api/connection";
import { pickDirectory, rpc } from "../../api/rpc";
import { useAction } from "../../hooks/useAction";
import { Button } from "../../kit/Button";
import { Input } from "../../kit/Field";
import "./folder-field.css";

type Props = {
    // Of the field; the window's button for an action says all by itself.
    label: string;
    hint?: string;
    placeholder?: string;
    disabled?: boolean;
    value: string;
    onChange: (folder: string) => void;
    // What the button for the system's own dialog says.
    choose?: string;
    // The button that goes back to the usual folder.
    usual?: string;
    // What is done with the folder: at once where it is chosen, by a button where it is typed.
    action?: { label: string; run: (folder: string) => unknown };
};

// A folder on this computer. The window has the system's dialog for it; in a browser its path is typed.
export function FolderField({
    label,
    hint,
    placeholder,
    disabled,
    value,
    onChange,
    choose = "Elegir carpeta…",
    usual,
    action,
}: Props) {
    const choosing = useAction(async () => {
        const folder = await pickDirectory();
        if (!folder) return;
        if (action) await action.run(folder);
        else onChange(folder);
    });
    const using = useAction(async () => action?.run(await rpc("paths.authorize_dir", { dir: value.trim() })));
    const picker = isInWebview && (
        <div className="vm-row">
            <Button icon="folder" disabled={disabled} busy={choosing.busy} onClick={choosing.run}>
                {choose}
            </Button>
            {usual && value && (
                <Button disabled={disabled} onClick={() => onChange("")}>
                    {usual}
                </Button>
            )}
        </div>
    );
    if (isInWebview && action) return picker;
    return (
        <>
            <div className="vm-fields folder-field">
                <Input
                    {...{ label, hint, placeholder, disabled }}
                    readOnly={isInWebview}
                    spellCheck={false}
                    value={value}
                    onChange={({ target }) => onChange(target.value)}
                />
                {action && (
                    <Button disabled={disabled || !value.trim()} busy={using.busy} onClick={using.run}>
                        {action.label}
                    </Button>
                )}
            </div>
            {picker}
        </>
    );
}
