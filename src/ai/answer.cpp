#include "ai/answer.h"

#include "ai/fitted_answer.h"
#include "ai/found_json.h"
#include "ai/schema_check.h"
#include "core/pattern.h"
#include "core/text.h"

#include <fmt/format.h>

#include <algorithm>
#include <set>

namespace vellamor::ai
{

namespace
{

constexpr std::string_view RETRY_HINT =
    "Vuelve a intentarlo. Si se repite, sigue sin conexión: las plantillas y "
    "reglas de Vellamor siguen disponibles.";
constexpr std::string_view WRONG_FORM =
    "La respuesta del proveedor no cumple el formato esperado y se ha descartado.";
// Nothing stands for a citation that is no text and so can't be one of the sources.
using Citations = std::vector<std::optional<std::string>>;

void collect_citations(const Json& value, Citations& cited)
{
    if (const auto* array = value.if_array())
        for (const Json& item : *array)
            collect_citations(item, cited);
    const auto* object = value.if_object();
    if (!object)
        return;
    for (const auto& member : *object) {
        const Json& content = member.value();
        if (member.key() == "source_ids" && content.is_array()) {
            bool has_others = false;
            for (const Json& id : content.get_array()) {
                if (id.is_string())
                    cited.emplace_back(id.get_string());
                has_others |= !id.is_string();
            }
            if (has_others)
                cited.emplace_back();
        } else if (member.key() != "source_id") {
            collect_citations(content, cited);
        } else if (content.is_string()) {
            cited.emplace_back(content.get_string());
        } else if (!content.is_null()) {
            cited.emplace_back();
        }
    }
}

void require_sources(const Json& answer, const std::vector<std::string>& source_ids)
{
    const std::set<std::string> allowed(source_ids.begin(), source_ids.end());
    Citations cited;
    collect_citations(answer, cited);
    const auto unknown =
        std::ranges::count_if(cited, [&](const auto& id) { return !id || !allowed.contains(*id); });
    if (unknown > 0)
        throw AppError(ErrorCode::PROVIDER_ERROR, "La respuesta citaba fuentes que no están en tu biblioteca "
                                                  "verificada y se ha descartado.")
            .with_detail(
                fmt::format("{} identificador(es) fuera del conjunto cerrado de {}", unknown, allowed.size()))
            .with_recovery("Añade y verifica la fuente en Revisión antes de citarla, o vuelve a intentarlo.");
}

bool is_dropped(std::string_view keyword, const Json& value)
{
    constexpr std::string_view DROPPED[] = {
        "$id",           "$schema",   "title",      "default",          "examples",
        "pattern",       "minimum",   "maximum",    "exclusiveMinimum", "exclusiveMaximum",
        "minLength",     "maxLength", "multipleOf", "uniqueItems",      "minProperties",
        "maxProperties", "maxItems"};
    if (keyword == "minItems")
        return (value.is_int64() && value.get_int64() > 1) || (value.is_uint64() && value.get_uint64() > 1);
    return std::ranges::find(DROPPED, keyword) != std::end(DROPPED);
}

// Its members are names and not keywords.
Json strict_members(const Json& value)
{
    boost::json::object result;
    if (const auto* object = value.if_object())
        for (const auto& member : *object)
            result[member.key()] = strict_schema(member.value());
    return result;
}

}

AppError provider_error(std::string message, std::string detail)
{
    return AppError(ErrorCode::PROVIDER_ERROR, std::move(message))
        .with_detail(std::move(detail))
        .with_recovery(std::string(RETRY_HINT))
        .as_retryable();
}

// The paragraphs of a text, or its lines without what stands before the entries of a list.
static boost::json::array entries_in(std::string_view text, const Json& form)
{
    static const Pattern sign(R"( ^ (?: [\-*•–] | \d{1,2} [.)] ) \s+ )");
    const bool are_texts = text_at(form, "/type") == "string";
    boost::json::array entries;
    std::string paragraph;
    const auto add = [&](std::string_view entry) {
        if (are_texts && !entry.empty())
            entries.push_back(boost::json::string(entry));
        else if (!entry.empty())
            entries.push_back(boost::json::object{{"text", boost::json::string(entry)}});
    };
    for (const std::string_view line : text::split(text, '\n')) {
        const std::string_view words = text::trim(line);
        if (are_texts) {
            const auto start = sign.find(words);
            add(words.substr(start ? (*start)[0].end : 0));
        } else if (words.empty()) {
            add(std::exchange(paragraph, ""));
        } else {
            paragraph += (paragraph.empty() ? "" : "\n") + std::string(words);
        }
    }
    add(paragraph);
    return entries;
}

// What came without the form that was asked for is the text that was wanted, or the list of them.
static std::optional<Json> as_plain_text(std::string_view text, const Json& schema)
{
    const std::string_view words = text::trim(text);
    const Json* const properties = member_at(schema, "/properties");
    if (texts_at(schema, "/required").size() != 1 || words.empty() ||
        std::string_view("{[`").find(words.front()) != std::string_view::npos || !properties ||
        !properties->is_object() || properties->get_object().size() != 1)
        return std::nullopt;
    const auto& wanted = *properties->get_object().begin();
    const std::string type = text_at(wanted.value(), "/type").value_or("");
    if (type == "string" && !member_at(wanted.value(), "/enum"))
        return boost::json::object{{wanted.key(), boost::json::string(words)}};
    const Json* const items = member_at(wanted.value(), "/items");
    if (type != "array" || !items)
        return std::nullopt;
    // A single one is rather an excuse.
    auto entries = entries_in(words, *items);
    return entries.size() > 1 ? std::optional<Json>(boost::json::object{{wanted.key(), std::move(entries)}})
                              : std::nullopt;
}

bool is_whole(std::string_view text)
{
    constexpr std::string_view FENCE = "```";
    text = text::trim(text);
    if (text.starts_with(FENCE) && text.ends_with(FENCE)) {
        text.remove_suffix(FENCE.size());
        text.remove_prefix(std::min(text.find('\n'), text.size()));
    }
    try {
        return !parse_json(text::trim(text)).is_string();
    } catch (const JsonError&) {
        return false;
    }
}

// The answer alone, as it should be, or what there is of the kind in a text.
static std::vector<Json> candidates_in(std::string_view text, const Json& schema)
{
    try {
        return {parse_json(text::trim(text))};
    } catch (const JsonError& error) {
        auto found = json_within(text);
        if (auto plain = as_plain_text(text, schema))
            found.push_back(*std::move(plain));
        if (found.empty())
            throw provider_error("La respuesta del proveedor no se puede leer.", error.what());
        return found;
    }
}

VerifiedAnswer verified_answer(std::string_view text, const AiRequest& request)
{
    const SchemaCheck form(*request.output_schema);
    std::string violations;
    for (Json& candidate : candidates_in(text, *request.output_schema)) {
        name_sources(candidate, request.source_ids);
        require_sources(candidate, request.source_ids);
        FittedAnswer fitted{.value = std::move(candidate)};
        if (!form.allows(fitted.value))
            fitted = fit_answer(std::move(fitted.value), *request.output_schema, request.side_fields);
        const std::string broken = form.violations(fitted.value);
        if (broken.empty())
            return {std::move(fitted.value), fitted.left_out};
        if (violations.empty())
            violations = broken;
    }
    throw provider_error(std::string(WRONG_FORM), violations);
}

Json strict_schema(const Json& schema)
{
    if (const auto* array = schema.if_array()) {
        boost::json::array result;
        for (const Json& item : *array)
            result.push_back(strict_schema(item));
        return result;
    }
    const auto* object = schema.if_object();
    if (!object)
        return schema;
    boost::json::object result;
    for (const auto& member : *object) {
        const std::string_view keyword = member.key();
        if (keyword == "properties" || keyword == "$defs" || keyword == "definitions")
            result[keyword] = strict_members(member.value());
        else if (!is_dropped(keyword, member.value()))
            result[keyword] = strict_schema(member.value());
    }
    const auto* type = result.if_contains("type");
    if (result.contains("properties") || (type && *type == "object"))
        result["additionalProperties"] = false;
    return result;
}

}
