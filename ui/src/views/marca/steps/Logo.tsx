import { useRef, useState } from "react";
import { mediaUrl } from "../../../api/connection";
import type { LogoAsset, LogoColor, LogoDesign, LogoLayout, LogoShape } from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { initialsOf, logoInitials } from "../../../features/brand/initials";
import { sendFile } from "../../../features/files/sendFile";
import { notify } from "../../../hooks/notify";
import { Button } from "../../../kit/Button";
import { CardChoice } from "../../../kit/CardChoice";
import { Select } from "../../../kit/Field";
import { replaceTexts } from "../../../kit/fieldSteps";
import { Notice } from "../../../kit/Notice";
import { Panel } from "../../../kit/Page";
import { Switch } from "../../../kit/Toggle";
import { ValidText } from "../../../kit/ValidText";
import { optionsOf } from "../../../labels/codes";
import { ImportFile, type Terms } from "./ImportFile";
import { Labelled } from "./Labelled";
import type { StepProps } from "./step";

type Origin = "GENERATED" | "IMPORTED" | "NONE";

const origins: Record<Origin, string> = {
    GENERATED: "Generar monograma",
    IMPORTED: "Importar el mío",
    NONE: "Sin logotipo",
};

const shapes: Record<LogoShape, string> = {
    CIRCLE: "Círculo",
    ROUNDED_SQUARE: "Cuadrado redondeado",
    NONE: "Sin fondo",
};

const layouts: Record<LogoLayout, string> = {
    MARK: "Monograma",
    HORIZONTAL: "Nombre al lado",
    STACKED: "Nombre debajo",
};

const colours: Record<LogoColor, string> = {
    PRIMARY: "Primario",
    ACCENT: "Acento",
    TEXT: "Color de texto",
};

const usualDesign: LogoDesign = {
    initials: "",
    shape: "CIRCLE",
    layout: "HORIZONTAL",
    color: "PRIMARY",
    show_tagline: true,
};

const checkInitials = (text: string) =>
    !/^[\p{L}\p{N}&+]{1,3}$/u.test(text.trim()) && "Escribe de una a tres letras o cifras.";

function Monogram({ design, kit, set, derived }: StepProps & { design: LogoDesign }) {
    const change = (changes: Partial<LogoDesign>) =>
        set({ logo: { kind: "GENERATED", design: { ...design, ...changes } } });
    const proposed = initialsOf(kit.public_name);
    return (
        <Panel
            title="Monograma"
            description="Se dibuja siempre igual a partir de tus iniciales, con trazados de tu tipografía de titulares: el archivo no depende de fuentes instaladas."
        >
            <div className="vm-stack">
                <div className="marca-initials">
                    <ValidText
                        label="Iniciales"
                        hint="De una a tres letras o cifras."
                        value={design.initials}
                        check={checkInitials}
                        onChange={(initials) => change({ initials: initials.trim() })}
                    />
                    <Button
                        disabled={!proposed}
                        onClick={() => replaceTexts(() => change({ initials: proposed }))}
                    >
                        Tomar del nombre
                    </Button>
                </div>
                <Labelled
                    label="Forma"
                    options={optionsOf(shapes)}
                    value={design.shape}
                    onChange={(shape) => change({ shape: shape as LogoShape })}
                />
                <Labelled
                    label="Composición"
                    options={optionsOf(layouts)}
                    value={design.layout}
                    onChange={(layout) => change({ layout: layout as LogoLayout })}
                />
                <Select
                    label="Color del monograma"
                    options={optionsOf(colours)}
                    value={design.color}
                    onChange={({ target }) => change({ color: target.value as LogoColor })}
                />
                <Switch
                    label="Añadir el lema bajo el nombre"
                    disabled={design.layout === "MARK"}
                    checked={design.show_tagline}
                    onCheckedChange={(shown) => change({ show_tagline: shown })}
                />
                {derived?.logo_error && (
                    <Notice tone="warn" title="No se puede dibujar el logotipo" body={derived.logo_error} />
                )}
                {derived?.logos?.notes.map((note) => (
                    <Notice key={note} title={note} />
                ))}
                <p className="vm-field__hint">
                    Variantes que se generan: color, monocroma y negativo, con su área de protección. Las ves
                    en la vista previa y se exportan en SVG y PNG con la hoja de marca.
                </p>
            </div>
        </Panel>
    );
}

function LogoCard({ path, original_name, format, license, present, problem, notes }: LogoAsset) {
    return (
        <>
            {present && <img className="marca-thumbnail" src={mediaUrl(path)} alt="" />}
            <strong>
                {original_name} ({license})
            </strong>
            <span className="muted">
                {format} · {license || "sin licencia declarada"}
                {problem && ` · ${problem}`}
            </span>
            {notes.map((note) => (
                <span key={note} className="muted">
                    {note}
                </span>
            ))}
        </>
    );
}

function Own({ kit, set, state }: StepProps) {
    const [removed, setRemoved] = useState<string[]>([]);

    async function importLogo(file: File, terms: Terms) {
        const logo = await sendFile<LogoAsset>(file, {
            area: "brand",
            begin: () => rpc("brand.logo_begin", terms),
            commit: (args) => rpc("brand.logo_commit", args),
        });
        set({ logo: { kind: "IMPORTED", asset_id: logo.asset_id } });
        setRemoved(logo.notes);
        notify.ok(
            "Logotipo importado",
            logo.notes.length > 0 ? "Se ha saneado: revisa lo que se ha quitado." : undefined,
        );
    }

    return (
        <Panel
            title="Tu logotipo"
            description="Importa un SVG o un PNG del que tengas los derechos y declara su licencia."
        >
            <div className="vm-stack">
                {state.logos.length > 0 ? (
                    <CardChoice
                        label="Logotipos importados"
                        value={kit.logo.kind === "IMPORTED" ? kit.logo.asset_id : null}
                        choices={state.logos.map((logo) => ({
                            value: logo.asset_id,
                            label: `${logo.original_name} (${logo.license})`,
                            disabled: !logo.present,
                            children: <LogoCard {...logo} />,
                        }))}
                        onChange={(asset_id) => set({ logo: { kind: "IMPORTED", asset_id } })}
                    />
                ) : (
                    <p className="muted">Aún no has importado ningún logotipo.</p>
                )}
                <ImportFile
                    file="Archivo del logotipo (SVG o PNG)"
                    accept=".svg,.png,image/svg+xml,image/png"
                    license="Licencia o titularidad"
                    placeholder="Propio, encargo a…, CC BY 4.0"
                    hint="Obligatoria. De un SVG se quita todo lo que no es dibujo."
                    action="Importar logotipo"
                    onImport={importLogo}
                >
                    {removed.length > 0 && <Notice title="El SVG se ha saneado" body={removed.join(" ")} />}
                </ImportFile>
                <p className="vm-field__hint">
                    De un logotipo importado solo existe la versión que aportas: no se generan variantes
                    monocroma ni negativa.
                </p>
            </div>
        </Panel>
    );
}

export function Logo(props: StepProps) {
    const { kit, set, state } = props;
    // The kit changes once there is a logo: until then only this view knows what the author wants.
    const [wanted, setWanted] = useState<Origin>(kit.logo.kind);
    const first = state.logos.find(({ present }) => present);
    const shown = wanted === "IMPORTED" && !first ? wanted : kit.logo.kind;
    const lastDesign = useRef(usualDesign);
    if (kit.logo.kind === "GENERATED") lastDesign.current = kit.logo.design;

    function choose(next: Origin) {
        setWanted(next);
        if (next === "NONE") set({ logo: { kind: "NONE" } });
        if (next === "GENERATED") {
            const initials = lastDesign.current.initials || logoInitials(kit.public_name);
            set({ logo: { kind: "GENERATED", design: { ...lastDesign.current, initials } } });
        }
        if (next === "IMPORTED" && first) set({ logo: { kind: "IMPORTED", asset_id: first.asset_id } });
    }

    return (
        <>
            <Labelled
                label="Origen del logotipo"
                options={optionsOf(origins)}
                value={shown}
                onChange={(next) => choose(next as Origin)}
            />
            {shown === "GENERATED" && kit.logo.kind === "GENERATED" && (
                <Monogram {...props} design={kit.logo.design} />
            )}
            {shown === "IMPORTED" && <Own {...props} />}
            {shown === "NONE" && <p>Tus contenidos llevarán solo tu nombre, sin logotipo.</p>}
            <Notice
                title="Sin imitar marcas existentes"
                body={`El generador solo usa tus iniciales y formas geométricas básicas. ${state.registry_notice}`}
            />
        </>
    );
}
