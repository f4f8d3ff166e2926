import { type ReactNode, useRef, useState } from "react";
import { useAction } from "../../../hooks/useAction";
import { Button } from "../../../kit/Button";
import { Input } from "../../../kit/Field";
import { FileField } from "../../../kit/FileField";
import { Notice } from "../../../kit/Notice";

export type Terms = { original_name: string; license: string; source_url?: string };

type Props = {
    file: string;
    accept: string;
    license: string;
    placeholder: string;
    hint: string;
    action: string;
    onImport: (file: File, terms: Terms) => Promise<unknown>;
    children?: ReactNode;
};

// A file of the author's own, which comes with the right to use it.
export function ImportFile({
    file: label,
    accept,
    license,
    placeholder,
    hint,
    action,
    onImport,
    children,
}: Props) {
    const [file, setFile] = useState<File | null>(null);
    const [terms, setTerms] = useState({ license: "", address: "" });
    const form = useRef<HTMLDivElement>(null);
    const importing = useAction(
        async (chosen: File) => {
            const address = terms.address.trim();
            await onImport(chosen, {
                original_name: chosen.name,
                license: terms.license,
                ...(address && { source_url: address }),
            });
            // The button that was pressed has nothing left to do.
            if (document.activeElement === document.body) form.current?.querySelector("button")?.focus();
            setFile(null);
        },
        { quiet: true },
    );
    return (
        <div className="vm-stack" ref={form}>
            <FileField label={label} accept={accept} file={file} onChange={setFile} />
            <Input
                label={license}
                placeholder={placeholder}
                hint={hint}
                maxLength={200}
                value={terms.license}
                onChange={({ target }) => setTerms({ ...terms, license: target.value })}
            />
            <Input
                label="Enlace de origen (opcional)"
                placeholder="https://…"
                maxLength={500}
                value={terms.address}
                onChange={({ target }) => setTerms({ ...terms, address: target.value })}
            />
            {importing.error && (
                <Notice tone="warn" title={importing.error.message} recovery={importing.error.recovery} />
            )}
            <div className="vm-row">
                <Button
                    icon="upload"
                    busy={importing.busy}
                    disabled={!file || !terms.license.trim()}
                    onClick={() => file && importing.run(file)}
                >
                    {action}
                </Button>
            </div>
            {children}
        </div>
    );
}
