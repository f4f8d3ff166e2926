#include "ai/methods.h"

#include "ai/catalogue.h"
#include "ai/connection.h"
#include "ai/permissions.h"

namespace vellamor::ai
{

void register_methods(Router& router, const std::shared_ptr<Keys>& keys,
                      const std::shared_ptr<PendingRequests>& pending,
                      const std::shared_ptr<Gateway>& gateway)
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
