#include "media/assistant/methods.h"

#include "media/assistant/apply.h"
#include "media/assistant/runs.h"

namespace vellamor::media
{

void register_assistant_methods(Router& router)
{
    router.add("media.assistant_prepare", prepare_assistant);
    router.add("media.assistant_run", run_assistant);
    router.add("media.assistant_offline", run_assistant_offline);
    router.add("media.assistant_apply", apply_proposals);
}

}
