import { useId } from "react";
import type { Audience, EditorialLine, EditorialLineInput, EvidenceType } from "../../api/contracts";
import { rpc } from "../../api/rpc";
import { readKeywords } from "../../features/areas/keywords";
import { notify } from "../../hooks/notify";
import { useMethod } from "../../hooks/useMethod";
import { Badge } from "../../kit/Badge";
import { Input, Select } from "../../kit/Field";
import { count } from "../../kit/format";
import { NumberField } from "../../kit/NumberField";
import { TagList } from "../../kit/TagList";
import { Checkbox, Switch } from "../../kit/Toggle";
import { audiences } from "../../labels/audiences";
import { optionsOf } from "../../labels/codes";
import type { FieldsProps } from "./RecordForm";
import { Records } from "./Records";

const preferredEvidence = {
    GUIDELINE: "Guías de práctica clínica",
    SYSTEMATIC_REVIEW: "Revisiones sistemáticas",
    META_ANALYSIS: "Metaanálisis",
    RANDOMIZED_TRIAL: "Ensayos aleatorizados",
    OBSERVATIONAL: "Estudios observacionales",
    CASE_REPORT: "Casos clínicos",
    NARRATIVE_REVIEW: "Revisiones narrativas",
    PREPRINT: "Preprints",
} satisfies Partial<Record<EvidenceType, string>>;

type Edited = Required<Omit<EditorialLineInput, "id" | "updated_at">> & {
    id: string | null;
    updated_at?: string;
};

const blank: Edited = {
    id: null,
    name: "",
    audience: "GENERAL_PUBLIC",
    keywords: [],
    pubmed_queries: [],
    cadence_days: 0,
    exclusions: [],
    evidence_types: [],
    language_notes: "",
    archived: false,
};

function edit({ identity_id, created_at, ...line }: EditorialLine): Edited {
    return line;
}

function Fields({ value: line, set, error, firstField }: FieldsProps<Edited>) {
    const evidenceId = useId();
    const prefer = (type: EvidenceType, isPreferred: boolean) =>
        set({
            evidence_types: isPreferred
                ? [...line.evidence_types, type]
                : line.evidence_types.filter((other) => other !== type),
        });
    return (
        <>
            <Input
                label="Nombre de la línea"
                error={error}
                ref={firstField}
                value={line.name}
                onChange={({ target }) => set({ name: target.value })}
            />
            <Select
                label="Audiencia principal"
                options={optionsOf(audiences)}
                value={line.audience}
                onChange={({ target }) => set({ audience: target.value as Audience })}
            />
            <NumberField
                label="Periodicidad deseada (días entre piezas)"
                hint="0 = sin objetivo."
                min={0}
                max={365}
                isWhole
                emptyCounts={0}
                value={line.cadence_days}
                onChange={(days) => set({ cadence_days: days })}
            />
            <Input
                label="Lenguaje deseado"
                placeholder="Tuteo, frases cortas, sin siglas…"
                value={line.language_notes}
                onChange={({ target }) => set({ language_notes: target.value })}
            />
            <TagList
                label="Palabras clave"
                placeholder="hipertensión, sal"
                read={readKeywords}
                items={line.keywords}
                onChange={(keywords) => set({ keywords })}
            />
            <TagList
                label="Ecuaciones de búsqueda de PubMed"
                hint="Se guardan tal cual; Ideas las usa para proponerte novedades con fuente comprobable."
                placeholder='"hypertension"[MeSH] AND "blood pressure monitoring, ambulatory"[MeSH]'
                items={line.pubmed_queries}
                onChange={(queries) => set({ pubmed_queries: queries })}
            />
            <TagList
                label="Exclusiones"
                hint="Temas o términos que no quieres en esta línea."
                items={line.exclusions}
                onChange={(exclusions) => set({ exclusions })}
            />
            <fieldset className="perfil-choices" aria-labelledby={evidenceId}>
                <h3 id={evidenceId}>Tipos de evidencia que priorizas</h3>
                {optionsOf(preferredEvidence).map(({ value, label }) => (
                    <Checkbox
                        key={value}
                        label={label}
                        checked={line.evidence_types.includes(value)}
                        onCheckedChange={(isPreferred) => prefer(value, isPreferred)}
                    />
                ))}
            </fieldset>
            {line.id && (
                <Switch
                    label="Archivada"
                    description="Una línea archivada no recibe ideas nuevas, pero conserva sus guiones."
                    checked={line.archived}
                    onCheckedChange={(archived) => set({ archived })}
                />
            )}
        </>
    );
}

function row(line: EditorialLine) {
    const details = [
        audiences[line.audience],
        line.keywords.slice(0, 5).join(", "),
        line.pubmed_queries.length > 0 &&
            `${count(line.pubmed_queries.length, "búsqueda", "búsquedas")} de PubMed`,
        line.cadence_days > 0 && (line.cadence_days === 1 ? "cada día" : `cada ${line.cadence_days} días`),
    ];
    return {
        title: (
            <>
                {line.name} {line.archived && <Badge>Archivada</Badge>}
            </>
        ),
        details: <p>{details.filter(Boolean).join(" · ")}</p>,
        called: `la línea ${line.name}`,
    };
}

async function remove({ id }: EditorialLine) {
    const { archived, in_use_by: uses } = await rpc("editorial.line_delete", { id });
    if (archived)
        notify.info(
            "Línea archivada",
            `La ${uses === 1 ? "usa" : "usan"} ${count(uses, "guion, serie o proyecto", "guiones, series o proyectos")}, así que se ha archivado en lugar de eliminarse.`,
        );
    else notify.ok("Línea eliminada");
    return !archived;
}

export function Lines() {
    const lines = useMethod("store.lines", {}, { changes: ["line"] });
    return (
        <Records
            name="línea"
            title="Líneas editoriales"
            help="Una línea agrupa los temas sobre los que publicas para una audiencia: sus palabras clave, sus búsquedas de PubMed guardadas y el tipo de evidencia que priorizas. Ideas y guiones se organizan por línea."
            from={lines}
            loading="Cargando líneas…"
            none={{
                title: "Aún no tienes líneas editoriales",
                body: "Crea la primera para que las ideas y los guiones tengan un hilo conductor. Puedes trabajar sin líneas.",
            }}
            row={row}
            remove={remove}
            question={({ name }) => ({
                title: "Eliminar la línea",
                body: `Se eliminarán «${name}», sus palabras clave y sus búsquedas. Si algún guion, serie o proyecto la usa, se archivará en lugar de eliminarse.`,
            })}
            blank={blank}
            edit={edit}
            save={(line: Edited) => rpc("editorial.line_save", line)}
            texts={{
                add: "Nueva línea",
                formOfNew: ["Nueva línea", "Nueva línea editorial"],
                formOfKnown: ["Editar línea", "Editar línea editorial"],
                save: "Guardar línea",
                saved: "Línea editorial guardada",
            }}
            Fields={Fields}
        />
    );
}
