#include "core/methods.h"

#include "core/context.h"
#include "core/settings.h"

namespace vellamor
{

namespace
{

struct KeyArg {
    std::string key;
};
RECORD(KeyArg, key)

struct SettingSetArgs {
    std::string key;
    Json value;
};
RECORD(SettingSetArgs, key, value)

// The page keeps its preferences beside the settings of the program, which are none of its business.
const std::string& page_key(const std::string& key)
{
    if (!key.starts_with("ui.") || key.size() > 120)
        throw AppError::invalid_input(
            "Solo se pueden leer o escribir preferencias de interfaz (prefijo «ui.»).");
    return key;
}

void register_settings(Router& router)
{
    router.add("settings.get", [](AppContext& context, const KeyArg& args) {
        return settings::get_raw(context.database, page_key(args.key)).value_or(Json());
    });
    router.add("settings.set", [](AppContext& context, const SettingSetArgs& args) {
        settings::set_raw(context.database, page_key(args.key), to_sorted_json(args.value));
    });
}

}

void register_core(AppContext&, Router& router)
{
    register_settings(router);
}

}
