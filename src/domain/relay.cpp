#include "domain/relay.h"

#include "core/error.h"
#include "core/text.h"
#include "core/url.h"
#include "core/version.h"
#include "domain/records/ai.h"

namespace vellamor::relay
{

namespace
{

std::string configured_address(AppContext& context)
{
    const auto stored = context.database.query_first<std::string>(
        "SELECT base_url FROM ai_providers WHERE id = ?", CLOUD_PROVIDER_ID);
    return stored && !text::trim(*stored).empty() ? *stored : context.egress.relay_address();
}

url::Address read_address(std::string_view text)
{
    const auto address = url::parse(text::trim(text));
    if (!address || address->has_credentials || address->query || address->fragment ||
        !(address->scheme == "https" || (address->scheme == "http" && url::is_this_machine(address->host))))
        throw AppError::invalid_input("La dirección del servicio Vellamor Cloud no es válida.")
            .with_recovery("Debe ser una dirección https:// sin usuario ni contraseña.");
    return *address;
}

}

std::string address(AppContext& context)
{
    std::string text = read_address(configured_address(context)).text();
    while (text.ends_with('/'))
        text.pop_back();
    return text;
}

std::string host(AppContext& context)
try {
    return read_address(configured_address(context)).host;

} catch (const AppError&) {
    // Whoever sends something there is told what is wrong.
    const auto usual = url::parse(context.egress.relay_address());
    return usual ? usual->host : "";
}

std::string credential(AppContext& context, const Patience& patience)
{
    const auto key = context.secrets->get(provider_key_name(CLOUD_PROVIDER_ID), patience);
    if (!key || key->empty())
        throw AppError(ErrorCode::PERMISSION_DENIED, "Falta la clave de Vellamor Cloud.")
            .with_recovery("Añádela en Ajustes › Vellamor Cloud.");
    return *key;
}

Headers headers(std::string_view credential)
{
    return {{"authorization", "Bearer " + std::string(credential)},
            {"x-vellamor-app", std::string(APP_VERSION)}};
}

}
