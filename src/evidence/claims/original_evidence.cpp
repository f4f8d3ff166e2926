/*
 * Gathers what the sentences of a script or recording rest on, so that another text with the same
 * words can look it up. Claims and statements go into one map, keyed by words_of, and find builds
 * its key in the same way. The order of adding decides who wins: claims go in before statements,
 * and those of a recording before those of its scripts.
 */
#include "evidence/claims/original_evidence.h"

#include "core/store/store.h"
#include "domain/pieces.h"
#include "evidence/claims/decisions.h"
#include "evidence/claims/scopes.h"
#include "evidence/claims/sentences.h"

#include <algorithm>

namespace vellamor::evidence
{

static std::string words_of(std::string_view sentence)
{
    std::string words(sentence);
    // Quotation marks go first, or the full stop in «Duerme más.» would stay hidden behind the
    // last one. They can be several bytes long, hence mark.size().
    for (const std::string_view mark : {"«", "»", "“", "”", "\""})
        for (std::size_t place = 0; (place = words.find(mark, place)) != words.npos;)
            words.erase(place, mark.size());
    words = sentence_key(words);
    if (words.ends_with('.'))
        words.pop_back();
    return words;
}

void OriginalEvidence::add(const Claim& claim, std::set<std::string> removed)
{
    Entry& entry = entries[words_of(claim.text)];
    // An entry without links is still open to a later claim; one with links stays as it is.
    if (entry.links.empty())
        entry = {claim.kind, claim.links, std::move(removed)};
}

void OriginalEvidence::add(const Statement& statement)
{
    const auto [place, is_new] = entries.try_emplace(words_of(statement.text));
    // An existing entry is left alone even without links, so a claim with no source isn't given
    // one by its paragraph.
    if (is_new)
        for (const std::string& id : statement.source_ids)
            place->second.links.push_back(
                {.source_id = id, .evidence_span_id = {}, .relation = statement.cited_as});
}

void OriginalEvidence::add_script(Queries& database, const std::string& script_id)
{
    const auto script = store::find<Script>(database, script_id);
    if (!script)
        return;
    for (const Claim& claim : claims_of_script(database, script_id))
        add(claim, removed_links(database, claim.id));
    for (const Statement& statement : written_statements(*script))
        add(statement);
}

void OriginalEvidence::add_recording(Queries& database, const std::string& session_id)
{
    for (const Claim& claim : store::list_by<Claim>(database, "session_id", session_id))
        add(claim, removed_links(database, claim.id));
    for (const ContentPiece& piece : store::list_by<ContentPiece>(database, "session_id", session_id))
        if (piece.script_id && pieces::is_video(piece.kind))
            add_script(database, *piece.script_id);
}

const OriginalEvidence::Entry* OriginalEvidence::find(std::string_view sentence) const
{
    // The pointer leads into the map, and a later add may change what it shows.
    const auto found = entries.find(words_of(sentence));
    return found == entries.end() ? nullptr : &found->second;
}

bool OriginalEvidence::has_links() const
{
    return std::ranges::any_of(entries, [](const auto& entry) { return !entry.second.links.empty(); });
}

}
