#include "ai/answer.h"

#include "core/text.h"

#include <fmt/format.h>
#include <valijson/adapters/boost_json_adapter.hpp>
#include <valijson/schema.hpp>
#include <valijson/schema_parser.hpp>
#include <valijson/validation_results.hpp>
#include <valijson/validator.hpp>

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
// Patterns are matched by recursion, which a longer text could exhaust.
constexpr std::size_t LONGEST_MATCHED_TEXT = 4096;
constexpr std::size_t MOST_VIOLATIONS = 5;

std::string_view without_fence(std::string_view text)
{
    constexpr std::string_view FENCE = "```";
    text = text::trim(text);
    if (!text.starts_with(FENCE))
        return text;
    text.remove_prefix(FENCE.size());
    if (text.starts_with("json") || text.starts_with("JSON"))
        text.remove_prefix(4);
    text = text::trim(text);
    if (text.ends_with(FENCE))
        text.remove_suffix(FENCE.size());
    return text::trim(text);
}

Json parse(std::string_view answer)
{
    try {
        return parse_json(without_fence(answer));
    } catch (const JsonError& error) {
        throw provider_error("La respuesta del proveedor no se puede leer.", error.what());
    }
}

bool has_text_longer_than(const Json& value, std::size_t length)
{
    const auto is_longer = [&](const Json& item) { return has_text_longer_than(item, length); };
    if (const auto* text = value.if_string())
        return text->size() > length;
    if (const auto* array = value.if_array())
        return std::ranges::any_of(*array, is_longer);
    if (const auto* object = value.if_object())
        return std::ranges::any_of(*object, [&](const auto& member) {
            return member.key().size() > length || is_longer(member.value());
        });
    return false;
}

// Where the answer went wrong, as a JSON Pointer. Names that only the answer has are its own words.
std::string pointer_to(const std::vector<std::string>& path, std::string_view schema)
{
    std::string pointer;
    for (const std::string& step : path) {
        if (!step.starts_with('['))
            continue;
        const std::string name = step.substr(1, step.size() - 2);
        const bool is_known = text::to_number<std::size_t>(name) || schema.find(to_json(name)) != schema.npos;
        pointer += '/';
        for (const char character : is_known ? name : "*")
            pointer += character == '~' ? "~0" : character == '/' ? "~1" : std::string(1, character);
    }
    return pointer;
}

// The library's description up to the first value that it quotes.
std::string_view kind_of_violation(std::string_view description)
{
    return text::trim(description.substr(0, description.find_first_of("'\"#0123456789")));
}

void require_schema(const Json& answer, const Json& schema)
{
    using Adapter = valijson::adapters::BoostJsonAdapter;
    const std::string schema_text = to_json(schema);
    valijson::Schema rules;
    try {
        valijson::SchemaParser().populateSchema(Adapter(schema), rules);
    } catch (const std::exception& failure) {
        throw AppError::internal(fmt::format("esquema de salida no válido: {}", failure.what()));
    }
    const bool has_patterns = schema_text.find("\"pattern") != schema_text.npos ||
                              schema_text.find("\"format\"") != schema_text.npos;
    if (has_patterns && has_text_longer_than(answer, LONGEST_MATCHED_TEXT))
        throw provider_error(std::string(WRONG_FORM), ": text too long for its pattern");

    valijson::ValidationResults results;
    if (valijson::Validator(valijson::Validator::kStrongTypes).validate(rules, Adapter(answer), &results))
        return;
    std::vector<std::string> violations;
    valijson::ValidationResults::Error error;
    while (violations.size() < MOST_VIOLATIONS && results.popError(error))
        violations.push_back(fmt::format("{}: {}", pointer_to(error.context, schema_text),
                                         kind_of_violation(error.description)));
    throw provider_error(std::string(WRONG_FORM), fmt::format("{}", fmt::join(violations, "; ")));
}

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

Json verified_output(std::string_view answer, const Json& schema, const std::vector<std::string>& source_ids)
{
    Json output = parse(answer);
    require_schema(output, schema);
    require_sources(output, source_ids);
    return output;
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
