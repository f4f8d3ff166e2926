/*
 * Compares JSON values with a JSON Schema by means of valijson. The constructor parses the schema
 * once and keeps its text beside the parsed form, and both checks only read the two. allows gives
 * a bare yes or no, whereas violations also collects the reasons and strips them of the value's
 * own words. If the schema has patterns, either one refuses overlong text first, so that it
 * doesn't reach the matcher.
 */
#include "ai/schema_check.h"

#include "core/error.h"
#include "core/text.h"

#include <fmt/format.h>
#include <valijson/adapters/boost_json_adapter.hpp>
#include <valijson/schema.hpp>
#include <valijson/schema_parser.hpp>
#include <valijson/validation_results.hpp>
#include <valijson/validator.hpp>

#include <algorithm>

namespace vellamor::ai
{

namespace
{

using Adapter = valijson::adapters::BoostJsonAdapter;

// Patterns are matched by recursion, which a longer text could exhaust.
constexpr std::size_t LONGEST_MATCHED_TEXT = 4096;
constexpr std::size_t MOST_VIOLATIONS = 5;

// Looks through the whole value, names of members included, since patterns can apply to those too.
// Lengths are in bytes, and a text of exactly the given length still passes.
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

}

// Defined here so that the header needs no valijson. The destructor stands in this file for the
// same reason: unique_ptr must see the whole type to delete it.
struct SchemaCheck::Rules {
    std::string text;
    bool has_patterns = false;
    valijson::Schema schema;
};

SchemaCheck::SchemaCheck(const Json& schema) : rules(std::make_unique<Rules>())
{
    rules->text = to_json(schema);
    // Without its closing quote, the first search finds "patternProperties" as well as "pattern".
    // A mere property of that name also sets the flag, which only adds the length check.
    rules->has_patterns = rules->text.find("\"pattern") != std::string::npos ||
                          rules->text.find("\"format\"") != std::string::npos;
    try {
        valijson::SchemaParser().populateSchema(Adapter(schema), rules->schema);
    } catch (const std::exception& failure) {
        throw AppError::internal(fmt::format("esquema de salida no válido: {}", failure.what()));
    }
}

SchemaCheck::~SchemaCheck() = default;

bool SchemaCheck::allows(const Json& value) const
{
    // Strong types keep the text "5" from passing as a number. With no place for results,
    // validation ends at the first failure.
    return !(rules->has_patterns && has_text_longer_than(value, LONGEST_MATCHED_TEXT)) &&
           valijson::Validator(valijson::Validator::kStrongTypes)
               .validate(rules->schema, Adapter(value), nullptr);
}

std::string SchemaCheck::violations(const Json& value) const
{
    if (rules->has_patterns && has_text_longer_than(value, LONGEST_MATCHED_TEXT))
        return ": text too long for its pattern";
    valijson::ValidationResults results;
    if (valijson::Validator(valijson::Validator::kStrongTypes)
            .validate(rules->schema, Adapter(value), &results))
        return "";
    std::vector<std::string> violations;
    valijson::ValidationResults::Error error;
    while (violations.size() < MOST_VIOLATIONS && results.popError(error))
        violations.push_back(fmt::format("{}: {}", pointer_to(error.context, rules->text),
                                         kind_of_violation(error.description)));
    return fmt::format("{}", fmt::join(violations, "; "));
}

}
