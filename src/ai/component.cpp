#include "ai/component.h"

#include "ai/catalogue.h"
#include "ai/providers.h"
#include "core/platform.h"

#include <fmt/format.h>

namespace vellamor::ai
{

namespace
{

template <class Result, class Arguments>
void announce(Router& router, std::string name)
{
    router.add(std::move(name), [](AppContext&, const Arguments&) -> Result {
        throw AppError(ErrorCode::UNSUPPORTED, "Los servicios de IA todavía no están disponibles.");
    });
}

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

}

void register_component(AppContext& context, Router& router)
{
    const auto keys = std::make_shared<Keys>(context);
    context.run_in_background(
        [keys](AppContext&, const std::stop_token& stop) { keys->follow_keychain(stop); });
    seed_providers(context);
    allow_provider_hosts(context);
    platform::register_capabilities(context, [secrets = context.secrets] { return capabilities(*secrets); });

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

    announce<ConsentDecision, AuthorizeArgs>(router, "ai.authorize");
    announce<void, TokenArg>(router, "ai.pending_cancel");
    announce<PendingAiRequest, TokenArg>(router, "ai.pending_refresh");
    announce<PendingAiRequest, TokenArg>(router, "ai.pending_redact");
    announce<PendingAiRequest, TokenArg>(router, "ai.pending_override");
    announce<std::vector<ConsentDecision>, ConsentsArgs>(router, "ai.consents");
    announce<void, ConsentIdArg>(router, "ai.consent_revoke");
    announce<PendingAiRequest, ProviderIdArg>(router, "ai.test_prepare");
    announce<ProviderTestResult, TokenArg>(router, "ai.test_run");
}

}
