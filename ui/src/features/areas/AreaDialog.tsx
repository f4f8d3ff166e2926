import { useEffect, useRef, useState } from "react";
import type { AreaLookupResult, AreaView } from "../../api/contracts";
import { rpc } from "../../api/rpc";
import { notify } from "../../hooks/notify";
import { useAction } from "../../hooks/useAction";
import { useForm } from "../../hooks/useForm";
import { useMethod } from "../../hooks/useMethod";
import { useSettled } from "../../hooks/useSettled";
import { Button } from "../../kit/Button";
import { FormDialog, firstFocus } from "../../kit/Dialog";
import { Input, TextArea } from "../../kit/Field";
import { replaceTexts } from "../../kit/fieldSteps";
import { catchFocus } from "../../kit/focus";
import { count, formatDate } from "../../kit/format";
import { say } from "../../kit/say";
import { Checkbox, Switch } from "../../kit/Toggle";
import { providerOutcomes } from "../../labels/areas";
import { keywordFault, readKeywords } from "./keywords";
import { LookupResult } from "./LookupResult";

// One of the thesaurus, with its id there.
export type Heading = { id: string; name: string; retrieved_at: string };

type Fields = { label: string; terms: Heading[]; keywords: string; include_guidelines: boolean };

const empty: Fields = { label: "", terms: [], keywords: "", include_guidelines: true };

const fieldsOf = ({ area }: AreaView): Fields => ({
    label: area.label,
    terms: area.mesh_terms.map(({ ui, ...term }) => ({ id: ui, ...term })),
    keywords: area.keywords.join(", "),
    include_guidelines: area.include_guidelines,
});

// What is read aloud of an answer that may be long.
function toldOf({ outcome, message, groups }: AreaLookupResult) {
    if (outcome !== "OK") return `${providerOutcomes[outcome]}: no se ha podido consultar la NLM. ${message}`;
    const found = groups.reduce((sum, { descriptors }) => sum + descriptors.length, 0);
    return found > 0 ? count(found, "descriptor", "descriptores") : "Sin descriptores nuevos";
}

const singleBlanks = (text: string) => text.trim().replace(/\s+/g, " ");

// Names of specialties that begin like the text, while the user writes it.
function useSuggestions(label: string, isWanted: boolean) {
    const asked = useSettled(label);
    const found = useMethod("library.specialties", isWanted && asked.length >= 2 ? { query: asked } : null, {
        changes: [],
    });
    const [now, then] = [label.toLowerCase(), asked.toLowerCase()];
    if (!isWanted || now.length < 2 || !(now.startsWith(then) || then.startsWith(now))) return [];
    return (found.data ?? []).slice(0, 6).filter((specialty) => specialty.label.toLowerCase() !== now);
}

function saveLabel(chosen: number, hasSeenHeadings: boolean) {
    if (chosen > 0) return `Guardar con ${count(chosen, "descriptor", "descriptores")}`;
    return hasSeenHeadings ? "Guardar solo con palabras clave" : "Guardar con MeSH pendiente";
}

function announceSaved({ mesh_status: status, strategies }: AreaView, isNew: boolean) {
    notify.ok(
        isNew ? "Área añadida" : "Área actualizada",
        status === "PENDING"
            ? "Queda con «MeSH pendiente»: se busca por palabras clave hasta que elijas descriptores de la NLM."
            : `Se han preparado ${count(strategies.length, "estrategia", "estrategias")} de búsqueda que puedes revisar y editar.`,
    );
}

type ChosenProps = { headings: Heading[]; onRemove: (heading: Heading) => void };

// Has its room before anything is chosen, so that what is offered below stays where it is.
function ChosenNow({ headings, onRemove }: ChosenProps) {
    return (
        <div className="vm-row area-dialog__chosen" aria-live="polite">
            {headings.length === 0 && (
                <span className="muted">Marca abajo los descriptores que quieras usar.</span>
            )}
            {headings.map((heading) => (
                <Button
                    decides
                    key={heading.id}
                    size="sm"
                    icon="x"
                    aria-label={`Quitar ${heading.name}`}
                    onClick={() => onRemove(heading)}
                >
                    {heading.name}
                </Button>
            ))}
        </div>
    );
}

type Props = {
    // Nothing for a new area.
    view: AreaView | null;
    refetch: () => Promise<unknown>;
    onSaved: (id: string) => void;
    onClose: () => void;
};

export function AreaDialog({ view, refetch, onSaved, onClose }: Props) {
    const id = view?.area.id;
    const [lookup, setLookup] = useState<AreaLookupResult | null>(null);
    const [term, setTerm] = useState("");
    const hasSeenHeadings =
        lookup?.outcome === "OK" && lookup.groups.some(({ descriptors }) => descriptors.length > 0);

    const form = useForm(
        `área ${id ?? "nueva"}`,
        { data: view ? fieldsOf(view) : empty, refetch },
        async (fields: Fields) => {
            const saved = await rpc("library.focus_area_save", {
                id,
                label: fields.label,
                mesh_uis: fields.terms.map(({ id: ui }) => ui),
                keywords: readKeywords(fields.keywords),
                include_guidelines: fields.include_guidelines,
                mesh_reviewed: hasSeenHeadings,
                search_term: lookup?.groups[0]?.term,
            });
            announceSaved(saved, !id);
            onSaved(saved.area.id);
        },
    );
    const fields = form.value ?? empty;
    const label = singleBlanks(fields.label);
    const suggestions = useSuggestions(label, !id);
    const fault = keywordFault(readKeywords(fields.keywords));

    function close() {
        form.discard();
        onClose();
    }
    const save = useAction(async () => {
        await form.save();
        close();
    });
    const lookUp = useAction(async (wanted: string, typed: string) => {
        const found = await rpc("library.area_lookup", {
            label: wanted,
            search_term: singleBlanks(typed) || undefined,
        });
        setLookup(found);
        say(toldOf(found));
    });

    // A suggestion goes with the choice, and the focus with it.
    const results = useRef<HTMLDivElement>(null);
    useEffect(() => {
        if (lookup) catchFocus(results.current);
    }, [lookup]);

    const confirmed = view ? fieldsOf(view).terms : [];
    const added = fields.terms.filter(({ id: ui }) => !confirmed.some((heading) => heading.id === ui));
    const isChosen = (ui: string) => fields.terms.some((heading) => heading.id === ui);
    const choose = (heading: Heading, isWanted: boolean) =>
        form.set(({ terms }) => ({
            terms: isWanted ? [...terms, heading] : terms.filter((other) => other.id !== heading.id),
        }));

    return (
        <FormDialog
            open
            wide
            title={view ? `Editar «${view.area.label}»` : "Añadir un área de divulgación"}
            confirmLabel={saveLabel(
                fields.terms.length,
                hasSeenHeadings || view?.mesh_status === "KEYWORDS_ONLY",
            )}
            busy={save.busy}
            disabled={!label || Boolean(fault) || lookUp.busy}
            onSubmit={save.run}
            onCancel={close}
            onClose={onClose}
        >
            <div>
                <Input
                    {...firstFocus}
                    label="Especialidad o tema"
                    hint="Escríbelo con tus palabras, en español. Puede ser una especialidad entera o un tema concreto."
                    maxLength={160}
                    value={fields.label}
                    onChange={({ target }) => form.set({ label: target.value })}
                />
                {suggestions.length > 0 && (
                    <div className="vm-row area-dialog__suggestions">
                        <span className="muted">Especialidades del catálogo:</span>
                        {suggestions.map((specialty) => (
                            <Button
                                key={specialty.slug}
                                size="sm"
                                disabled={lookUp.busy}
                                onClick={() => {
                                    void replaceTexts(() => {
                                        form.set({ label: specialty.label });
                                        setTerm("");
                                    });
                                    void lookUp.run(specialty.label, "");
                                }}
                            >
                                {specialty.label}
                            </Button>
                        ))}
                    </div>
                )}
            </div>
            <TextArea
                label="Palabras clave en título o resumen (opcional)"
                hint="En inglés, como «asthma, inhaled steroids»: casi todo se publica en ese idioma. Lo que hay entre dos comas se busca como una sola frase."
                rows={2}
                error={fault}
                value={fields.keywords}
                onChange={({ target }) => form.set({ keywords: target.value })}
            />
            <Switch
                label="Vigilar también guías de práctica clínica y documentos de consenso"
                description="Se guardan como una estrategia aparte, con una ventana de dos años."
                checked={fields.include_guidelines}
                onCheckedChange={(isWanted) => form.set({ include_guidelines: isWanted })}
            />
            {confirmed.length > 0 && (
                <fieldset className="area-dialog__headings">
                    <legend>Descriptores ya confirmados</legend>
                    {confirmed.map((heading) => (
                        <Checkbox
                            key={heading.id}
                            label={`${heading.name} (${heading.id})`}
                            description={`Consultado en la NLM el ${formatDate(heading.retrieved_at)}. Desmárcalo para quitarlo.`}
                            checked={isChosen(heading.id)}
                            onCheckedChange={(isWanted) => choose(heading, isWanted)}
                        />
                    ))}
                </fieldset>
            )}
            <div className="vm-fields">
                <Input
                    label="Término para el tesauro (opcional, en inglés)"
                    maxLength={200}
                    value={term}
                    onChange={({ target }) => setTerm(target.value)}
                    onEnter={() => label && lookUp.run(label, term)}
                />
                <Button
                    icon="search"
                    disabled={!label}
                    busy={lookUp.busy}
                    onClick={() => lookUp.run(label, term)}
                >
                    Buscar en MeSH (NLM)
                </Button>
            </div>
            {lookup && (
                <div ref={results} tabIndex={-1} className="vm-stack">
                    {(hasSeenHeadings || added.length > 0) && (
                        <ChosenNow headings={added} onRemove={(heading) => choose(heading, false)} />
                    )}
                    <LookupResult result={lookup} isChosen={isChosen} onChoose={choose} />
                </div>
            )}
        </FormDialog>
    );
}
