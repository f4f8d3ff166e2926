#include "ai/answer.h"

#include <gtest/gtest.h>

namespace vellamor::ai
{

namespace
{

AppError failure_of(std::string_view answer, std::string_view schema)
{
    try {
        verified_output(answer, parse_json(schema), {"s1"});
    } catch (const AppError& error) {
        return error;
    }
    return {};
}

}

TEST(Answer, IsReadFromItsFence)
{
    for (const std::string_view answer :
         {"{\"a\":1}", " ```json\n{\"a\":1}\n``` ", "```JSON {\"a\":1}", "```\n{\"a\":1}```"})
        EXPECT_EQ(verified_output(answer, parse_json("{}"), {}), parse_json("{\"a\":1}")) << answer;
    for (const std::string_view answer : {"", "```Json\n{}\n```", "{\"a\":1} y más"})
        EXPECT_EQ(failure_of(answer, "{}").message, "La respuesta del proveedor no se puede leer.") << answer;
}

TEST(Answer, ViolationsAreNamedWithoutValues)
{
    constexpr std::string_view SCHEMA = R"({"type": "object", "required": ["lista"], "properties": {
        "lista": {"type": "array", "items": {"type": "object", "properties": {"n": {"type": "integer"}}}}},
        "additionalProperties": {"type": "integer"}})";
    const AppError wrong = failure_of(R"({"lista": [{"n": "Pérez"}], "Ruiz": "Gil"})", SCHEMA);
    const std::string detail = wrong.detail.value_or("");
    EXPECT_NE(detail.find("/lista/0/n: "), detail.npos) << detail;
    for (const std::string_view value : {"Pérez", "Ruiz", "Gil"})
        EXPECT_EQ(detail.find(value), detail.npos) << detail;
    EXPECT_TRUE(wrong.retryable);
    EXPECT_EQ(failure_of("{}", R"({"type": 7})").code, ErrorCode::INTERNAL);
}

TEST(Answer, LongTextsDoNotExhaustAPattern)
{
    const std::string answer = '"' + std::string(2'000'000, 'a') + '"';
    EXPECT_EQ(failure_of(answer, R"({"type": "string", "pattern": "^(a|b)*$"})").code,
              ErrorCode::PROVIDER_ERROR);
}

TEST(Answer, CitesOnlyWhatWasOffered)
{
    const std::pair<std::string_view, std::string_view> cases[] = {
        {R"({"source_ids": ["s1", "s1"], "x": [{"source_id": null}]})", ""},
        {R"([{"source_id": "s2"}, {"source_id": "s2"}])",
         "2 identificador(es) fuera del conjunto cerrado de 1"},
        {R"({"source_ids": ["s1", 7, null]})", "1 identificador(es) fuera del conjunto cerrado de 1"},
        {R"({"source_id": {"source_id": "s2"}})", "1 identificador(es) fuera del conjunto cerrado de 1"},
        {R"({"source_ids": {"source_id": "s2"}})", "1 identificador(es) fuera del conjunto cerrado de 1"},
    };
    for (const auto& [answer, detail] : cases)
        EXPECT_EQ(failure_of(answer, "{}").detail.value_or(""), detail) << answer;
}

TEST(Answer, StrictSchemaKeepsNamesAndLosesLimits)
{
    const std::pair<std::string_view, std::string_view> cases[] = {
        {R"({"type":"object","title":"X","properties":{"title":{"type":"string","maxLength":5}},
            "additionalProperties":true})",
         R"({"additionalProperties":false,"properties":{"title":{"type":"string"}},"type":"object"})"},
        {R"({"type":"array","minItems":1,"items":{"type":"integer","minimum":0}})",
         R"({"items":{"type":"integer"},"minItems":1,"type":"array"})"},
        {R"({"minItems":3})", "{}"},
        {R"({"properties":{}})", R"({"additionalProperties":false,"properties":{}})"},
    };
    for (const auto& [schema, strict] : cases)
        EXPECT_EQ(to_sorted_json(strict_schema(parse_json(schema))), strict);
}

}
