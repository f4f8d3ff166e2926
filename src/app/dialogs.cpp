#include "app/dialogs.h"

#include "core/context.h"

namespace vellamor::app
{

namespace
{

struct PickFileArgs {
    std::vector<std::string> extensions;
};
RECORD(PickFileArgs, DEFAULTED(extensions))

std::optional<std::string> authorize_choice(AppContext& context, const ChooseFile& choose,
                                            const FileChoice& choice)
{
    const auto path = choose(choice);
    return path ? std::optional(context.authorize_for_good(*path)) : std::nullopt;
}

}

void register_dialogs(Router& router, ChooseFile choose)
{
    router.add("dialog.pick_directory", [choose](AppContext& context) {
        return authorize_choice(context, choose, {.is_folder = true});
    });
    router.add("dialog.pick_file", [choose](AppContext& context, const PickFileArgs& args) {
        return authorize_choice(context, choose, {.extensions = args.extensions});
    });
}

}
