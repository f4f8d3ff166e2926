#include "ai/answer.h"
#include "ai/service.h"

#include <fmt/format.h>

#include <algorithm>

namespace vellamor::ai
{

namespace
{

struct Effort {
    std::string_view name;
    // For what the model thinks before it answers.
    std::uint32_t allowance;
};

Effort effort_for(AiTask task)
{
    switch (task) {
    case AiTask::CLIP_PROPOSAL:
    case AiTask::CLAIM_EXTRACTION:
    case AiTask::TOPIC_ANALYSIS:
    case AiTask::SUMMARY:
        return {"low", 1500};
    case AiTask::CLAIM_CHECK:
    case AiTask::EDIT_ASSISTANT:
        return {"high", 8000};
    default:
        return {"medium", 4000};
    }
}

bool takes_effort(std::string_view model)
{
    constexpr std::string_view FAMILIES[] = {"claude-fable-",   "claude-opus-5",   "claude-mythos-",
                                             "claude-haiku-5",  "claude-sonnet-5", "claude-opus-4-6",
                                             "claude-opus-4-7", "claude-opus-4-8", "claude-sonnet-4-6"};
    return std::ranges::any_of(FAMILIES, [&](std::string_view family) { return model.starts_with(family); });
}

bool has_fallbacks(std::string_view model)
{
    constexpr std::string_view MODELS[] = {"claude-opus-5", "claude-opus-5-5", "claude-fable-5-1",
                                           "claude-fable-5-2", "claude-sonnet-5-5"};
    return std::ranges::find(MODELS, model) != std::end(MODELS);
}

class Anthropic final : public Service
{
public:
    std::uint32_t most_tokens(const Question& question) const override
    {
        constexpr std::uint32_t MOST_WITH_ALLOWANCE = 16000;
        const std::uint32_t limit = output_limit(question);
        return takes_effort(question.model) ? std::min(std::max(limit, MOST_WITH_ALLOWANCE),
                                                       limit + effort_for(question.request.task).allowance)
                                            : limit;
    }

    EgressRequest message(const Question& question, const std::string& key) const override
    {
        boost::json::object output;
        if (takes_effort(question.model))
            output["effort"] = effort_for(question.request.task).name;
        if (question.request.output_schema)
            output["format"] = {{"type", "json_schema"},
                                {"schema", strict_schema(*question.request.output_schema)}};
        boost::json::object body = {{"model", question.model},
                                    {"max_tokens", most_tokens(question)},
                                    {"system", question.prompt.system},
                                    {"messages", boost::json::array{boost::json::object{
                                                     {"role", "user"}, {"content", question.prompt.user}}}}};
        if (!output.empty())
            body["output_config"] = std::move(output);
        Headers headers = {{"x-api-key", key}, {"anthropic-version", "2026-10-21"}};
        if (has_fallbacks(question.model)) {
            body["fallbacks"] = "default";
            headers.emplace_back("anthropic-beta", "server-side-fallback-2026-07-01");
        }
        return {.category = EgressCategory::AI_TEXT,
                .origin = "ai.anthropic",
                .url = question.provider.base_url + "/v1/messages",
                .headers = std::move(headers),
                .body = json_body(Json(std::move(body)))};
    }

    AiResponse answer(const Question& question, const Json& reply) const override
    {
        AiResponse answer{.model = text_at(reply, "/model").value_or(question.model),
                          .stop_reason = text_at(reply, "/stop_reason").value_or("unknown"),
                          .output_tokens = count_at(reply, "/usage/output_tokens"),
                          .provider_kind = AiProviderKind::ANTHROPIC};
        if (answer.stop_reason == "refusal")
            throw AppError(ErrorCode::PROVIDER_ERROR,
                           "El proveedor ha declinado responder a esta petición por "
                           "sus políticas de seguridad.")
                .with_detail(fmt::format("anthropic: stop_reason=refusal ({})",
                                         text_at(reply, "/stop_details/category").value_or("sin categoría")))
                .with_recovery("Reformula la petición o sigue sin conexión.");
        for (const std::string_view kind :
             {"input_tokens", "cache_read_input_tokens", "cache_creation_input_tokens"})
            answer.input_tokens += count_at(reply, fmt::format("/usage/{}", kind));
        const Json* content = member_at(reply, "/content");
        if (content && content->is_array())
            for (const Json& block : content->get_array())
                if (text_at(block, "/type") == "text")
                    answer.text += text_at(block, "/text").value_or("");
        return answer;
    }

    AppError refusal(const EgressResponse& response) const override
    {
        return provider_refusal("anthropic", response);
    }
};

}

const Service& anthropic()
{
    static const Anthropic service;
    return service;
}

}
