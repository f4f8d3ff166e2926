import { mediaUrl } from "../../../api/connection";
import type { KitDerivation, LogoVariantKind } from "../../../api/contracts";
import { isLongLogo, svgAddress } from "../../../features/brand/logoPicture";
import { names } from "../../../kit/names";

const kinds: Record<LogoVariantKind, string> = { COLOR: "Color", MONO: "Monocroma", NEGATIVE: "Negativo" };

function Tile({ picture, backdrop, label }: { picture: string; backdrop: string; label: string }) {
    return (
        <figure>
            <div className="marca-tile" style={{ background: backdrop }}>
                <img src={picture} alt={`Logotipo: ${label.toLowerCase()}`} />
            </div>
            <figcaption>{label}</figcaption>
        </figure>
    );
}

export function Logos({ derived }: { derived: KitDerivation }) {
    const { logos, logo_error: error, imported_logo: own, kit, colors } = derived;
    if (logos) {
        const { mark } = logos;
        const inset = (side: number) => `${(100 * mark.clear_space) / side}%`;
        return (
            <>
                <div className={names("marca-tiles", isLongLogo(logos.variants[0]) && "marca-tiles--long")}>
                    {logos.variants.map(({ variant, svg, backdrop }) => (
                        <Tile
                            key={variant}
                            picture={svgAddress(svg)}
                            backdrop={backdrop}
                            label={kinds[variant]}
                        />
                    ))}
                </div>
                <div className="marca-mark">
                    <div style={{ background: mark.backdrop, aspectRatio: `${mark.width} / ${mark.height}` }}>
                        <img src={svgAddress(mark.svg)} alt="Monograma con su área de protección" />
                        <span
                            style={{
                                inset: `${inset(mark.height)} ${inset(mark.width)}`,
                                outlineColor: kit.palette.text,
                            }}
                        />
                    </div>
                    <p className="vm-field__hint">
                        Área de protección: deja libre alrededor al menos ¼ del lado del monograma (los
                        archivos ya la incluyen). Tamaño mínimo recomendado del monograma: 24 px.
                    </p>
                </div>
            </>
        );
    }
    if (!own) return <p>{error ?? "Sin logotipo. Tus contenidos llevarán solo tu nombre."}</p>;
    const picture = mediaUrl(own.path);
    return (
        <div className="marca-tiles">
            <Tile picture={picture} backdrop={kit.palette.background} label="Sobre tu fondo" />
            <Tile picture={picture} backdrop="#FFFFFF" label="Sobre blanco" />
            <Tile picture={picture} backdrop={colors.darkest} label="Sobre oscuro" />
        </div>
    );
}
