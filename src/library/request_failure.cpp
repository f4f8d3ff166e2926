#include "library/request_failure.h"

#include <fmt/format.h>

namespace vellamor::library
{

namespace
{

ProviderOutcome outcome_of(ErrorCode code)
{
    switch (code) {
    case ErrorCode::TIMEOUT:
    case ErrorCode::NETWORK:
    case ErrorCode::OFFLINE:
    case ErrorCode::EGRESS_BLOCKED:
        return ProviderOutcome::OFFLINE;
    case ErrorCode::RATE_LIMITED:
        return ProviderOutcome::RATE_LIMITED;
    default:
        return ProviderOutcome::ERROR;
    }
}

std::string message_of(ProviderOutcome outcome, std::string_view provider, const AppError& failure)
{
    if (outcome == ProviderOutcome::OFFLINE)
        return fmt::format("No se ha podido consultar {}: no hay conexión o el destino no está permitido. "
                           "Esto no significa que no haya novedades.",
                           provider_label(provider));
    if (outcome == ProviderOutcome::ERROR)
        return failure.detail.value_or("").empty() ? failure.message
                                                   : fmt::format("{} ({})", failure.message, *failure.detail);
    if (provider == "openalex")
        return "OpenAlex ha respondido «cuota agotada»: sin clave propia, la cuota diaria se comparte con "
               "todos los usuarios de tu red y se renueva a medianoche (UTC). No significa que no haya "
               "resultados.";
    return fmt::format("{} ha limitado las peticiones por ahora. No significa que no haya resultados.",
                       provider_label(provider));
}

}

std::string_view provider_label(std::string_view provider)
{
    if (provider == "pubmed")
        return "PubMed";
    if (provider == "openalex")
        return "OpenAlex";
    return "Proveedor desconocido";
}

RequestFailure explain_failure(std::string_view provider, const AppError& failure)
{
    const ProviderOutcome outcome = outcome_of(failure.code);
    return {outcome, message_of(outcome, provider, failure)};
}

}
