#include "editorial/language/ai_writing.h"

#include "core/text.h"
#include "editorial/documents/references.h"

#include <boost/json.hpp>
#include <fmt/format.h>

namespace vellamor::editorial
{

std::string voice_line(const BrandVoice& voice)
{
    return fmt::format("Voz del autor: formalidad {}/5, nivel técnico {}/5, {} persona.\n", voice.formality,
                       voice.technical_level,
                       voice.grammatical_person == GrammaticalPerson::FIRST ? "primera" : "tercera");
}

UntrustedSection source_section(const SourceRecord& source, bool with_abstract)
{
    constexpr std::string_view AVAILABILITIES[] = {
        "solo metadatos", "título y resumen (el texto completo no se ha leído)", "texto completo"};
    std::string text =
        fmt::format("Título: {}\nReferencia: {}\nTexto disponible: {}", source.title,
                    format_reference(source), entry_of(AVAILABILITIES, source.text_availability));
    if (with_abstract)
        text += fmt::format("\nResumen: {}", source.abstract_text.value_or("(sin resumen disponible)"));
    return {fmt::format("source:{}", source.id), std::move(text)};
}

bool has_words(std::string_view text)
{
    return !text::words(text).empty();
}

void require_rewritten(std::string_view text, std::string_view original)
{
    if (text::split_white_space(text) == text::split_white_space(original))
        throw AppError(ErrorCode::PROVIDER_ERROR, "La IA ha devuelto el mismo texto, sin cambiar nada.")
            .with_recovery("Vuelve a intentarlo o cámbialo a mano.");
}

Json object_schema(boost::json::object properties, boost::json::array required)
{
    return {{"type", "object"},
            {"additionalProperties", false},
            {"required", std::move(required)},
            {"properties", std::move(properties)}};
}

Json list_schema(Json items)
{
    return {{"type", "array"}, {"items", std::move(items)}};
}

Json one_of(const std::vector<std::string>& choices)
{
    return {{"type", "string"}, {"enum", boost::json::value_from(choices)}};
}

Json citations_schema(const std::vector<std::string>& source_ids)
{
    return list_schema(source_ids.empty() ? Json{{"type", "string"}} : one_of(source_ids));
}

}
