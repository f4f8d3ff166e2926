import type { LengthGoal, MeasuredBlock, PublicationRules } from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { insteadOf } from "../../../hooks/merge";
import { notify } from "../../../hooks/notify";
import { useAction } from "../../../hooks/useAction";
import { useKept } from "../../../hooks/useKept";
import { Button } from "../../../kit/Button";
import { Combobox } from "../../../kit/Combobox";
import { Disclosure } from "../../../kit/Disclosure";
import { Input, Select } from "../../../kit/Field";
import { formatDatesIn } from "../../../kit/format";
import { Icon } from "../../../kit/Icon";
import { Notice } from "../../../kit/Notice";
import { Section } from "../../../kit/Section";
import { Segmented } from "../../../kit/Segmented";
import { Switch } from "../../../kit/Toggle";
import { posts } from "../../../labels/publications";
import { Counter } from "../editor/Counter";
import { useDesk } from "../editor/desk";
import { countCharacters } from "../text/measure";

const format = (value: number) => value.toLocaleString("es-ES");

type FigureProps = { label: string; value: number; most?: number };

function Figure({ label, value, most = 0 }: FigureProps) {
    const isOver = most > 0 && value > most;
    return (
        <div>
            <dt>{label}</dt>
            <dd className="mono" data-over={isOver || undefined}>
                {isOver && <Icon name="triangle" size={12} />} {format(value)}
                {most > 0 && ` / ${format(most)}`}
            </dd>
        </div>
    );
}

export function LiveMeasure() {
    const { draft, measured } = useDesk();
    const { rules } = draft.stored;
    const [first] = measured.blocks;
    const outgoing = measured.blocks.reduce(
        (sum, { chars, heading }) => sum + chars + countCharacters(heading ?? ""),
        0,
    );
    return (
        <Section
            title="Medida en vivo"
            help={
                measured.isOver &&
                "Hay texto por encima del límite. Recórtalo tú: Vellamor no elimina frases."
            }
        >
            <dl className="pub-figures">
                <Figure label="Escrito por ti" value={measured.characters} />
                {!rules.multi_unit && first && (
                    <Figure label="Tal como saldría" value={first.chars} most={first.limit} />
                )}
                {rules.multi_unit && outgoing !== measured.characters && (
                    <Figure label="Con lo que añade Vellamor" value={outgoing} />
                )}
                <Figure label="Palabras" value={measured.words} />
                {rules.multi_unit && (
                    <Figure label="Unidades" value={measured.units} most={rules.max_units} />
                )}
                {(rules.max_hashtags > 0 || measured.hashtags.length > 0) && (
                    <Figure label="Etiquetas" value={measured.hashtags.length} most={rules.max_hashtags} />
                )}
            </dl>
        </Section>
    );
}

export function ReferencesSwitch({ label, description }: { label: string; description: string }) {
    const { draft, isReadOnly, editing } = useDesk();
    return (
        <Switch
            label={label}
            description={description}
            disabled={isReadOnly}
            checked={draft.include_references}
            onCheckedChange={(on) => editing.set({ include_references: on })}
        />
    );
}

export function DisclosureSwitch({ label, description }: { label: string; description: string }) {
    const { draft, isReadOnly, editing } = useDesk();
    return (
        <Switch
            label={label}
            description={description}
            disabled={isReadOnly}
            checked={draft.include_coi}
            onCheckedChange={(on) => editing.set({ include_coi: on })}
        />
    );
}

function referencesHelp({ multi_unit, references_inline, platform_label }: PublicationRules) {
    if (multi_unit) return "Cierran la pieza, desde las fuentes vinculadas.";
    return references_inline
        ? "Van al final del texto y cuentan para el límite."
        : `En ${platform_label} van en una respuesta aparte.`;
}

// What goes out with the text.
export function Outgoing() {
    const { draft, check, isReadOnly, editing } = useDesk();
    const { rules } = draft.stored;
    const hasReferences = (check?.references.length ?? 0) > 0;
    const hasStatements = (check?.coi_statements.length ?? 0) > 0;
    if (!hasReferences && !hasStatements && rules.kind !== "THREAD") return null;
    return (
        <Section title="Acompañan al texto">
            {hasReferences && (
                <ReferencesSwitch label="Añadir las referencias" description={referencesHelp(rules)} />
            )}
            {hasStatements && (
                <DisclosureSwitch
                    label="Añadir la declaración de conflictos de intereses"
                    description="Tu perfil tiene una declaración que coincide con este texto."
                />
            )}
            {rules.kind === "THREAD" && (
                <Switch
                    label="Numerar los elementos (1/N)"
                    description="La numeración cuenta para el límite de cada elemento."
                    disabled={isReadOnly}
                    checked={draft.number_units}
                    onCheckedChange={(on) => editing.set({ number_units: on })}
                />
            )}
        </Section>
    );
}

export function Warnings() {
    const { check, unchecked, save, refresh, editing } = useDesk();
    const isOfThisText = check && save.state === "saved";
    const warnings = check?.warnings ?? [];
    return (
        <Section title={`Avisos de formato${warnings.length > 0 ? ` (${warnings.length})` : ""}`}>
            {unchecked ? (
                <Notice
                    tone="warn"
                    title="No se ha podido comprobar el formato de este texto"
                    body={unchecked.message}
                    action={
                        <Button size="sm" icon="refresh" onClick={refresh}>
                            Reintentar
                        </Button>
                    }
                />
            ) : (
                (!isOfThisText || warnings.length === 0) && (
                    <p className="muted">{isOfThisText ? "Sin avisos de formato." : "Midiendo…"}</p>
                )
            )}
            <ul className="pub-warnings">
                {warnings.map(({ code, message, unit_id: unit, blocking }) => (
                    <li key={`${code} ${unit ?? message}`}>
                        <Icon
                            size={16}
                            name={blocking ? "octagon" : code === "EMPTY" ? "info" : "triangle"}
                        />
                        <span>
                            {message}{" "}
                            {unit && (
                                <button
                                    type="button"
                                    className="pub-link"
                                    onClick={() => editing.goTo({ id: unit })}
                                >
                                    Ir a la unidad
                                </button>
                            )}
                        </span>
                    </li>
                ))}
            </ul>
        </Section>
    );
}

const previews: Partial<Record<string, string>> = {
    CAROUSEL: "Láminas del carrusel",
    THREAD: "Elementos del hilo",
    NEWSLETTER: "Vista previa del documento",
    RESEARCH_SUMMARY: "Vista previa del documento",
};

function captionOf({ kind, label }: MeasuredBlock, isThread: boolean) {
    return isThread && kind === "CLOSING" ? "Cierre añadido por Vellamor" : label;
}

// How the text is parted when it goes out.
export function Preview() {
    const { draft, measured } = useDesk();
    const { kind } = draft.stored.rules;
    const shown = measured.blocks.filter(({ text, heading }) => text.trim() || heading);
    return (
        <Section title="Así se parte el texto">
            {shown.length === 0 && <p className="muted">Escribe el texto para ver cómo queda.</p>}
            <ol className="pub-preview" aria-label={previews[kind] ?? "Vista previa del texto"}>
                {shown.map((block, index) => (
                    <li key={block.unit_id ?? index}>
                        {block.heading && <strong>{block.heading}</strong>}
                        {block.text && <p>{block.text}</p>}
                        <small>
                            <span>{captionOf(block, kind === "THREAD")}</span>
                            <Counter characters={block.chars} limit={block.limit} />
                        </small>
                    </li>
                ))}
            </ol>
        </Section>
    );
}

const postOptions = posts.map(({ kind, name }) => ({ value: kind, label: name }));
const networks = [
    { value: "instagram", label: "Instagram" },
    { value: "linkedin", label: "LinkedIn" },
    { value: "facebook", label: "Facebook" },
];

function Network() {
    const { draft, isReadOnly, actions, editing } = useDesk();
    const { kind, kind_label: label } = draft.stored.rules;
    const post = postOptions.find(({ value }) => value === kind);
    if (post)
        return (
            <Combobox
                label="Red"
                hint="Cambia el límite sin tocar el texto. Para conservar las dos versiones, crea una variante."
                disabled={isReadOnly || actions.setKind.busy}
                options={postOptions}
                value={post.value}
                onChange={actions.setKind.run}
            />
        );
    if (kind === "CAROUSEL")
        return (
            <Select
                label="Red de destino"
                disabled={isReadOnly}
                options={networks}
                value={draft.platform}
                onChange={({ target }) => editing.set({ platform: target.value }, "Cambiar de red")}
            />
        );
    return <p>{label}</p>;
}

function LimitForm() {
    const { draft, refresh } = useDesk();
    const { rules } = draft.stored;
    const start = rules.multi_unit ? rules.unit_max_chars : rules.max_chars;
    const [typed, setTyped] = useKept<{ characters?: string; hashtags?: string }>(
        `límite de ${rules.platform}`,
        {},
    );
    const { characters = String(start), hashtags = String(rules.max_hashtags) } = typed;
    const numberOf = (text: string) => (/^\d{1,6}$/.test(text.trim()) ? Number(text) : null);
    const [limit, tags] = [numberOf(characters), numberOf(hashtags)];
    const isChanged = limit !== start || tags !== rules.max_hashtags;

    const save = useAction(async () => {
        const specs = await rpc("editorial.platform_specs");
        // A list that somebody has shortened gets it back.
        const known = specs.find(({ id }) => id === rules.platform) ?? {
            id: rules.platform,
            label: rules.platform_label,
            threaded: rules.kind === "THREAD",
            include_references: rules.references_inline,
            notes: "",
            reviewed_on: rules.reviewed_on,
        };
        const changed = { ...known, max_chars: limit ?? 0, max_hashtags: tags ?? 0 };
        await rpc("editorial.platform_specs_save", {
            before: specs,
            specs: specs.some(({ id }) => id === rules.platform)
                ? specs.map((spec) => (spec.id === rules.platform ? changed : spec))
                : [...specs, changed],
        });
        await refresh();
        setTyped(insteadOf(typed, {}));
        notify.ok(
            `Límite de ${rules.platform_label} guardado`,
            "Vale para todas tus piezas de esa plataforma.",
        );
    });

    return (
        <Disclosure className="pub-limit" summary={`Ajustar el límite de ${rules.platform_label}`}>
            <form
                className="vm-fields"
                onSubmit={(event) => {
                    event.preventDefault();
                    if (limit && tags !== null && isChanged) void save.run();
                }}
            >
                <Input
                    label={rules.multi_unit ? "Caracteres por elemento" : "Caracteres"}
                    inputMode="numeric"
                    error={!limit && "Escribe un número mayor que cero."}
                    value={characters}
                    onChange={({ target }) => setTyped((last) => ({ ...last, characters: target.value }))}
                />
                <Input
                    label="Etiquetas"
                    inputMode="numeric"
                    error={tags === null && "Escribe un número."}
                    value={hashtags}
                    onChange={({ target }) => setTyped((last) => ({ ...last, hashtags: target.value }))}
                />
                <Button type="submit" busy={save.busy} disabled={!limit || tags === null || !isChanged}>
                    Guardar límite
                </Button>
            </form>
            <p className="vm-section__help">
                Al guardarlo se anota la fecha de hoy como última revisión del límite.
            </p>
        </Disclosure>
    );
}

export function Limits() {
    const { draft, isReadOnly, editing } = useDesk();
    const { rules } = draft.stored;
    const goals: { value: LengthGoal; label: string }[] = [
        { value: "SHORT", label: `Corto · ${format(rules.short_goal_chars)}` },
        { value: "LONG", label: `Largo · ${format(rules.max_chars)}` },
    ];
    return (
        <Section title="Destino y límites">
            <Network />
            {rules.short_goal_chars > 0 && (
                <div>
                    <Segmented
                        label="Extensión objetivo"
                        options={goals}
                        value={draft.length_goal}
                        onChange={(goal) => !isReadOnly && editing.set({ length_goal: goal })}
                    />
                    <p className="vm-section__help">
                        «Corto» es un objetivo editorial de Vellamor, no un límite de la red.
                    </p>
                </div>
            )}
            {rules.limit_note && <p className="vm-section__help">{formatDatesIn(rules.limit_note)}</p>}
            {rules.limit_origin === "PLATFORM_SPEC" && !isReadOnly && (
                <LimitForm key={`${rules.platform} ${rules.reviewed_on} ${rules.max_chars}`} />
            )}
        </Section>
    );
}
