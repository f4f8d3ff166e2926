#include "editorial/scripts/scripts.h"

#include "core/store/history.h"
#include "core/store/members.h"
#include "core/text.h"
#include "core/time.h"
#include "domain/merge.h"
#include "domain/records/projects.h"
#include "domain/scripts.h"
#include "editorial/language/audiences.h"

#include <fmt/format.h>

#include <algorithm>
#include <map>

namespace vellamor::editorial
{

namespace
{

// Whether more words go at once than somebody deletes on the way.
bool is_much_lost(const std::vector<Scene>& before, const std::vector<Scene>& now)
{
    constexpr std::size_t MUCH = 50;
    std::map<std::string_view, std::string_view> blocks;
    for (const Scene& scene : now)
        for (const ScriptBlock& block : scene.blocks)
            blocks.emplace(block.id, block.text);
    std::map<std::string_view, std::int64_t> lost;
    for (const Scene& scene : before)
        for (const ScriptBlock& block : scene.blocks) {
            const auto same = blocks.find(block.id);
            // Most blocks of a long text are as they were.
            if (same != blocks.end() && same->second == block.text) {
                blocks.erase(same);
                continue;
            }
            for (const std::string_view word : text::split_white_space(block.text))
                ++lost[word];
        }
    for (const auto& [id, text] : blocks)
        for (const std::string_view word : text::split_white_space(text))
            --lost[word];
    std::int64_t count = 0;
    for (const auto& [word, times] : lost)
        count += std::max<std::int64_t>(times, 0);
    return count > static_cast<std::int64_t>(MUCH);
}

// What a save leaves as it was.
struct ScriptOrigin {
    ScriptStatus status{};
    std::string created_at;
    std::string updated_at;
    std::uint32_t version = 1;
    std::optional<std::string> variant_of;
    std::optional<std::string> project_id;
};
RECORD(ScriptOrigin, status, created_at, updated_at, version, variant_of, project_id)

// Whoever wrote on an older text takes nothing back that others have written since. What can't be put
// together stays as a version.
Script with_newer_changes(Transaction& transaction, const Script& mine, const std::string& newest)
{
    if (mine.updated_at.empty() || mine.updated_at == newest)
        return mine;
    // How it looks is one long text, in which two who write at once have always changed something.
    const auto words_of = [](Script script) {
        script.editor_state.reset();
        return script;
    };
    const auto base = store::replaced_state<Script>(transaction, mine.id, mine.updated_at);
    Script joined = join_changes(transaction, store::kind_of<Script>(), mine.id,
                                 base ? std::optional(words_of(*base)) : std::nullopt, words_of(mine),
                                 words_of(store::get<Script>(transaction, mine.id)));
    joined.editor_state = mine.editor_state;
    return joined;
}

}

Script save_script(AppContext& context, Transaction& transaction, Script script)
{
    const auto origin = store::get_members<Script, ScriptOrigin>(transaction, script.id);
    if (origin.status == ScriptStatus::ARCHIVED && script.status == ScriptStatus::ARCHIVED)
        throw AppError::conflict("El guion está archivado. Restáuralo para editarlo.");
    script = with_newer_changes(transaction, script, origin.updated_at);
    script.created_at = origin.created_at;
    script.version = origin.version;
    script.variant_of = origin.variant_of;
    script.updated_at = now_rfc3339();
    // With a project that has gone into the trash since it was chosen, the script would be out of sight.
    if (script.project_id && !store::find<Project>(transaction, *script.project_id))
        script.project_id = origin.project_id;
    scripts::apply_rules(transaction, script);

    const bool is_approved =
        origin.status == ScriptStatus::APPROVED && script.status == ScriptStatus::APPROVED;
    const auto replaced = store::get_members<Script, scripts::Wording>(transaction, script.id);
    const bool is_changed = !scripts::same_wording(replaced, {script.title, script.scenes});
    if (is_changed && is_approved)
        script.status = ScriptStatus::DRAFT;
    // What has stood for a while is kept whatever changes: afterwards nobody could tell how long it stood.
    if (scripts::has_stood(origin.updated_at) ||
        (is_changed && (store::is_version_due(transaction, store::kind_of<Script>(), script.id) ||
                        is_much_lost(replaced.scenes, script.scenes))))
        scripts::keep_text(transaction, script.id, "Autoguardado");
    store::remember_replaced(transaction, store::kind_of<Script>(), script.id,
                             store::KnownState{origin.updated_at, {}});
    store::save(context, transaction, script);
    return script;
}

bool delete_script(AppContext& context, Transaction& transaction, const std::string& id)
{
    if (store::get<Script>(transaction, id).status != ScriptStatus::ARCHIVED)
        throw AppError::conflict("Archiva el guion antes de eliminarlo.")
            .with_recovery("Archivar es reversible; eliminar no.");
    return store::remove<Script>(context, transaction, id);
}

Script set_script_status(AppContext& context, const ScriptStatusArgs& args)
{
    return context.database.write([&](Transaction& transaction) {
        scripts::keep_text(transaction, args.id,
                           args.status == ScriptStatus::APPROVED ? "Texto aprobado" : "Autoguardado");
        store::remember_replaced(transaction, store::kind_of<Script>(), args.id);
        return store::update<Script>(context, transaction, args.id, [&](Script& script) {
            if (args.status == ScriptStatus::APPROVED && script.word_count == 0)
                throw AppError::invalid_input("No se puede aprobar un guion vacío.");
            script.status = args.status;
            script.updated_at = now_rfc3339();
        });
    });
}

Script duplicate_script(AppContext& context, const ScriptDuplicateArgs& args)
{
    return context.database.write([&](Transaction& transaction) {
        Script copy = scripts::copy_of(store::get<Script>(transaction, args.id));
        if (args.audience) {
            // A variant of a variant is one of the first script.
            copy.variant_of = copy.variant_of.value_or(args.id);
            copy.audience = *args.audience;
            copy.title += fmt::format(" — {}", audience_name(*args.audience));
        } else {
            copy.variant_of.reset();
            copy.title += " (copia)";
        }
        return scripts::add(context, transaction, std::move(copy), "Creación (duplicado)",
                            {.script_id = args.id});
    });
}

}
