#include "app/dialog_methods.h"

#include "core/context.h"

namespace vellamor::app
{

namespace
{

struct PickFileArgs {
    std::vector<std::string> extensions;
};
RECORD(PickFileArgs, DEFAULTED(extensions))

struct ShowFileArgs {
    std::string path;
};
RECORD(ShowFileArgs, path)

struct CopyTextArgs {
    std::string text;
};
RECORD(CopyTextArgs, text)

std::optional<std::string> authorize_choice(AppContext& context, const ChooseFile& choose,
                                            const FileChoice& choice)
{
    const auto path = choose(choice);
    return path ? std::optional(context.authorize_for_good(*path)) : std::nullopt;
}

}

void register_dialogs(Router& router, ChooseFile choose, ShowFile show_file, CopyText copy)
{
    router.add("dialog.pick_directory", [choose](AppContext& context) {
        return authorize_choice(context, choose, {.is_folder = true});
    });
    router.add("dialog.pick_file", [choose](AppContext& context, const PickFileArgs& args) {
        return authorize_choice(context, choose, {.extensions = args.extensions});
    });
    router.add("dialog.show_file", [show_file](AppContext& context, const ShowFileArgs& args) {
        const std::filesystem::path path = context.folders.authorize_path(args.path);
        if (!std::filesystem::exists(path))
            throw AppError(ErrorCode::NOT_FOUND, "El archivo ya no está en su carpeta.");
        if (!show_file(path))
            throw AppError(ErrorCode::UNSUPPORTED, "El escritorio no ha podido abrir la carpeta.")
                .with_recovery("Ábrela tú: " + path.parent_path().string());
    });
    router.add("dialog.copy_text", [copy](AppContext&, const CopyTextArgs& args) {
        copy(args.text);
        return true;
    });
}

}
