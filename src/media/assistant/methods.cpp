#include "media/assistant/methods.h"

#include "core/store/store.h"
#include "domain/services/ai_gateway.h"
#include "media/assistant/apply.h"
#include "media/assistant/runs.h"
#include "media/assistant/screen_map.h"

namespace vellamor::media
{

void register_assistant_methods(AppContext& context, Router& router)
{
    remember_screens(context);
    router.add("media.assistant_prepare", prepare_assistant);
    router.add("media.assistant_run", run_assistant);
    router.add("media.assistant_cancel", [](AppContext& context, const TokenArg& args) {
        const auto gateway = context.services.find<AiGateway>();
        return AssistantCancelResult{.in_flight = gateway && gateway->cancel(args.token)};
    });
    router.add("media.assistant_offline", run_assistant_offline);
    router.add("media.assistant_apply", apply_proposals);
    router.add("media.assistant_screen_map", [](AppContext& context, const EdlIdArg& args) {
        return screen_map(context, store::get<EditDecisionList>(context, args.edl_id));
    });
}

}
