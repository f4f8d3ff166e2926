#include "evidence/review/finding_places.h"

#include "domain/records/arguments.h"
#include "domain/records/profiles.h"
#include "domain/records/sources.h"
#include "evidence/claims/runs.h"

#include <algorithm>

namespace vellamor::evidence
{

static std::string name_of(Queries& database, const LeavingPlace& place)
{
    if (place.part == LeavingPart::REFERENCE)
        return store::find<SourceRecord>(database, place.id).value_or(SourceRecord()).title;
    if (place.part == LeavingPart::INTEREST)
        return store::find<ConflictDisclosure>(database, place.id).value_or(ConflictDisclosure()).entity;
    return {};
}

std::vector<FindingPlace> finding_places(AppContext& context, const PieceArg& args)
{
    const auto findings = store::list_by<PrivacyFinding>(context, "subject_id", args.piece_id);
    if (findings.empty())
        return {};
    const auto texts =
        leaving_texts(context, read_content(context, args.piece_id),
                      decks_of_piece(context, args.piece_id).value_or(std::vector<DeckText>()));
    std::vector<FindingPlace> found;
    for (const PrivacyFinding& finding : findings) {
        const auto* const location = std::get_if<TextLocation>(&finding.location);
        const auto text = std::ranges::find_if(
            texts, [&](const LeavingText& one) { return one.subject.type == finding.subject_type; });
        if (!location || text == texts.end())
            continue;
        const auto next =
            std::ranges::upper_bound(text->places, location->char_start, {}, &LeavingPlace::start);
        if (next == text->places.begin())
            continue;
        const LeavingPlace& place = *std::prev(next);
        found.push_back({finding.id, place.part, name_of(context, place), place.id, place.at_ns});
    }
    return found;
}

}
