/*
 * Writes sources as references, and works out which sources a script rests on and whether that
 * support has been confirmed or withdrawn. The references are built from a record alone and
 * shortened in steps until they fit. The rest joins the ids named in the blocks with the links of
 * the claims on those blocks. Claims that belong to a piece made from the script are left out
 * throughout, and of the links only those that support, at least in part, count.
 */
#include "editorial/documents/references.h"

#include "core/text.h"

#include <fmt/format.h>

#include <algorithm>
#include <map>

namespace vellamor::editorial
{

namespace
{

std::string in_one_line(const SourceRecord& source, std::string_view title, bool has_journal)
{
    std::vector<std::string> parts;
    if (!source.authors.empty() && !source.authors[0].family.empty())
        parts.push_back(source.authors[0].family + (source.authors.size() > 1 ? " et al." : ""));
    parts.emplace_back(title);
    if (source.journal && has_journal)
        parts.push_back(*source.journal);
    if (source.year)
        parts.push_back(std::to_string(*source.year));
    // A DOI goes before a PMID, and the address is used when there is neither.
    parts.push_back(source.doi    ? "doi:" + *source.doi
                    : source.pmid ? "PMID " + *source.pmid
                                  : source.canonical_url);

    std::vector<std::string_view> clean;
    for (const std::string& part : parts) {
        std::string_view text = text::trim(part);
        // Closing dots go because the join brings its own: "Ruiz et al." becomes "Ruiz et al" and
        // then "Ruiz et al. Gripe en mayores". A part that is empty or only dots vanishes, which
        // is how a title is left out.
        text = text.substr(0, text.find_last_not_of('.') + 1);
        if (!text.empty())
            clean.push_back(text);
    }
    return text::join(clean, ". ");
}

}

std::string format_reference(const SourceRecord& source, std::size_t longest)
{
    std::string reference = in_one_line(source, source.title, true);
    // Looks at the reference as it is at each call, so the same test serves the shortened form.
    const auto is_too_long = [&] { return longest > 0 && text::length(reference) > longest; };
    if (!is_too_long())
        return reference;
    std::string title;
    if (source.authors.empty()) {
        // Nothing else tells what it is.
        const std::size_t rest = text::length(in_one_line(source, "", false)) + text::length(". …");
        title = fmt::format("{}…", text::first_characters(source.title, longest - std::min(rest, longest)));
    }
    reference = in_one_line(source, title, !source.authors.empty());
    // The last form is returned unmeasured, so a caller with a hard limit may still get a longer
    // one.
    return is_too_long() ? in_one_line(source, title, false) : reference;
}

std::size_t reference_room(std::size_t limit)
{
    constexpr std::size_t HEADING_AND_NUMBERS = 24;
    // 280 leaves 256. A limit of 24 or less is returned as it is: the subtraction would wrap, or
    // give a 0 that format_reference takes for no limit.
    return limit > HEADING_AND_NUMBERS ? limit - HEADING_AND_NUMBERS : limit;
}

std::vector<SourceRecord> cited_sources(Queries& database, const Script& script)
{
    std::vector<std::string> ids;
    for (const Scene& scene : script.scenes)
        for (const ScriptBlock& block : scene.blocks)
            for (const std::string& id : block.source_ids)
                if (std::ranges::find(ids, id) == ids.end())
                    ids.push_back(id);
    std::vector<SourceRecord> sources;
    for (const std::string& id : ids)
        if (auto source = store::find<SourceRecord>(database, id))
            sources.push_back(std::move(*source));
    return sources;
}

static bool backs(const ClaimLink& link)
{
    return link.relation == EvidenceRelation::SUPPORTS ||
           link.relation == EvidenceRelation::PARTIALLY_SUPPORTS;
}

// Works on its own copy and stores nothing. Linked sources go behind those the block names itself,
// and none is added twice.
Script with_linked_sources(Queries& database, Script script)
{
    const auto claims = store::list_by<Claim>(database, "script_id", script.id);
    for (Scene& scene : script.scenes)
        for (ScriptBlock& block : scene.blocks)
            for (const Claim& claim : claims)
                if (claim.script_block_id == block.id && !claim.piece_id)
                    for (const ClaimLink& link : claim.links)
                        if (backs(link) &&
                            std::ranges::find(block.source_ids, link.source_id) == block.source_ids.end())
                            block.source_ids.push_back(link.source_id);
    return script;
}

std::vector<std::string> confirmed_sources(const std::vector<Claim>& claims, const ScriptBlock& block,
                                           std::string_view sentence)
{
    std::vector<std::string> sources;
    for (const Claim& claim : claims) {
        // Sentence and claim match when either contains the other, since a claim may cover part of
        // a sentence or several. An empty sentence matches each claim of the block.
        if (claim.script_block_id != block.id || claim.piece_id ||
            (sentence.find(claim.text) == sentence.npos && claim.text.find(sentence) == sentence.npos))
            continue;
        // One unconfirmed claim discards what the others have gathered: a sentence is confirmed as
        // a whole or not at all.
        if (claim.status != ReviewStatus::VERIFICADO)
            return {};
        for (const ClaimLink& link : claim.links)
            if (backs(link) && std::ranges::find(sources, link.source_id) == sources.end())
                sources.push_back(link.source_id);
    }
    return sources;
}

bool is_reviewed(Queries& database, const Script& script)
{
    auto claims = store::list_by<Claim>(database, "script_id", script.id);
    std::erase_if(claims, [](const Claim& claim) { return claim.piece_id.has_value(); });
    const auto pieces = store::list_by<ContentPiece>(database, "script_id", script.id);
    // One signed piece is enough. Otherwise there must be claims at all, as all_of is true of an
    // empty list and would pass a script in which nothing was claimed.
    return std::ranges::find(pieces, ReviewStatus::VERIFICADO, &ContentPiece::review_status) !=
               pieces.end() ||
           (!claims.empty() && std::ranges::all_of(claims, [](const Claim& claim) {
               return claim.status == ReviewStatus::VERIFICADO;
           }));
}

std::vector<LostSupport> lost_support(Queries& database, const Script& script)
{
    constexpr std::size_t LONGEST = 140;
    std::map<std::string, std::string> withdrawn;
    // Includes the linked sources, so a withdrawn work is also found where only a claim rests on
    // it.
    const Script whole = with_linked_sources(database, script);
    for (const SourceRecord& source : cited_sources(database, whole))
        if (is_withdrawn(source))
            withdrawn.emplace(source.id, source.title);
    if (withdrawn.empty())
        return {};
    const auto claims = store::list_by<Claim>(database, "script_id", script.id);
    std::vector<LostSupport> lost;
    for (const Scene& scene : whole.scenes)
        for (const ScriptBlock& block : scene.blocks) {
            if (block.kind == ScriptBlockKind::NOTE)
                continue;
            bool has_claims = false;
            for (const Claim& claim : claims) {
                // One whose sentence is gone is told by the review.
                if (claim.script_block_id != block.id || claim.piece_id ||
                    block.text.find(claim.text) == block.text.npos)
                    continue;
                has_claims = true;
                for (const ClaimLink& link : claim.links)
                    if (const auto source = withdrawn.find(link.source_id);
                        backs(link) && source != withdrawn.end())
                        lost.push_back({claim.text, source->second});
            }
            // The block's own sources are asked only when no claim still stands in its text.
            // Otherwise the claims tell more exactly which sentence is affected.
            if (!has_claims)
                for (const std::string& id : block.source_ids)
                    if (const auto source = withdrawn.find(id); source != withdrawn.end())
                        lost.push_back(
                            {std::string(text::first_characters(block.text, LONGEST)), source->second});
        }
    return lost;
}

}
