#include "media/edls/citations.h"

#include "core/error.h"
#include "core/store/store.h"
#include "core/text.h"
#include "domain/time_ranges.h"
#include "domain/timeline/edits.h"
#include "media/edls/storage.h"

#include <fmt/format.h>

#include <algorithm>

namespace vellamor::media
{

std::string citation_label(const SourceRecord& source)
{
    std::vector<std::string> parts;
    if (!source.authors.empty() && !source.authors.front().family.empty())
        parts.push_back(source.authors.front().family + (source.authors.size() > 1 ? " et al." : ""));
    std::string venue = source.journal.value_or("");
    if (source.year)
        venue += fmt::format("{}{}", source.journal ? " " : "", *source.year);
    if (!venue.empty())
        parts.push_back(std::move(venue));
    std::string label = parts.empty() ? std::string(text::first_characters(source.title, 80))
                                      : text::join({parts.begin(), parts.end()}, ", ");
    if (source.doi)
        label += " · doi:" + *source.doi;
    else if (source.pmid)
        label += " · PMID " + *source.pmid;
    return label;
}

EditDecisionList add_citation(AppContext& context, const CitationArgs& args)
{
    return change_list(
        context, args.edl_id, "Rótulo bibliográfico añadido",
        [&](Transaction& transaction, EditDecisionList& edl) {
            const auto source = store::get<SourceRecord>(transaction, args.source_id);
            const auto within = [&](std::int64_t time) {
                return std::clamp<std::int64_t>(time, 0, edl.duration_ns);
            };
            const TimeRange shown = {within(args.timeline.start_ns), within(args.timeline.end_ns)};
            if (ranges::length(shown) < 500'000'000)
                throw AppError::invalid_input(
                    "El rótulo debe durar al menos medio segundo dentro de la pieza.");
            const auto track = std::ranges::find(edl.tracks, EdlTrackKind::CITATIONS, &EdlTrack::kind);
            if (track == edl.tracks.end())
                throw AppError::invalid_input("La pieza no tiene pista de rótulos bibliográficos.");
            timeline::add_item(*track, timeline::new_item(shown, CitationItem{args.source_id, args.claim_id,
                                                                              citation_label(source)}));
        });
}

}
