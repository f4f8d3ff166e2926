#pragma once

#include "core/store/database.h"
#include "domain/records/claims.h"
#include "domain/records/scripts.h"
#include "domain/services/deck_source.h"

#include <set>

// What a piece says, sentence by sentence, wherever it says it.
namespace vellamor::evidence
{

// Where in a deck a claim was found.
struct DeckPlace {
    std::string claim_id;
    std::string piece_id;
    std::string deck_id;
    std::string slide_id;
    std::uint32_t slide_number = 0;
    std::string element_id;
    std::string updated_at;

    bool is_at(const DeckPlace& other) const
    {
        return std::tie(deck_id, slide_id, slide_number, element_id) ==
               std::tie(other.deck_id, other.slide_id, other.slide_number, other.element_id);
    }
};
RECORD(DeckPlace, claim_id, piece_id, deck_id, slide_id, slide_number, element_id, updated_at)

// A sentence as it stands in a script, a recording or a deck.
struct Statement {
    explicit Statement(std::string_view text);

    std::string text;
    std::string key;
    // Cited right there, and for what.
    std::vector<std::string> source_ids;
    EvidenceRelation cited_as = EvidenceRelation::SUPPORTS;
    std::optional<std::string> script_block_id;
    std::optional<std::string> session_id;
    std::optional<TimeRange> media_time_range;
    std::optional<DeckPlace> deck_place;
};

// With the script's own titles. Notes are neither heard nor read by anybody.
std::vector<Statement> written_statements(const Script& script);
// Of a video, with the words that it keeps. Nothing while it has no transcript: then nobody knows what is
// said.
// What was said without a full stop is divided where the speaker paused, but for sentences with these keys:
// in them somebody has worked already.
std::optional<std::vector<Statement>> spoken_statements(Queries& database, const ContentPiece& piece,
                                                        const std::set<std::string>& whole = {});
// What a film shows in writing and nobody says in it: titles, cards, chapters, and subtitles that were
// corrected.
std::vector<Statement> written_in_film(Queries& database, const ContentPiece& piece);
std::vector<Statement> shown_statements(const std::string& piece_id, const std::vector<DeckText>& decks);

}
