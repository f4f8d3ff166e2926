#include "ai/component.h"

#include "ai/catalogue.h"
#include "ai/gateway.h"
#include "ai/methods.h"
#include "core/platform.h"
#include "domain/services/restore_listener.h"

#include <fmt/format.h>

namespace vellamor::ai
{

namespace
{

std::string_view place_of_keys(const SecretStore& secrets)
{
    if (secrets.backend_id() == "os-keychain")
        return "el llavero del sistema operativo";
    if (secrets.backend_id() == "memory")
        return "memoria (modo de desarrollo: se pierden al cerrar)";
    return "un almacén de secretos no identificado";
}

std::vector<Capability> capabilities(const SecretStore& secrets)
{
    return {{
        .id = "ai.remote",
        .label = "IA de texto en la nube (Vellamor Cloud)",
        .availability = Availability::AVAILABLE,
        .note = fmt::format(
            "Vellamor redacta y revisa textos contigo a través de Vellamor Cloud, que aún no se ha probado "
            "en funcionamiento. Antes de cada envío se comprueba si el texto parece contener datos de "
            "pacientes. Con una clave propia puedes usar también Anthropic (probado), Mistral u otro "
            "servicio compatible con OpenAI (sin probar). Las claves se guardan en {}.",
            place_of_keys(secrets)),
        .implementation = "Vellamor Cloud, pasarela con aviso de datos de pacientes y cortafuegos de salida",
    }};
}

// A restored provider may be another service than the one whose key is kept under its name.
class KeyGuard final : public RestoreListener
{
public:
    KeyGuard(AppContext& context, std::shared_ptr<Keys> keys) : context(context), keys(std::move(keys)) {}

    void keep_what_is_here(Transaction& library) override { keep_known_providers(context, library); }

    void before_restore(Queries& library) override { forget_keys_of_other_hosts(context, *keys, library); }

private:
    AppContext& context;
    const std::shared_ptr<Keys> keys;
};

}

void register_component(AppContext& context, Router& router)
{
    const auto keys = std::make_shared<Keys>(context);
    context.services.provide<RestoreListener>(std::make_shared<KeyGuard>(context, keys));
    const auto pending = std::make_shared<PendingRequests>();
    const auto gateway = std::make_shared<Gateway>(context, keys, pending);
    context.services.provide<AiGateway>(gateway);
    context.run_in_background(
        [keys](AppContext&, const std::stop_token& stop) { keys->follow_keychain(stop); });
    context.run_in_background(
        [gateway](AppContext&, const std::stop_token& stop) { gateway->forget_requests_in_time(stop); });
    context.with_stored_data([&context] {
        seed_providers(context);
        allow_provider_hosts(context);
    });
    platform::register_capabilities(context, [secrets = context.secrets] { return capabilities(*secrets); });

    register_methods(router, keys, pending, gateway);
}

}
