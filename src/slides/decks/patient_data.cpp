#include "slides/decks/patient_data.h"

#include "core/store/store.h"
#include "domain/records/profiles.h"
#include "domain/records/sources.h"
#include "domain/services/text_scanner.h"
#include "slides/decks/contents.h"

#include <algorithm>

namespace vellamor::slides
{

namespace
{

bool shows(const Deck& deck, const ConflictDisclosure& interest)
{
    return std::ranges::any_of(deck.slides, [&](const Slide& slide) {
        return !slide.hidden && std::ranges::any_of(slide.elements, [&](const SlideElement& element) {
            const auto* const wanted = std::get_if<ConflictsElement>(&element.content);
            return wanted && (wanted->include_all || std::ranges::find(wanted->conflict_ids, interest.id) !=
                                                         wanted->conflict_ids.end());
        });
    });
}

// What slides show of the library and the profile. What a service knows of an article is public; what the
// author has typed may name anybody. The review of a piece searches it with the piece.
std::string typed_elsewhere(Queries& database, const Deck& deck)
{
    std::string text;
    if (deck.piece_id)
        return text;
    for (const std::string& id : cited_sources(deck))
        if (const auto source = store::find<SourceRecord>(database, id);
            source && source->provider == SourceProvider::MANUAL)
            text += fmt::format("\n{}\n{}", source->title, source->journal.value_or(""));
    for (const ConflictDisclosure& interest : store::list_all<ConflictDisclosure>(database))
        if (shows(deck, interest))
            text += "\n" + interest.statement;
    return text;
}

}

std::optional<std::uint32_t> search_for_patients(AppContext& context, const Deck& deck)
{
    const auto scanner = context.services.find<TextScanner>();
    if (!scanner)
        return std::nullopt;
    scanner->keep_findings({"deck", deck.id}, text_to_scan(deck) + typed_elsewhere(context, deck));
    return count_critical_pending(store::list_by<PrivacyFinding>(context, "subject_id", deck.id));
}

}
