import type { ChangeEvent } from "react";
import { Link } from "react-router";
import type { BrandProfile } from "../../api/contracts";
import { FocusAreasEditor } from "../../features/areas/FocusAreasEditor";
import { useMethod } from "../../hooks/useMethod";
import { Button } from "../../kit/Button";
import { Input, TextArea } from "../../kit/Field";
import { formatDate } from "../../kit/format";
import { Loaded } from "../../kit/Loaded";
import { Panel } from "../../kit/Page";
import { Switch } from "../../kit/Toggle";
import { Affiliations } from "./Affiliations";
import { Orcid } from "./Orcid";
import type { ProfileForm } from "./profileForm";
import { Scrolled } from "./Scrolled";

type Props = { profile: BrandProfile; set: ProfileForm["set"] };

// Whoever has given his brand a name has typed it once.
function NameOfBrand({ set }: Pick<Props, "set">) {
    const { data } = useMethod("brand.get", {}, { changes: ["brand_kit"] });
    const name = data?.kit.public_name.trim();
    if (!name) return null;
    return (
        <Button size="sm" onClick={() => set({ full_name: name })}>
            Usar «{name}», como en Marca
        </Button>
    );
}

function About({ profile, set }: Props) {
    const text = (name: "full_name" | "occupation" | "professional_title" | "specialty" | "bio") => ({
        value: profile[name],
        onChange: ({ target }: ChangeEvent<HTMLInputElement | HTMLTextAreaElement>) =>
            set({ [name]: target.value }),
    });
    return (
        <Panel
            title="Perfil profesional"
            description="Lo que escribas aquí se usa en rótulos, láminas y textos de tus piezas. Vellamor no infiere credenciales ni afiliaciones: solo usa lo que declares o lo que importes de tu registro público de ORCID."
        >
            <div className="perfil-fields">
                <Input
                    className="perfil-wide"
                    label="Nombre y apellidos"
                    autoComplete="off"
                    {...text("full_name")}
                />
                {!profile.full_name.trim() && <NameOfBrand set={set} />}
                <Input
                    className="perfil-wide"
                    label="¿A qué te dedicas?"
                    hint="Con tus palabras. Orienta el tono y los ejemplos de tus publicaciones."
                    placeholder="Enfermera de atención primaria, médico de familia, farmacéutica hospitalaria…"
                    maxLength={200}
                    {...text("occupation")}
                />
                <Input
                    label="Título profesional"
                    placeholder="Médica especialista en…"
                    {...text("professional_title")}
                />
                <Input label="Especialidad" {...text("specialty")} />
                <TextArea className="perfil-wide" label="Presentación breve" rows={3} {...text("bio")} />
            </div>
        </Panel>
    );
}

function Areas() {
    return (
        <Panel
            className="perfil-areas"
            title="Áreas de divulgación"
            description={
                <>
                    Los temas sobre los que quieres publicar. De cada área salen las búsquedas que alimentan{" "}
                    <Link to="/novedades">Novedades</Link>. Los cambios en las áreas se guardan al momento,
                    sin pasar por «Guardar cambios».
                </>
            }
        >
            <FocusAreasEditor />
        </Panel>
    );
}

function Consent({ profile, set }: Props) {
    const { name_image_consent: isGiven, name_image_consent_at: givenAt } = profile;
    return (
        <Panel title="Uso de tu nombre e imagen">
            <Switch
                label="Autorizo el uso de mi nombre y mi imagen en los materiales que genere con Vellamor"
                description={
                    isGiven && givenAt
                        ? `Consentimiento registrado el ${formatDate(givenAt, { time: true })}. Puedes retirarlo cuando quieras.`
                        : "Se guarda con fecha y puedes retirarlo cuando quieras."
                }
                checked={isGiven}
                onCheckedChange={(checked) => set({ name_image_consent: checked })}
            />
        </Panel>
    );
}

export function Professional({ form }: { form: ProfileForm }) {
    return (
        <Scrolled>
            <Loaded from={form.from} label="Cargando perfil…">
                {({ profile, affiliation }) => (
                    <>
                        <About profile={profile} set={form.set} />
                        <Areas />
                        <Consent profile={profile} set={form.set} />
                        <Affiliations list={profile.affiliations} entry={affiliation} form={form} />
                        <Orcid form={form} />
                    </>
                )}
            </Loaded>
        </Scrolled>
    );
}
