#include "brand/kit/tokens.h"

#include "brand/kit/rules.h"
#include "core/json.h"

#include <boost/json.hpp>

#include <cmath>

namespace vellamor::brand
{

namespace
{

using boost::json::object;

object token(std::string_view type, Json value)
{
    return {{"$type", type}, {"$value", std::move(value)}};
}

object color(std::string_view value, std::string_view description)
{
    object described = token("color", Json(value));
    described["$description"] = description;
    return described;
}

object number(double value, std::string_view description)
{
    object described = token("number", Json(value));
    described["$description"] = description;
    return described;
}

object colors(const BrandKit& kit)
{
    const DerivedColors derived = derived_colors(kit.palette);
    return {
        {"acento", color(kit.palette.accent, "Llamadas puntuales: cifras, enlaces, detalles")},
        {"fondo", color(kit.palette.background, "Fondo de láminas y publicaciones")},
        {"primario",
         color(kit.palette.primary, "Color de marca: logotipo, titulares destacados, barra del rótulo")},
        {"secundario", color(kit.palette.secondary, "Superficie de apoyo: tablas, llamadas y cajas")},
        {"sobre-acento", color(derived.on_accent, "Texto legible sobre el acento")},
        {"sobre-primario", color(derived.on_primary, "Texto legible sobre el primario")},
        {"texto", color(kit.palette.text, "Texto principal")},
        {"texto-secundario", color(derived.muted, "Pies y notas")},
    };
}

boost::json::array contrasts(const std::vector<ContrastCheck>& checks)
{
    boost::json::array list;
    for (const ContrastCheck& check : checks)
        list.push_back(object{{"cumple", check.passes},
                              {"fondo", check.background},
                              {"minimo", check.required},
                              {"par", check.label},
                              {"primer-plano", check.foreground},
                              {"razon", check.ratio},
                              {"uso", check.usage}});
    return list;
}

object subtitles(const SubtitleStyle& style)
{
    return {
        {"caja",
         style.background_color ? Json(color(*style.background_color, "Caja del subtítulo")) : Json()},
        {"caracteres-por-linea", token("number", Json(style.max_chars_per_line))},
        {"color", color(style.color, "Texto del subtítulo")},
        {"contorno", color(style.outline_color, "Contorno del subtítulo")},
        {"fuente", token("fontFamily", Json(style.font))},
        {"lineas", token("number", Json(style.max_lines))},
        {"mayusculas", token("boolean", Json(style.uppercase))},
        {"posicion", token("string", Json(to_text(style.position)))},
        {"tamano-relativo",
         number(std::round(style.size_rel * 1000) / 1000, "Fracción de la altura del vídeo")},
    };
}

object lower_third(const LowerThirdStyle& style)
{
    return {{"barra", color(style.bar_color, "Barra del rótulo")},
            {"fuente", token("fontFamily", Json(style.font))},
            {"logotipo", token("boolean", Json(style.show_logo))},
            {"texto", color(style.text_color, "Texto del rótulo")}};
}

}

Json design_tokens(const BrandKit& kit, const VisualIdentity& look, const std::vector<ContrastCheck>& checks)
{
    const object tokens = {
        {"$description", "Tokens de marca generados por Vellamor. Colores en sRGB #RRGGBB."},
        {"$schema", "https://www.designtokens.org/tr/drafts/format/"},
        {"color", colors(kit)},
        {"contraste", contrasts(checks)},
        {"marca", object{{"lema", token("string", Json(kit.tagline))},
                         {"nombre", token("string", Json(kit.public_name))}}},
        {"tipografia", object{{"texto", token("fontFamily", Json(look.body_font))},
                              {"titulares", token("fontFamily", Json(look.heading_font))}}},
        {"video", object{{"margen-seguro", number(look.safe_margin_pct, "Porcentaje del lado corto")},
                         {"rotulo-inferior", lower_third(look.lower_third_style)},
                         {"subtitulos", subtitles(look.subtitle_style)}}},
    };
    return parse_json(to_sorted_json(Json(tokens)));
}

}
