#include "ai/answer.h"

#include <gtest/gtest.h>

namespace vellamor::ai
{

namespace
{

VerifiedAnswer read(std::string_view answer, std::string_view schema, std::string_view side_fields = "{}")
{
    AiRequest request;
    request.output_schema = parse_json(schema);
    request.side_fields = parse_json(side_fields);
    request.source_ids = {"s1"};
    return verified_answer(answer, request);
}

AppError failure_of(std::string_view answer, std::string_view schema)
{
    try {
        read(answer, schema);
    } catch (const AppError& error) {
        return error;
    }
    return {};
}

}

TEST(Answer, IsFoundWhateverStandsAroundIt)
{
    for (const std::string_view answer :
         {"{\"a\":1}", " ```json\n{\"a\":1}\n``` ", "```JSON {\"a\":1}", "```Json\n{\"a\":1}```",
          "Según [tu fuente], aquí va: {\"a\": 1,} ¿Algo más? {}"})
        EXPECT_EQ(read(answer, "{}").output, parse_json("{\"a\":1}")) << answer;
    EXPECT_EQ(read("{\"a\": \"uno,\n}dos\"}", "{}").output, parse_json("{\"a\":\"uno,\\n}dos\"}"));
    for (const std::string& answer :
         {std::string(), std::string("Lo siento."), std::string("{\"a\": [1"), std::string(1 << 20, '[')})
        EXPECT_EQ(failure_of(answer, "{}").message, "La respuesta del proveedor no se puede leer.");
}

TEST(Answer, ATextThatCameWithoutItsFormIsOne)
{
    constexpr std::string_view TEXT =
        R"({"type": "object", "required": ["text"], "properties": {"text": {"type": "string"}}})";
    EXPECT_EQ(read(" Come menos sal [1].\n", TEXT).output, parse_json(R"({"text": "Come menos sal [1]."})"));
    EXPECT_EQ(read(R"(Aquí va: {"text": "Menos sal"})", TEXT).output, parse_json(R"({"text": "Menos sal"})"));
    EXPECT_FALSE(failure_of(R"({"text": "Come men)", TEXT).message.empty());
    constexpr std::string_view HOOKS = R"({"type": "object", "required": ["hooks"],
        "properties": {"hooks": {"type": "array", "items": {"type": "string"}}}})";
    EXPECT_EQ(read("1. ¿Y la sal?\n\n2. 5 mitos", HOOKS).output,
              parse_json(R"({"hooks": ["¿Y la sal?", "5 mitos"]})"));
    EXPECT_FALSE(failure_of("Lo siento, no puedo.", HOOKS).message.empty());
}

TEST(Answer, SlipsInItsFormAreMended)
{
    constexpr std::string_view SCHEMA = R"({"type": "object", "additionalProperties": false,
        "required": ["blocks"], "properties": {"blocks": {"type": "array", "items": {"type": "object",
        "additionalProperties": false, "required": ["kind", "text", "source_ids"], "properties": {
            "kind": {"type": "string", "enum": ["HOOK", "EVIDENCE_LIMITS"]},
            "text": {"type": "string"},
            "order": {"type": "integer", "minimum": 1},
            "source_ids": {"type": "array", "items": {"type": "string", "enum": ["s1"]}}}}}}})";
    constexpr std::string_view SIDE = R"({"kind": "HOOK"})";
    const std::pair<std::string_view, std::string_view> cases[] = {
        {R"({"Blocks": [{"kind": "Evidence limits", "text": "a", "source_ids": ["source:S1"], "nota": 1}]})",
         R"([{"kind": "EVIDENCE_LIMITS", "text": "a", "source_ids": ["s1"]}])"},
        {R"([{"text": "a", "order": "2", "source_ids": "s1"}])",
         R"([{"kind": "HOOK", "text": "a", "order": 2, "source_ids": ["s1"]}])"},
        {R"({"blocks": [{"kind": "?", "text": "a", "order": 0}]})",
         R"([{"kind": "HOOK", "text": "a", "source_ids": []}])"},
    };
    for (const auto& [answer, blocks] : cases)
        EXPECT_EQ(to_sorted_json(read(answer, SCHEMA, SIDE).output.at("blocks")),
                  to_sorted_json(parse_json(blocks)))
            << answer;
    const auto partial =
        read(R"({"blocks": [{"kind": "HOOK"}, {"kind": "HOOK", "text": "a"}]})", SCHEMA, SIDE);
    EXPECT_EQ(partial.left_out, 1);
    EXPECT_EQ(partial.output.at("blocks").as_array().size(), 1);
    EXPECT_FALSE(failure_of(R"({"blocks": [{"kind": "HOOK"}]})", SCHEMA).message.empty());
    // Nothing that was made up slips through beside it.
    EXPECT_EQ(failure_of(R"({"blocks": [{"text": "a"}, {"text": "b", "Source_IDs": ["s2"]}]})", SCHEMA)
                  .detail.value_or(""),
              "1 identificador(es) fuera del conjunto cerrado de 1");
}

TEST(Answer, ViolationsAreNamedWithoutValues)
{
    constexpr std::string_view SCHEMA = R"({"type": "object", "required": ["lista"], "properties": {
        "lista": {"type": "array", "items": {"type": "object", "required": ["n"],
            "properties": {"n": {"type": "integer"}}}}},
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
