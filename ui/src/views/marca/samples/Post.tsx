import { mediaUrl } from "../../../api/connection";
import type { KitDerivation } from "../../../api/contracts";
import { cssFont } from "../../../features/brand/faces";
import { cropped, svgAddress } from "../../../features/brand/logoPicture";

export function Post({ derived }: { derived: KitDerivation }) {
    const { kit, colors, logos, imported_logo: own, heading_font: heading, body_font: body } = derived;
    const { palette } = kit;
    const name = kit.public_name || "Tu nombre público";
    const mark = logos ? svgAddress(cropped(logos.mark)) : own && mediaUrl(own.path);
    const signature = logos ? svgAddress(logos.variants[0].svg) : own && mediaUrl(own.path);
    return (
        <>
            <div
                className="marca-post"
                style={{
                    background: palette.background,
                    color: palette.text,
                    fontFamily: cssFont(body, false),
                }}
            >
                <div className="marca-post-author">
                    {mark ? (
                        <img src={mark} alt="" />
                    ) : (
                        <span className="marca-avatar" style={{ background: palette.primary }} />
                    )}
                    <div>
                        <p style={{ fontFamily: cssFont(heading, true) }}>{name}</p>
                        <p style={{ color: colors.muted }}>{kit.tagline || "Tu lema o especialidad"}</p>
                    </div>
                </div>
                <p>
                    Texto de muestra de una publicación. Así se leerá con tu tipografía de texto, y así se
                    verán{" "}
                    <span style={{ color: palette.accent, fontFamily: cssFont(body, true) }}>
                        las cifras y los enlaces destacados
                    </span>
                    .
                </p>
                <div className="marca-signature" style={{ borderColor: palette.secondary }}>
                    {signature ? (
                        <img src={signature} alt="" />
                    ) : (
                        <span style={{ color: palette.primary, fontFamily: cssFont(heading, true) }}>
                            {name}
                        </span>
                    )}
                    <span
                        className="marca-call"
                        style={{
                            background: palette.primary,
                            color: colors.on_primary,
                            fontFamily: cssFont(body, true),
                        }}
                    >
                        Llamada a la acción
                    </span>
                </div>
            </div>
            <p className="vm-field__hint">
                Cabecera con tu monograma, texto con tu acento y firma con tu logotipo.
            </p>
        </>
    );
}
