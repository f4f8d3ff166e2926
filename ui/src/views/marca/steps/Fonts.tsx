import { useState } from "react";
import type { FontChoice, FontFamily, FontPairing, ImportedFont } from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { sendFile } from "../../../features/files/sendFile";
import { fontKeyFor, fontName } from "../../../features/slides/fonts";
import { notify } from "../../../hooks/notify";
import { useAction } from "../../../hooks/useAction";
import { Badge } from "../../../kit/Badge";
import { Button } from "../../../kit/Button";
import { CardChoice } from "../../../kit/CardChoice";
import { Select } from "../../../kit/Field";
import { focusNextEntry } from "../../../kit/focus";
import { formatSize } from "../../../kit/format";
import { Notice } from "../../../kit/Notice";
import { Panel } from "../../../kit/Page";
import { fontFamilies } from "../../../labels/brand";
import { ImportFile, type Terms } from "./ImportFile";
import type { StepProps } from "./step";

const isFamily = (choice: FontChoice, family: FontFamily) =>
    choice.source === "BUILTIN" && choice.family === family;

const Notes = ({ notes }: { notes: string[] }) => (
    <ul className="marca-notes">
        {notes.map((note) => (
            <li key={note}>{note}</li>
        ))}
    </ul>
);

function Pair({ label, heading, body, description }: FontPairing) {
    return (
        <>
            <span className="marca-specimen">
                <span style={{ fontFamily: `"${fontName(fontKeyFor(heading, true))}"` }}>Titular</span>
                <span style={{ fontFamily: `"${fontName(fontKeyFor(body, false))}"` }}>Texto de lectura</span>
            </span>
            <strong>{label}</strong>
            <span>
                {fontFamilies[heading]} + {fontFamilies[body]}
            </span>
            <span className="muted">{description}</span>
        </>
    );
}

// As a list of choices names it: a typeface of the program, or the id of an imported one.
const choiceValue = (choice: FontChoice) => (choice.source === "BUILTIN" ? choice.family : choice.font_id);

function Roles({ kit, set, state }: StepProps) {
    const families = Object.keys(fontFamilies) as FontFamily[];
    const options = [
        ...families.map((family) => ({
            value: family as string,
            label: fontFamilies[family],
            disabled: false,
        })),
        ...state.fonts.map(({ id, display_name: name, usage, present }) => ({
            value: id,
            label: `${name} (importada${usage.selectable ? "" : ", no utilizable"})`,
            disabled: !usage.selectable || !present,
        })),
    ];
    // It may have been removed since, also in another window.
    const lost = (value: string) =>
        options.some((option) => option.value === value)
            ? []
            : [{ value, label: "Ya no está entre las importadas", disabled: true }];
    const choose = (role: "heading" | "body", value: string) => {
        const family = families.find((known) => known === value);
        const choice: FontChoice = family
            ? { source: "BUILTIN", family }
            : { source: "IMPORTED", font_id: value };
        set({ typography: { ...kit.typography, [role]: choice } });
    };
    return (
        <div className="marca-fields">
            {(["heading", "body"] as const).map((role) => (
                <Select
                    key={role}
                    label={role === "heading" ? "Titulares" : "Texto"}
                    options={[...options, ...lost(choiceValue(kit.typography[role]))]}
                    value={choiceValue(kit.typography[role])}
                    onChange={({ target }) => choose(role, target.value)}
                />
            ))}
        </div>
    );
}

function usageBadge({ usage }: ImportedFont) {
    if (!usage.selectable) return <Badge tone="warn">No utilizable</Badge>;
    return <Badge>{usage.pdf ? "PDF y vídeo" : "Solo vídeo"}</Badge>;
}

// Gives the focus to what is left once the entry has gone: another one, or the import above them.
function leaveEntry(button: HTMLButtonElement) {
    const isLast = button.closest("ul")?.children.length === 1;
    if (isLast) button.closest("section")?.previousElementSibling?.querySelector("button")?.focus();
    else focusNextEntry(button);
}

function Imported({ kit, set, state: { fonts } }: StepProps) {
    const remove = useAction(async (id: string) => {
        await rpc("brand.font_delete", { id });
        const usual: FontChoice = { source: "BUILTIN", family: "PLEX_SANS" };
        const { heading, body } = kit.typography;
        const [isHeading, isBody] = [heading, body].map((choice) => choiceValue(choice) === id);
        if (isHeading || isBody)
            set({ typography: { heading: isHeading ? usual : heading, body: isBody ? usual : body } });
    });
    return (
        <Panel title="Tipografías importadas" flush>
            <ul className="vm-list">
                {fonts.map((font) => (
                    <li key={font.id} className="vm-list__item marca-item">
                        <div>
                            <strong>{font.display_name}</strong>
                            <p className="muted">
                                {font.format} · {formatSize(font.size_bytes)} · {font.license}
                                {!font.present && " · el archivo ya no está en disco"}
                            </p>
                        </div>
                        {usageBadge(font)}
                        <Button
                            size="sm"
                            icon="trash"
                            disabled={remove.busy}
                            aria-label={`Quitar ${font.display_name}`}
                            onClick={({ currentTarget }) => {
                                leaveEntry(currentTarget);
                                void remove.run(font.id);
                            }}
                        >
                            Quitar
                        </Button>
                    </li>
                ))}
            </ul>
        </Panel>
    );
}

export function Fonts(props: StepProps) {
    const { kit, set, state } = props;
    const { heading, body } = kit.typography;
    const pair = state.pairs.find((one) => isFamily(heading, one.heading) && isFamily(body, one.body));
    const used = state.fonts.filter(({ id }) => [heading, body].some((choice) => choiceValue(choice) === id));
    const [last, setLast] = useState<ImportedFont | null>(null);

    async function importFont(file: File, terms: Terms) {
        const font = await sendFile<ImportedFont>(file, {
            area: "brand",
            begin: () => rpc("brand.font_begin", terms),
            commit: (args) => rpc("brand.font_commit", args),
        });
        setLast(font);
        notify.ok("Tipografía importada", font.display_name);
    }

    return (
        <>
            <Panel
                title="Parejas con licencia conocida"
                description="Familias IBM Plex (SIL OFL 1.1), empaquetadas con Vellamor: se incrustan en PDF y se usan en vídeo sin instalar nada."
            >
                <CardChoice
                    label="Parejas de tipografías"
                    value={pair?.id ?? null}
                    choices={state.pairs.map((one) => ({
                        value: one.id,
                        label: `${one.label}: ${fontFamilies[one.heading]} para titulares, ${fontFamilies[one.body]} para el texto`,
                        children: <Pair {...one} />,
                    }))}
                    onChange={(id) => {
                        const chosen = state.pairs.find((one) => one.id === id);
                        if (!chosen) return;
                        set({
                            typography: {
                                heading: { source: "BUILTIN", family: chosen.heading },
                                body: { source: "BUILTIN", family: chosen.body },
                            },
                        });
                    }}
                />
            </Panel>
            <Panel title="Elección libre">
                <Roles {...props} />
            </Panel>
            {used.map(({ id, display_name: name, usage }) => (
                <Notice
                    key={id}
                    tone={usage.pdf ? "info" : "warn"}
                    title={`Dónde se podrá usar ${name}`}
                    body={<Notes notes={usage.notes} />}
                />
            ))}
            <Panel
                title="Importar otra tipografía"
                description="Se comprueba el contenido del archivo, no su extensión, y se lee de la propia fuente si permite incrustarse."
            >
                <ImportFile
                    file="Archivo de fuente (TTF, OTF o WOFF2)"
                    accept=".ttf,.otf,.woff2,font/ttf,font/otf,font/woff2"
                    license="Licencia de la fuente"
                    placeholder="SIL OFL 1.1, licencia de escritorio de…, propia"
                    hint="Obligatoria. Tú declaras con qué licencia la usas; Vellamor la anota junto a la fuente."
                    action="Importar tipografía"
                    onImport={importFont}
                >
                    {last && state.fonts.some(({ id }) => id === last.id) && (
                        <Notice
                            tone={last.usage.selectable ? "ok" : "warn"}
                            title={`${last.display_name} (${last.format})`}
                            body={<Notes notes={last.usage.notes} />}
                        />
                    )}
                </ImportFile>
            </Panel>
            {state.fonts.length > 0 && <Imported {...props} />}
        </>
    );
}
