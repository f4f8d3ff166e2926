#include "core/relay.h"

#include "core/error.h"
#include "core/records/ai.h"
#include "core/version.h"

namespace vellamor::relay
{

std::string address(Queries& database)
{
    const auto stored = database.query_first<std::string>("SELECT base_url FROM ai_providers WHERE id = ?",
                                                          CLOUD_PROVIDER_ID);
    if (!stored)
        throw AppError::not_found("Vellamor Cloud");
    return *stored;
}

std::string credential(AppContext& context, const Patience& patience)
{
    const auto key = context.secrets->get(provider_key_name(CLOUD_PROVIDER_ID), patience);
    if (!key || key->empty())
        throw AppError(ErrorCode::PERMISSION_DENIED, "Falta la clave de Vellamor Cloud.")
            .with_recovery("Añádela en Ajustes › Vellamor Cloud. Se guarda en el llavero del sistema.");
    return *key;
}

Headers headers(std::string_view credential)
{
    return {{"authorization", "Bearer " + std::string(credential)},
            {"x-vellamor-app", std::string(APP_VERSION)}};
}

}
