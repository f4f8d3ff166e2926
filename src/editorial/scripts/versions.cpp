#include "editorial/scripts/versions.h"

#include "core/context.h"
#include "core/records/arguments.h"
#include "core/router.h"
#include "core/store/history.h"
#include "core/text.h"
#include "core/time.h"
#include "domain/scripts.h"
#include "editorial/scripts/differences.h"

#include <fmt/format.h>

namespace vellamor::editorial
{

namespace
{

constexpr std::string_view TYPE = "script";

struct ScriptSnapshotArgs {
    std::string id;
    std::string summary;
};
RECORD(ScriptSnapshotArgs, id, DEFAULTED(summary))

struct ScriptVersionArgs {
    std::string id;
    std::uint32_t version = 0;
};
RECORD(ScriptVersionArgs, id, version)

struct ScriptDiffArgs {
    std::string id;
    std::uint32_t from_version = 0;
    std::optional<std::uint32_t> to_version;
};
RECORD(ScriptDiffArgs, id, from_version, to_version)

ScriptDiff compare(AppContext& context, const ScriptDiffArgs& args)
{
    const auto version = [&](std::uint32_t number) {
        return store::history_version<Script>(context.database, TYPE, args.id, number);
    };
    const auto label = [](std::uint32_t number) { return fmt::format("Entrada {}", number); };
    const Script older = version(args.from_version);
    ScriptDiff difference = args.to_version
                                ? differences(older, version(*args.to_version))
                                : differences(older, store::get<Script>(context.database, args.id));
    difference.from_label = label(args.from_version);
    difference.to_label = args.to_version ? label(*args.to_version) : "Actual";
    return difference;
}

}

Script snapshot(AppContext& context, const std::string& id, std::string_view summary)
{
    return context.database.write([&](Transaction& transaction) {
        store::remember_replaced(transaction, store::kind_of<Script>(), id);
        const Script script = store::update<Script>(context, transaction, id, [](Script& changed) {
            ++changed.version;
            changed.updated_at = now_rfc3339();
        });
        const std::string_view words = text::trim(summary);
        store::keep_version<Script>(transaction, id, words.empty() ? "Versión guardada" : words);
        return script;
    });
}

Script restore_version(AppContext& context, const std::string& id, std::uint32_t version)
{
    return context.database.write([&](Transaction& transaction) {
        const Script current = store::get<Script>(transaction, id);
        Script restored = store::history_version<Script>(transaction, TYPE, id, version);
        store::keep_version<Script>(transaction, id,
                                    fmt::format("Antes de restaurar la versión {}", version));
        store::remember_replaced(transaction, store::kind_of<Script>(), id);
        restored.id = current.id;
        restored.created_at = current.created_at;
        restored.version = current.version + 1;
        restored.status = ScriptStatus::DRAFT;
        restored.updated_at = now_rfc3339();
        scripts::apply_rules(transaction, restored);
        store::save(context, transaction, restored);
        store::keep_version<Script>(transaction, id, fmt::format("Restaurada la versión {}", version));
        return restored;
    });
}

void register_versions(Router& router)
{
    router.add("editorial.script_snapshot", [](AppContext& context, const ScriptSnapshotArgs& args) {
        return snapshot(context, args.id, args.summary);
    });
    router.add("editorial.script_version_get", [](AppContext& context, const ScriptVersionArgs& args) {
        return store::history_version<Script>(context.database, TYPE, args.id, args.version);
    });
    router.add("editorial.script_restore", [](AppContext& context, const ScriptVersionArgs& args) {
        return restore_version(context, args.id, args.version);
    });
    router.add("editorial.script_diff", compare);
}

}
