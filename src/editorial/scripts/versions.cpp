#include "editorial/scripts/versions.h"

#include "core/store/history.h"
#include "core/text.h"
#include "core/time.h"
#include "domain/scripts.h"

#include <fmt/format.h>

namespace vellamor::editorial
{

namespace
{

constexpr std::string_view TYPE = "script";

}

Script snapshot(AppContext& context, Transaction& transaction, const std::string& id,
                std::string_view summary)
{
    store::remember_replaced(transaction, store::kind_of<Script>(), id);
    const Script script = store::update<Script>(context, transaction, id, [](Script& changed) {
        ++changed.version;
        changed.updated_at = now_rfc3339();
    });
    const std::string_view words = text::trim(summary);
    store::keep_version<Script>(transaction, id, words.empty() ? "Versión guardada" : words);
    return script;
}

Script restore_version(AppContext& context, Transaction& transaction, const std::string& id,
                       std::uint32_t version)
{
    const Script current = store::get<Script>(transaction, id);
    Script restored = store::history_version<Script>(transaction, TYPE, id, version);
    store::keep_version<Script>(transaction, id, fmt::format("Antes de restaurar la versión {}", version));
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
}

ScriptDiff compare_versions(AppContext& context, const ScriptDiffArgs& args)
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
