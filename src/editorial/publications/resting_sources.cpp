/*
 * Remembers which cited sources have lost the sentences they backed, as rows of script, source and
 * sentence. settle_resting_sources compares the text before and after an edit: it first drops rows
 * that no longer hold, then adds new ones if the edit did nothing but take paragraphs away.
 * resting_sources checks those rows against the units it is given, and with_references_only takes
 * the ids it finds out of a copy of the units.
 */
#include "editorial/publications/resting_sources.h"

#include "core/store/store.h"
#include "core/text.h"
#include "domain/records/claims.h"
#include "editorial/publications/storage.h"
#include "editorial/publications/units.h"

#include <algorithm>
#include <map>

namespace vellamor::editorial
{

namespace
{

struct BackedSentence {
    std::string script_id;
    std::string source_id;
    std::string sentence;
};
RECORD(BackedSentence, script_id, source_id, sentence)

// By their sources.
std::map<std::string, std::vector<std::string>> lost_sentences(Queries& database,
                                                               const std::string& script_id)
{
    std::map<std::string, std::vector<std::string>> lost;
    for (BackedSentence& row : database.query<BackedSentence>(
             "SELECT script_id, source_id, sentence FROM publication_resting_sources WHERE script_id = ?",
             script_id))
        lost[row.source_id].push_back(std::move(row.sentence));
    return lost;
}

bool has_any(std::string_view text, const std::vector<std::string>& sentences)
{
    return std::ranges::any_of(sentences,
                               [&](const std::string& sentence) { return text.find(sentence) != text.npos; });
}

bool are_paragraphs_deleted(std::string_view before, std::string_view now)
{
    const auto paragraphs = text::split(before, '\n');
    // Shorter in bytes, and with each remaining paragraph found unchanged among the old ones.
    // "A\nB\nC" to "A\nC" passes, to "A\nX" does not, as X is new. Order isn't compared.
    return now.size() < before.size() &&
           std::ranges::all_of(text::split(now, '\n'), [&](std::string_view paragraph) {
               return std::ranges::find(paragraphs, paragraph) != paragraphs.end();
           });
}

}

void wake_source(Transaction& transaction, const std::string& script_id, const std::string& source_id)
{
    transaction.execute("DELETE FROM publication_resting_sources WHERE script_id = ? AND source_id = ?",
                        script_id, source_id);
}

void settle_resting_sources(Transaction& transaction, const std::string& script_id, const Units& before,
                            const Units& now)
{
    const std::string last = joined_text(before);
    const std::string text = joined_text(now);
    const auto cited = cited_ids(now);
    // This comes before the early return below, so a sentence that is back or a citation that was
    // dropped clears its rows after any kind of edit. The rows were read into a map beforehand, so
    // deleting them doesn't disturb the loop.
    for (const auto& [source, sentences] : lost_sentences(transaction, script_id))
        if (has_any(text, sentences) || std::ranges::find(cited, source) == cited.end())
            wake_source(transaction, script_id, source);
    // Whoever writes something else keeps what he cites.
    if (!are_paragraphs_deleted(last, text))
        return;
    // Claims that weren't in the old text are left out, since this edit can't have removed them.
    std::map<std::string, std::vector<std::string>> backed;
    for (const Claim& claim : store::list_by<Claim>(transaction, "script_id", script_id))
        for (const ClaimLink& link : claim.links)
            if (link.relation != EvidenceRelation::CONTEXT && last.find(claim.text) != last.npos)
                backed[link.source_id].push_back(claim.text);
    // One surviving sentence keeps a source awake: if it backs two and one is deleted, nothing is
    // stored.
    for (const auto& [source, sentences] : backed)
        if (!has_any(text, sentences) && std::ranges::find(cited, source) != cited.end())
            for (const std::string& sentence : sentences)
                transaction.execute("INSERT OR IGNORE INTO publication_resting_sources (script_id, "
                                    "source_id, sentence) VALUES (?, ?, ?)",
                                    script_id, source, sentence);
}

std::vector<std::string> resting_sources(Queries& database, const std::string& script_id, const Units& units)
{
    const std::string text = joined_text(units);
    const auto lost = lost_sentences(database, script_id);
    std::vector<std::string> ids = cited_ids(units);
    // The text is searched again here, so a source whose sentence is back counts as a reference
    // even before its rows are settled.
    std::erase_if(ids, [&](const std::string& id) {
        const auto known = lost.find(id);
        return known == lost.end() || has_any(text, known->second);
    });
    return ids;
}

Units with_references_only(Queries& database, const std::string& script_id, Units units)
{
    // Worked out once over all units, because a sentence in one unit keeps the source awake in the
    // others too.
    const auto resting = resting_sources(database, script_id, units);
    for (PublicationUnit& unit : units)
        std::erase_if(unit.source_ids,
                      [&](const std::string& id) { return std::ranges::find(resting, id) != resting.end(); });
    return units;
}

bool cite_again(AppContext& context, const PublicationSourceArgs& args)
{
    return context.database.write([&](Transaction& transaction) {
        wake_source(transaction, open_publication(context, transaction, args.piece_id).script.id,
                    args.source_id);
        return true;
    });
}

}
