#include "domain/scripts.h"

#include "core/context.h"
#include "core/id.h"
#include "core/store/history.h"
#include "core/store/members.h"
#include "core/text.h"
#include "core/time.h"
#include "domain/projects.h"
#include "domain/records/kinds.h"
#include "domain/records/lines.h"
#include "domain/records/profiles.h"
#include "domain/spanish/prose.h"

#include <spdlog/spdlog.h>

#include <algorithm>
#include <set>

namespace vellamor::scripts
{

namespace
{

constexpr std::uint16_t USUAL_PACE = 150;
constexpr std::uint16_t SLOWEST_PACE = 80;
constexpr std::uint16_t FASTEST_PACE = 260;

bool is_blank(std::string_view text)
{
    return text::trim(text).empty();
}

void trim(std::string& text)
{
    text = std::string(text::trim(text));
}

// Says whether it had to be replaced.
bool make_unique(std::string& id, std::set<std::string>& seen)
{
    const bool replace = is_blank(id) || seen.contains(id);
    if (replace)
        id = new_id();
    seen.insert(id);
    return replace;
}

}

void normalize_script(Script& script)
{
    if (script.scenes.empty())
        script.scenes.push_back({.id = new_id(), .title = "Escena 1"});
    std::set<std::string> seen;
    for (Scene& scene : script.scenes) {
        make_unique(scene.id, seen);
        trim(scene.title);
        for (ScriptBlock& block : scene.blocks) {
            // Claims were made about the block that bore the id before.
            if (make_unique(block.id, seen))
                block.claim_ids.clear();
            const auto repeated = std::ranges::unique(block.source_ids);
            block.source_ids.erase(repeated.begin(), repeated.end());
            std::erase_if(block.pronunciation,
                          [](const PronunciationHint& hint) { return is_blank(hint.term); });
        }
    }
    trim(script.title);
    if (script.title.empty())
        script.title = "Guion sin título";
}

template <class Access>
static std::uint16_t stored_pace(Access& database)
{
    try {
        const auto profile = store::find<BrandProfile>(database, projects::current_identity(database).id);
        if (profile && profile->voice.pace_wpm >= SLOWEST_PACE)
            return profile->voice.pace_wpm;
    } catch (const AppError& failure) {
        // An estimate is no reason to refuse somebody's text.
        spdlog::warn("no se puede leer el ritmo de lectura: {}", failure.text());
    }
    return USUAL_PACE;
}

std::uint16_t speaking_pace(Transaction& transaction)
{
    return stored_pace(transaction);
}

std::uint16_t speaking_pace(Database& database)
{
    return stored_pace(database);
}

std::uint16_t usable_pace(std::uint16_t pace)
{
    return std::clamp(pace, SLOWEST_PACE, FASTEST_PACE);
}

double speaking_seconds(std::size_t words, std::uint64_t pauses_ms, std::uint16_t pace)
{
    return static_cast<double>(pauses_ms) / 1000 + static_cast<double>(words) * 60 / usable_pace(pace);
}

void estimate_timing(Script& script, std::uint16_t pace)
{
    script.word_count = 0;
    script.estimated_seconds = 0;
    for (Scene& scene : script.scenes) {
        std::size_t words = 0;
        std::uint64_t pauses_ms = 0;
        for (const ScriptBlock& block : scene.blocks) {
            if (block.kind == ScriptBlockKind::NOTE)
                continue;
            words += prose::words(block.text).size();
            pauses_ms += block.pause_ms.value_or(0);
        }
        scene.estimated_seconds = speaking_seconds(words, pauses_ms, pace);
        script.word_count += static_cast<std::uint32_t>(words);
        script.estimated_seconds += scene.estimated_seconds;
    }
}

void apply_rules(Transaction& transaction, Script& script)
{
    normalize_script(script);
    estimate_timing(script, speaking_pace(transaction));
    // Another window may have deleted it since it was chosen.
    if (script.line_id && !store::find<EditorialLine>(transaction, *script.line_id))
        script.line_id.reset();
}

bool same_wording(const Wording& a, const Wording& b)
{
    const auto same_block = [](const ScriptBlock& left, const ScriptBlock& right) {
        return left.id == right.id && left.kind == right.kind && left.text == right.text &&
               left.source_ids == right.source_ids;
    };
    const auto same_scene = [&](const Scene& left, const Scene& right) {
        return left.title == right.title && left.notes == right.notes &&
               std::ranges::equal(left.blocks, right.blocks, same_block);
    };
    return a.title == b.title && std::ranges::equal(a.scenes, b.scenes, same_scene);
}

bool has_stood(std::string_view updated_at)
{
    constexpr std::chrono::seconds A_WHILE{60};
    const auto now = std::chrono::system_clock::now();
    return updated_at <= to_rfc3339(now - A_WHILE) || updated_at > to_rfc3339(now);
}

void keep_text(Transaction& transaction, const std::string& id, std::string_view summary)
{
    const std::string_view type = to_text(EntityKind::SCRIPT);
    const auto newest = store::newest_version(transaction, type, id);
    if (!newest || !same_wording(store::history_version<Wording>(transaction, type, id, newest->version),
                                 store::get_members<Script, Wording>(transaction, id)))
        store::keep_version<Script>(transaction, id, summary);
}

Script copy_of(Script script)
{
    for (Scene& scene : script.scenes) {
        scene.id = new_id();
        for (ScriptBlock& block : scene.blocks) {
            block.id = new_id();
            block.claim_ids.clear();
        }
    }
    script.editor_state.reset();
    return script;
}

Script add(AppContext& context, Transaction& transaction, Script script, std::string_view summary,
           const TextOrigin& origin)
{
    script.id = new_id();
    script.version = 1;
    script.status = ScriptStatus::DRAFT;
    script.created_at = script.updated_at = now_rfc3339();
    estimate_timing(script, speaking_pace(transaction));
    store::save(context, transaction, script);
    store::keep_version<Script>(transaction, script.id, summary);
    if (const auto evidence = context.services.find<SentenceEvidence>();
        evidence && (origin.script_id || origin.session_id))
        evidence->take_over(transaction, origin, script);
    return script;
}

}
