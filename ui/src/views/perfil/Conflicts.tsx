import type { ConflictDisclosure, ConflictDisclosureInput } from "../../api/contracts";
import { rpc } from "../../api/rpc";
import { useMethod } from "../../hooks/useMethod";
import { Badge } from "../../kit/Badge";
import { DateField } from "../../kit/DateField";
import { Input, TextArea } from "../../kit/Field";
import { TagList } from "../../kit/TagList";
import { Switch } from "../../kit/Toggle";
import type { FieldsProps } from "./RecordForm";
import { Records } from "./Records";

type Edited = Required<Omit<ConflictDisclosureInput, "id">> & { id: string | null };

const blank: Edited = {
    id: null,
    entity: "",
    relationship: "",
    products: [],
    topics: [],
    period_start: null,
    period_end: null,
    statement: "",
    sponsored_content: false,
};

function edit({ identity_id, created_at, updated_at, ...disclosure }: ConflictDisclosure): Edited {
    return disclosure;
}

function Fields({ value: disclosure, set, error, firstField }: FieldsProps<Edited>) {
    return (
        <>
            <Input
                label="Entidad"
                error={error}
                ref={firstField}
                value={disclosure.entity}
                onChange={({ target }) => set({ entity: target.value })}
            />
            <Input
                label="Tipo de relación"
                placeholder="Honorarios por ponencias, asesoría, financiación…"
                value={disclosure.relationship}
                onChange={({ target }) => set({ relationship: target.value })}
            />
            <DateField
                label="Inicio del periodo"
                value={disclosure.period_start}
                onChange={(day) => set({ period_start: day })}
            />
            <DateField
                label="Fin del periodo"
                hint="Vacío = sigue vigente."
                value={disclosure.period_end}
                onChange={(day) => set({ period_end: day })}
            />
            <TagList
                label="Productos relacionados"
                items={disclosure.products}
                onChange={(products) => set({ products })}
            />
            <TagList
                label="Temas relacionados"
                placeholder="anticoagulación"
                items={disclosure.topics}
                onChange={(topics) => set({ topics })}
            />
            <TextArea
                label="Declaración que se mostrará en las piezas"
                hint="Si la dejas vacía se usa «Declaro relación con [entidad]: [relación].»"
                rows={2}
                value={disclosure.statement}
                onChange={({ target }) => set({ statement: target.value })}
            />
            <Switch
                label="Incluye contenido patrocinado"
                description="Las piezas relacionadas mostrarán un aviso para que lo identifiques como publicidad o colaboración."
                checked={disclosure.sponsored_content}
                onCheckedChange={(isSponsored) => set({ sponsored_content: isSponsored })}
            />
        </>
    );
}

function row(disclosure: ConflictDisclosure) {
    const { entity, relationship, products, topics, period_start: start, period_end: end } = disclosure;
    const subjects =
        [...products, ...topics].join(", ") ||
        "Sin productos ni temas: solo coincide por el nombre de la entidad";
    return {
        title: (
            <>
                {entity} · {relationship}{" "}
                {disclosure.sponsored_content && <Badge tone="accent">Contenido patrocinado</Badge>}
            </>
        ),
        details: (
            <>
                <p>
                    {subjects}
                    {(start || end) && ` · ${start ?? "…"} → ${end ?? "actualidad"}`}
                </p>
                <p>«{disclosure.statement}»</p>
            </>
        ),
        called: `la declaración de ${entity}`,
    };
}

export function Conflicts() {
    const disclosures = useMethod("store.conflicts", {}, { changes: ["conflict"] });
    return (
        <Records
            name="declaración"
            title="Conflictos de intereses"
            help="Declara tus relaciones con entidades, productos y temas. Cuando un guion mencione alguno dentro del periodo declarado, Vellamor te lo avisará en el Escritorio y añadirá la declaración a las adaptaciones de texto. Si marcas contenido patrocinado, te recordará la obligación de identificarlo; no valora el cumplimiento legal."
            from={disclosures}
            loading="Cargando declaraciones…"
            none={{
                title: "No has declarado ningún conflicto de intereses",
                body: "Si no tienes relaciones que declarar, no hace falta que añadas nada.",
            }}
            row={row}
            remove={({ id }) => rpc("editorial.conflict_delete", { id })}
            question={({ entity }) => ({
                title: "Eliminar la declaración",
                body: `Las piezas relacionadas con «${entity}» dejarán de mostrar esta declaración, y las aprobadas tendrán que firmarse de nuevo. Si la relación ha terminado, es preferible ponerle fecha de fin en lugar de eliminarla.`,
            })}
            blank={blank}
            edit={edit}
            save={(disclosure: Edited) => rpc("editorial.conflict_save", disclosure)}
            texts={{
                add: "Nueva declaración",
                formOfNew: ["Nueva declaración", "Nueva declaración"],
                formOfKnown: ["Editar declaración", "Editar declaración"],
                save: "Guardar declaración",
                saved: "Declaración guardada",
            }}
            Fields={Fields}
        />
    );
}
