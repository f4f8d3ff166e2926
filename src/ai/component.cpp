#include "ai/component.h"

#include "core/records/ai.h"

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

}

void register_component(AppContext&, Router& router)
{
    announce<std::vector<ProviderEntry>, NoArgs>(router, "ai.providers");
    announce<ProviderDefaults, KindArg>(router, "ai.provider_defaults");
    announce<ProviderEntry, ProviderSaveArgs>(router, "ai.provider_save");
    announce<void, ProviderIdArg>(router, "ai.provider_delete");
    announce<ProviderEntry, KeySetArgs>(router, "ai.key_set");
    announce<ProviderEntry, ProviderIdArg>(router, "ai.key_delete");
    announce<std::vector<TaskRoute>, NoArgs>(router, "ai.task_routing");
    announce<std::vector<TaskRoute>, TaskAssignArgs>(router, "ai.task_assign");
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
