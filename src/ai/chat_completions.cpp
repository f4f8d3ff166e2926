#include "ai/answer.h"
#include "ai/service.h"

#include <fmt/format.h>

namespace vellamor::ai
{

namespace
{

std::string origin_of(AiProviderKind kind)
{
    return kind == AiProviderKind::MISTRAL ? "ai.mistral" : "ai.openai_compatible";
}

class ChatCompletions final : public Service
{
public:
    explicit ChatCompletions(AiProviderKind kind) : kind(kind) {}

    std::uint32_t most_tokens(const Question& question) const override { return output_limit(question); }

    EgressRequest message(const Question& question, const std::string& key) const override
    {
        const Prompt& prompt = question.prompt;
        std::string system = prompt.system;
        if (!prompt.schema.empty())
            system += "\n\nResponde únicamente con un objeto JSON válido que cumpla este esquema, sin texto "
                      "adicional:\n" +
                      prompt.schema;
        boost::json::object body = {
            {"model", question.model},
            {"max_tokens", most_tokens(question)},
            {"messages",
             boost::json::array{boost::json::object{{"role", "system"}, {"content", system}},
                                boost::json::object{{"role", "user"}, {"content", prompt.user}}}}};
        if (!prompt.schema.empty())
            body["response_format"] = boost::json::object{{"type", "json_object"}};
        return {.category = EgressCategory::AI_TEXT,
                .origin = origin_of(kind),
                .url = question.provider.base_url + "/chat/completions",
                .headers = {{"authorization", "Bearer " + key}},
                .body = json_body(Json(std::move(body)))};
    }

    AiResponse answer(const Question& question, const Json& reply) const override
    {
        return chat_answer(reply, kind, question.model);
    }

    AppError refusal(const EgressResponse& response) const override
    {
        return provider_refusal(origin_of(kind), response);
    }

private:
    const AiProviderKind kind;
};

// A text, or a list of parts of which some have one.
std::string joined_text(const Json* content)
{
    if (!content)
        return {};
    if (content->is_string())
        return std::string(content->get_string());
    std::string text;
    if (const auto* parts = content->if_array())
        for (const Json& part : *parts)
            text += text_at(part, "/text").value_or("");
    return text;
}

std::string usual_reason(std::string reason)
{
    return reason == "length" ? "max_tokens" : reason == "stop" ? "end_turn" : reason;
}

}

AiResponse chat_answer(const Json& reply, AiProviderKind kind, const std::string& model)
{
    const Json* choice = member_at(reply, "/choices/0");
    if (!choice) {
        AppError error(ErrorCode::PROVIDER_ERROR, "El proveedor ha devuelto una respuesta vacía.");
        throw std::move(error).with_detail("sin choices[0]").as_retryable();
    }
    return {.model = text_at(reply, "/model").value_or(model),
            .text = joined_text(member_at(*choice, "/message/content")),
            .stop_reason = usual_reason(text_at(*choice, "/finish_reason").value_or("unknown")),
            .input_tokens = count_at(reply, "/usage/prompt_tokens"),
            .output_tokens = count_at(reply, "/usage/completion_tokens"),
            .provider_kind = kind};
}

const Service& chat_completions(AiProviderKind kind)
{
    static const ChatCompletions mistral(AiProviderKind::MISTRAL);
    static const ChatCompletions compatible(AiProviderKind::OPENAI_COMPATIBLE);
    return kind == AiProviderKind::MISTRAL ? mistral : compatible;
}

}
