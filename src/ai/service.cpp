/*
 * Picks the protocol for a provider and turns HTTP failures into errors for the user. For a
 * refused request, provider_refusal takes the kind of error from the reply and has error_from look
 * up the status in PROVIDER_ERRORS, which gives the message, the advice and whether a retry makes
 * sense. On the request side, output_limit bounds the tokens asked for.
 */
#include "ai/service.h"

#include "core/text.h"

#include <fmt/format.h>

#include <algorithm>

namespace vellamor::ai
{

namespace
{

// Searched from the top, so the exact codes stand before the range, and the line for 0 to 999
// comes last to catch the rest: 503 lands on the line for 500 to 599 and may be retried, 400 on
// the last one and may not.
constexpr HttpError PROVIDER_ERRORS[] = {
    {401, 401, ErrorCode::PERMISSION_DENIED, false, "El proveedor de IA ha rechazado la clave.",
     "Revisa la clave en Ajustes › Otros proveedores."},
    {403, 403, ErrorCode::PERMISSION_DENIED, false, "El proveedor de IA ha rechazado la clave.",
     "Revisa la clave en Ajustes › Otros proveedores."},
    {404, 404, ErrorCode::PROVIDER_ERROR, false,
     "El proveedor no reconoce el modelo o la dirección configurados.",
     "Comprueba el nombre del modelo y la dirección del servicio en Ajustes › Otros proveedores."},
    {408, 408, ErrorCode::PROVIDER_ERROR, true, "El proveedor de IA no está disponible en este momento.",
     "Vuelve a intentarlo en unos minutos o sigue sin conexión."},
    {413, 413, ErrorCode::PROVIDER_ERROR, false, "El texto es demasiado largo para este proveedor.",
     "Reduce el texto o divide la operación."},
    {500, 599, ErrorCode::PROVIDER_ERROR, true, "El proveedor de IA no está disponible en este momento.",
     "Vuelve a intentarlo en unos minutos o sigue sin conexión."},
    {0, 999, ErrorCode::PROVIDER_ERROR, false, "El proveedor de IA ha rechazado la petición.",
     "Revisa el modelo configurado. Si el problema continúa, sigue sin conexión."},
};

}

AppError Service::failure(AppError error) const
{
    if (error.code == ErrorCode::TIMEOUT)
        error.recovery =
            "Sube el «Tiempo máximo de espera» en Ajustes › Otros proveedores, o pídelo con un texto más "
            "corto.";
    return error;
}

const Service& service_of(const Provider& provider)
{
    // Asked first, because a relay is spoken to in its own protocol whatever kind the provider
    // has.
    if (provider.is_relay())
        return relay_service();
    return provider.kind == AiProviderKind::ANTHROPIC ? anthropic() : chat_completions(provider.kind);
}

std::uint32_t output_limit(const Question& question)
{
    constexpr std::uint32_t LEAST = 256;
    // Raising the provider's limit to LEAST keeps the bounds in order, which std::clamp requires.
    // A request for 2000 becomes 1024 with a limit of 1024, and 256 with a limit of 100.
    const std::uint32_t most = std::max(question.provider.max_output_tokens, LEAST);
    return std::clamp(question.request.max_output_tokens, LEAST, most);
}

Json json_or_null(const EgressResponse& response)
{
    // The body of a failed reply needn't be JSON, and the status alone still makes a useful error.
    try {
        return response.json();
    } catch (const AppError&) {
        return {};
    }
}

// The table must have a line for each status passed in, as the result of the search is used
// unchecked.
AppError error_from(std::span<const HttpError> table, int status, std::string detail)
{
    const auto line = std::ranges::find_if(table, [&](const HttpError& entry) {
        return status >= entry.first_status && status <= entry.last_status;
    });
    AppError error = AppError(line->code, std::string(line->message))
                         .with_detail(std::move(detail))
                         .with_recovery(std::string(line->recovery));
    error.retryable = line->retryable;
    return error;
}

AppError provider_refusal(std::string_view name, const EgressResponse& response)
{
    constexpr std::size_t LONGEST_TYPE = 60;
    const Json reply = json_or_null(response);
    std::string type = "desconocido";
    // The first place that exists ends the search. If it holds no text, the type stays
    // "desconocido".
    for (const std::string_view place : {"/error/type", "/type", "/error/code"}) {
        if (!member_at(reply, place))
            continue;
        type = text_at(reply, place).value_or(type);
        break;
    }
    return error_from(
        PROVIDER_ERRORS, response.status,
        fmt::format("{}: HTTP {} ({})", name, response.status, text::first_characters(type, LONGEST_TYPE)));
}

}
