#include "ai/component.h"

#include "ai/catalogue.h"
#include "ai/connection.h"
#include "ai/gateway.h"
#include "ai/permissions.h"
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
            "Vellamor genera y revisa texto con servicios en la nube a través de Vellamor Cloud. Antes de "
            "cada envío se comprueba si el texto parece contener datos de pacientes. Configuración avanzada: "
            "Anthropic (probado con clave propia), Mistral y compatible con OpenAI (no probados contra el "
            "servicio real). El servicio Vellamor Cloud aún no se ha probado desplegado. Las claves se "
            "guardan en {}.",
            place_of_keys(secrets)),
        .implementation = "Vellamor Cloud, pasarela con aviso de datos de pacientes y cortafuegos de salida",
    }};
}

void add_provider_methods(Router& router, const std::shared_ptr<Keys>& keys)
{
    router.add("ai.providers", [keys](AppContext& context) { return provider_entries(context, *keys); });
    router.add("ai.provider_defaults",
               [](AppContext&, const KindArg& args) { return provider_defaults(args.kind); });
    router.add("ai.provider_save", [keys](AppContext& context, const ProviderSaveArgs& args) {
        return save_provider(context, *keys, args);
    });
    router.add("ai.provider_delete", [keys](AppContext& context, const ProviderIdArg& args) {
        delete_provider(context, *keys, args.provider_id);
    });
    router.add("ai.key_set",
               [keys](AppContext& context, const KeySetArgs& args) { return set_key(context, *keys, args); });
    router.add("ai.key_delete", [keys](AppContext& context, const ProviderIdArg& args) {
        return delete_key(context, *keys, args.provider_id);
    });
    router.add("ai.task_routing", [keys](AppContext& context) { return task_routing(context, *keys); });
    router.add("ai.task_assign", [keys](AppContext& context, const TaskAssignArgs& args) {
        return assign_task(context, *keys, args);
    });
}

void add_permission_methods(Router& router, const std::shared_ptr<Keys>& keys,
                            const std::shared_ptr<PendingRequests>& pending)
{
    router.add("ai.authorize", [=](AppContext& context, const AuthorizeArgs& args) {
        return authorize(context, *keys, *pending, args);
    });
    router.add("ai.pending_refresh", [=](AppContext& context, const TokenArg& args) {
        return refresh(context, *keys, *pending, args.token);
    });
    router.add("ai.pending_redact", [=](AppContext& context, const TokenArg& args) {
        return redact(context, *keys, *pending, args.token);
    });
    router.add("ai.pending_override", [=](AppContext& context, const TokenArg& args) {
        return override_findings(context, *keys, *pending, args.token);
    });
    router.add("ai.consents",
               [](AppContext& context, const ConsentsArgs& args) { return list_consents(context, args); });
    router.add("ai.consent_revoke",
               [](AppContext& context, const ConsentIdArg& args) { revoke_consent(context, args.id); });
}

}

namespace
{

// A restored provider may be another service than the one whose key is kept under its name.
class KeyGuard final : public RestoreListener
{
public:
    KeyGuard(AppContext& context, std::shared_ptr<Keys> keys) : context(context), keys(std::move(keys)) {}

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

    add_provider_methods(router, keys);
    add_permission_methods(router, keys, pending);
    router.add("ai.pending_cancel",
               [gateway](AppContext&, const TokenArg& args) { gateway->cancel(args.token); });
    router.add("ai.test_prepare", [gateway](AppContext& context, const ProviderIdArg& args) {
        return prepare_connection_test(context, *gateway, args.provider_id);
    });
    router.add("ai.test_run", [gateway](AppContext&, const TokenArg& args) {
        return test_connection(*gateway, args.token);
    });
}

}
