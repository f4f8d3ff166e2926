import type { BrandVoice, GrammaticalPerson } from "../../api/contracts";
import { Input, Range, Select } from "../../kit/Field";
import { Loaded } from "../../kit/Loaded";
import { NumberField } from "../../kit/NumberField";
import { Panel } from "../../kit/Page";
import { TagList } from "../../kit/TagList";
import { labelOf, optionsOf } from "../../labels/codes";
import type { ProfileForm } from "./profileForm";
import { Scrolled } from "./Scrolled";

const formalities = { 1: "Coloquial", 2: "Cercana", 3: "Neutra", 4: "Formal", 5: "Muy formal" };

const technicalLevels = {
    1: "Público general",
    2: "Divulgativa",
    3: "Intermedia",
    4: "Profesional",
    5: "Especialista",
};

const persons: Record<GrammaticalPerson, string> = {
    FIRST: "Primera («os cuento»)",
    THIRD: "Tercera («se recomienda»)",
};

const FEWEST_WORDS = 20;
const SLOWEST = 80;

type Props = { voice: BrandVoice; set: ProfileForm["setVoice"] };

function Manner({ voice, set }: Props) {
    const seconds = Math.round((voice.preferred_length_words * 60) / Math.max(SLOWEST, voice.pace_wpm));
    return (
        <Panel
            title="Voz de marca"
            description="Describe cómo hablas tú. Se usa para estimar duraciones, señalar expresiones que evitas y orientar las propuestas. Vellamor no imita voces ni identidades de otras personas."
        >
            <div className="perfil-fields">
                <Range
                    label="Formalidad"
                    min={1}
                    max={5}
                    format={(level) => labelOf(formalities, String(level))}
                    value={voice.formality}
                    onChange={(formality) => set({ formality })}
                />
                <Range
                    label="Nivel técnico"
                    min={1}
                    max={5}
                    format={(level) => labelOf(technicalLevels, String(level))}
                    value={voice.technical_level}
                    onChange={(level) => set({ technical_level: level })}
                />
                <Range
                    label="Ritmo al hablar"
                    min={100}
                    max={220}
                    step={5}
                    format={(pace) => `${pace} palabras por minuto`}
                    value={voice.pace_wpm}
                    onChange={(pace) => set({ pace_wpm: pace })}
                />
                <Select
                    label="Persona gramatical"
                    options={optionsOf(persons)}
                    value={voice.grammatical_person}
                    onChange={({ target }) => set({ grammatical_person: target.value as GrammaticalPerson })}
                />
                <NumberField
                    label="Longitud preferida de un guion corto (palabras)"
                    hint={`≈ ${seconds} s a tu ritmo`}
                    min={FEWEST_WORDS}
                    isWhole
                    emptyCounts={FEWEST_WORDS}
                    value={voice.preferred_length_words}
                    onChange={(words) => set({ preferred_length_words: words })}
                />
                <Input
                    label="Llamada a la acción habitual"
                    placeholder="Consulta con tu profesional sanitario."
                    hint="Se añade a las adaptaciones si el guion no tiene una. Evita promesas."
                    value={voice.default_cta}
                    onChange={({ target }) => set({ default_cta: target.value })}
                />
            </div>
        </Panel>
    );
}

function Expressions({ voice, set }: Props) {
    return (
        <Panel title="Expresiones">
            <div className="vm-stack">
                <TagList
                    label="Expresiones propias"
                    hint="Giros que te identifican y quieres conservar."
                    items={voice.own_expressions}
                    onChange={(items) => set({ own_expressions: items })}
                />
                <TagList
                    label="Expresiones prohibidas"
                    hint="Se señalan en el análisis de estilo de cualquier guion."
                    placeholder="superalimento"
                    items={voice.forbidden_expressions}
                    onChange={(items) => set({ forbidden_expressions: items })}
                />
                <TagList
                    label="Fórmulas de gancho permitidas"
                    hint="Usa {tema} donde deba ir el tema de la pieza."
                    placeholder="Hablemos claro de {tema}"
                    items={voice.allowed_hooks}
                    onChange={(items) => set({ allowed_hooks: items })}
                />
                <TagList
                    label="Ejemplos aprobados"
                    hint="Frases tuyas que representan bien tu voz."
                    items={voice.approved_examples}
                    onChange={(items) => set({ approved_examples: items })}
                />
            </div>
        </Panel>
    );
}

export function Voice({ form }: { form: ProfileForm }) {
    return (
        <Scrolled>
            <Loaded from={form.from} label="Cargando perfil…">
                {({ profile }) => (
                    <>
                        <Manner voice={profile.voice} set={form.setVoice} />
                        <Expressions voice={profile.voice} set={form.setVoice} />
                    </>
                )}
            </Loaded>
        </Scrolled>
    );
}
