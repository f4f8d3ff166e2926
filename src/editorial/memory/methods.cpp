#include "editorial/memory/methods.h"

#include "editorial/memory/memory.h"

namespace vellamor::editorial
{

namespace
{

struct EditorialMemoryResetArgs {
    bool only_learned = false;
};
RECORD(EditorialMemoryResetArgs, DEFAULTED(only_learned))

}

void register_memory_methods(Router& router)
{
    router.add("editorial.memory_state", memory_state);
    router.add("editorial.memory_save", save_memory);
    router.add("editorial.memory_feedback", learn);
    router.add("editorial.memory_delete",
               [](AppContext& context, const IdArg& args) { forget(context, args.id); });
    router.add("editorial.memory_reset", [](AppContext& context, const EditorialMemoryResetArgs& args) {
        return forget_all(context, args.only_learned);
    });
    router.add("editorial.memory_set_enabled", [](AppContext& context, const EnabledArg& args) {
        return switch_memory(context, args.enabled);
    });
}

}
