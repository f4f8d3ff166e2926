import { Link } from "react-router";
import type { BrandState, FontChoice } from "../../api/contracts";
import { useMethod } from "../../hooks/useMethod";
import { buttonClass } from "../../kit/Button";
import { formatDate } from "../../kit/format";
import { Icon } from "../../kit/Icon";
import { Notice } from "../../kit/Notice";
import { Panel } from "../../kit/Page";
import { Spinner } from "../../kit/Progress";
import { fontFamilies } from "../../labels/brand";
import { Scrolled } from "./Scrolled";

const colours = {
    primary: "Primario",
    secondary: "Secundario",
    accent: "Acento",
    text: "Texto",
    background: "Fondo",
};

function fontName(choice: FontChoice, { fonts }: BrandState) {
    if (choice.source === "BUILTIN") return fontFamilies[choice.family];
    return fonts.find(({ id }) => id === choice.font_id)?.family ?? "Tipografía importada";
}

function logoText({ kit: { logo }, logos }: BrandState) {
    if (logo.kind === "GENERATED") return "Monograma generado a partir de tus iniciales";
    if (logo.kind === "NONE") return "Sin logotipo";
    const file = logos.find(({ asset_id: id }) => id === logo.asset_id);
    return file ? `Importado: ${file.original_name} (licencia: ${file.license})` : "Importado";
}

function Summary({ state }: { state: BrandState }) {
    const { kit, saved } = state;
    return (
        <>
            {!saved && (
                <Notice
                    title="Aún no has guardado tu marca"
                    body="Estos son los valores de partida. En Marca eliges paleta con contraste medido, tipografías y logotipo, y ves cómo quedan en una lámina y en un rótulo antes de guardar."
                />
            )}
            <dl className="perfil-brand">
                {kit.public_name && (
                    <div>
                        <dt>Nombre público</dt>
                        <dd>
                            {kit.public_name}
                            {kit.tagline && <span className="muted"> · {kit.tagline}</span>}
                        </dd>
                    </div>
                )}
                <div>
                    <dt>Colores</dt>
                    <dd>
                        <ul>
                            {(Object.keys(colours) as (keyof typeof colours)[]).map((key) => (
                                <li key={key}>
                                    <span style={{ background: kit.palette[key] }} aria-hidden />
                                    {colours[key]}{" "}
                                    <span className="mono">{kit.palette[key].toUpperCase()}</span>
                                </li>
                            ))}
                        </ul>
                    </dd>
                </div>
                <div>
                    <dt>Tipografías</dt>
                    <dd>
                        Títulos: {fontName(kit.typography.heading, state)} · Texto:{" "}
                        {fontName(kit.typography.body, state)}
                    </dd>
                </div>
                <div>
                    <dt>Logotipo</dt>
                    <dd>{logoText(state)}</dd>
                </div>
            </dl>
            <Link to="/marca" className={buttonClass({ variant: "primary" })}>
                <Icon name="frame" />
                {saved ? "Editar en Marca" : "Crear mi marca"}
            </Link>
        </>
    );
}

// What the brand looks like, for those who look for it here.
export function Brand() {
    const { data, error } = useMethod("brand.get", {}, { changes: ["brand_kit", "brand_profile"] });
    const since = data?.updated_at ? `, guardado el ${formatDate(data.updated_at)}` : "";
    return (
        <Scrolled>
            <Panel
                title="Tu marca"
                description={
                    data?.saved &&
                    `Esto es lo que se aplica a tus láminas, rótulos y subtítulos${since}. Para cambiarlo, abre Marca.`
                }
            >
                {data ? (
                    <Summary state={data} />
                ) : error ? (
                    <Notice
                        tone="warn"
                        title="No se ha podido leer tu marca"
                        body={error.message}
                        recovery={error.recovery}
                    />
                ) : (
                    <Spinner label="Leyendo tu marca…" />
                )}
            </Panel>
        </Scrolled>
    );
}
