import { Link } from "react-router";
import type { BrandKit } from "../../../api/contracts";
import { logoInitials } from "../../../features/brand/initials";
import { buttonClass } from "../../../kit/Button";
import { Input } from "../../../kit/Field";
import { Notice } from "../../../kit/Notice";
import { Panel } from "../../../kit/Page";
import { viewAddress } from "../../../labels/addresses";
import type { StepProps } from "./step";

// Initials that came from the name go on doing so.
function renamed({ public_name: before, logo }: BrandKit, name: string): Partial<BrandKit> {
    if (logo.kind !== "GENERATED" || logo.design.initials !== logoInitials(before))
        return { public_name: name };
    const design = { ...logo.design, initials: logoInitials(name) };
    return { public_name: name, logo: { kind: "GENERATED", design } };
}

export function Name({ kit, set, state }: StepProps) {
    return (
        <>
            <Panel title="Cómo firmas tus contenidos">
                <div className="vm-stack">
                    <Input
                        label="Nombre público"
                        hint="Aparece en el logotipo, en el rótulo de tus vídeos y al pie de tus láminas."
                        placeholder="Dra. Nombre Apellido"
                        maxLength={60}
                        autoComplete="off"
                        value={kit.public_name}
                        onChange={({ target }) => set((last) => renamed(last, target.value))}
                    />
                    <Input
                        label="Lema"
                        hint="Opcional. Acompaña al nombre en el rótulo y, si quieres, en el logotipo y el pie."
                        placeholder="Tu especialidad o una frase corta"
                        maxLength={90}
                        autoComplete="off"
                        value={kit.tagline}
                        onChange={({ target }) => set({ tagline: target.value })}
                    />
                </div>
            </Panel>
            {!state.name_consent && (
                <Notice
                    title="Falta tu consentimiento de uso de nombre e imagen"
                    body="Hasta que lo marques en Perfil, las láminas no llevarán tu nombre al pie. El resto de la marca se aplica igual."
                    action={
                        <Link className={buttonClass({ size: "sm" })} to={viewAddress("perfil")}>
                            Abrir Perfil
                        </Link>
                    }
                />
            )}
            <Notice title="Disponibilidad del nombre" body={state.registry_notice} />
        </>
    );
}
