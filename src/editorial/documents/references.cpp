#include "editorial/documents/references.h"

#include "core/text.h"
#include "domain/records/claims.h"

#include <fmt/format.h>

#include <algorithm>

namespace vellamor::editorial
{

std::string format_reference(const SourceRecord& source)
{
    std::vector<std::string> parts;
    if (!source.authors.empty() && !source.authors[0].family.empty())
        parts.push_back(source.authors[0].family + (source.authors.size() > 1 ? " et al." : ""));
    parts.push_back(source.title);
    if (source.journal)
        parts.push_back(*source.journal);
    if (source.year)
        parts.push_back(std::to_string(*source.year));
    parts.push_back(source.doi    ? "doi:" + *source.doi
                    : source.pmid ? "PMID " + *source.pmid
                                  : source.canonical_url);

    std::vector<std::string_view> clean;
    for (const std::string& part : parts) {
        std::string_view text = text::trim(part);
        text = text.substr(0, text.find_last_not_of('.') + 1);
        if (!text.empty())
            clean.push_back(text);
    }
    return text::join(clean, ". ");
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

Script with_linked_sources(Queries& database, Script script)
{
    const auto backs = [](const ClaimLink& link) {
        return link.relation == EvidenceRelation::SUPPORTS ||
               link.relation == EvidenceRelation::PARTIALLY_SUPPORTS;
    };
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

}
