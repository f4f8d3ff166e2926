#include "media/assistant/methods.h"

#include "core/store/store.h"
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
    router.add("media.assistant_offline", run_assistant_offline);
    router.add("media.assistant_apply", apply_proposals);
    router.add("media.assistant_screen_map", [](AppContext& context, const EdlIdArg& args) {
        return screen_map(context, store::get<EditDecisionList>(context, args.edl_id));
    });
}

}
