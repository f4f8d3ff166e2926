/*
 * Gathers what leaves with a piece, adds the texts of its decks, and locates the stored privacy
 * findings of each subject in them.
 */
#include "evidence/review/finding_places.h"

#include "evidence/claims/runs.h"
#include "evidence/review/content.h"

namespace vellamor::evidence
{

std::vector<FindingPlace> finding_places(AppContext& context, const PieceArg& args)
{
    // A piece without decks is treated like one with an empty list.
    const auto decks = decks_of_piece(context, args.piece_id).value_or(std::vector<DeckText>());
    auto all = leaving_with(context, read_content(context, args.piece_id), decks);
    for (const DeckText& deck : decks)
        all.push_back(deck.leaving);
    std::vector<FindingPlace> places;
    // Findings for which place_of yields no place are left out.
    for (const Leaving& leaving : all)
        for (const PrivacyFinding& finding :
             store::list_by<PrivacyFinding>(context, "subject_id", leaving.subject.id))
            if (auto place = leaving::place_of(context, leaving, finding))
                places.push_back(*std::move(place));
    return places;
}

}
