#include "slides/decks/patient_data.h"

#include "core/store/store.h"

#include <algorithm>

namespace vellamor::slides
{

// The references and interests of a deck that belongs to a piece are searched with the piece.
static Leaving own_texts(Queries& database, const Deck& deck)
{
    Leaving leaving = leaving::of_deck(database, deck);
    if (deck.piece_id)
        std::erase_if(leaving.texts, [](const LeavingText& text) {
            return text.part == LeavingPart::REFERENCE || text.part == LeavingPart::INTEREST;
        });
    return leaving;
}

DeckSearch search_for_patients(AppContext& context, const Deck& deck)
{
    const auto scanner = context.services.find<TextScanner>();
    if (!scanner)
        return {.is_missing = true};
    const auto search = context.services.find<PictureSearch>();
    std::vector<UnsearchedPicture> unsearched;
    for (std::string& path : leaving::search(*scanner, own_texts(context, deck))) {
        const auto reason = search ? search->why_unsearched(path) : UnsearchedReason::NO_READER;
        unsearched.push_back({std::move(path), reason});
    }
    return {.critical_pending =
                count_critical_pending(store::list_by<PrivacyFinding>(context, "subject_id", deck.id)),
            .unsearched = std::move(unsearched)};
}

std::vector<FindingPlace> finding_places(AppContext& context, const IdArg& args)
{
    const Leaving leaving = own_texts(context, store::get<Deck>(context, args.id));
    std::vector<FindingPlace> places;
    for (const PrivacyFinding& finding : store::list_by<PrivacyFinding>(context, "subject_id", args.id))
        if (auto place = leaving::place_of(context, leaving, finding))
            places.push_back(*std::move(place));
    return places;
}

}
