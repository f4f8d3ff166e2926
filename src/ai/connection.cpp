/*
 * Builds and sends a short fixed request that shows whether a provider answers. The first function
 * prepares it under a token, and the second sends what lies under that token and shortens the
 * reply.
 */
#include "ai/connection.h"

#include "core/text.h"

namespace vellamor::ai
{

PendingAiRequest prepare_connection_test(AppContext& context, Gateway& gateway,
                                         const std::string& provider_id)
{
    // The provider is named outright, so the task settles the model here but not the provider.
    return gateway.prepare_for(
        get_provider(context.database, provider_id),
        {.system = "Eres el asistente de comprobación de conexión de Vellamor.",
         .user = "Prueba de conexión de Vellamor. Responde únicamente con la palabra: OK",
         .max_output_tokens = 256,
         .task = AiTask::SUMMARY});
}

ProviderTestResult test_connection(Gateway& gateway, const std::string& token)
{
    constexpr std::size_t LONGEST_REPLY = 120;
    const AiResponse answer = gateway.execute(token);
    return {.model = answer.model,
            .reply = std::string(text::first_characters(text::trim(answer.text), LONGEST_REPLY)),
            .input_tokens = answer.input_tokens,
            .output_tokens = answer.output_tokens,
            .latency_ms = answer.latency_ms};
}

}
