#pragma once

#include "core/store/store.h"
#include "domain/records/claims.h"
#include "domain/records/edls.h"
#include "domain/records/scripts.h"
#include "domain/services/deck_source.h"
#include "domain/services/text_scanner.h"

#include <set>

namespace vellamor::evidence
{

// A piece with what it is made of, as far as that is there.
struct PieceContent {
    ContentPiece piece;
    std::optional<Script> script;
    std::optional<EditDecisionList> edl;
};

PieceContent read_content(Queries& database, const std::string& piece_id);

CHOICE(LeavingPart, TITLE, REFERENCE, INTEREST, SPEECH)

// What begins at a character of a text that nobody sees as a whole.
struct LeavingPlace {
    std::size_t start = 0;
    LeavingPart part{};
    // Of the source or the declared interest.
    std::string id;
    // When it is heard in the piece.
    std::int64_t at_ns = 0;

    bool operator==(const LeavingPlace&) const = default;
};

// A text that leaves with the piece, and must name no patient.
struct LeavingText {
    ScanSubject subject;
    std::string text;
    std::vector<LeavingPlace> places;

    bool operator==(const LeavingText&) const = default;
};

// What is heard in a piece belongs to it under this name, whatever its subtitles say.
inline constexpr std::string_view SPEECH = "piece_speech";

// The decks themselves are searched by their own component.
std::vector<LeavingText> leaving_texts(Queries& database, const PieceContent& content,
                                       const std::vector<DeckText>& decks);

// All that the piece says, for what it may be about.
std::string text_of_piece(Queries& database, const PieceContent& content, const std::vector<DeckText>& decks);

// Every source that it rests on, whoever cites it.
std::set<std::string> sources_of_piece(const PieceContent& content, const std::vector<Claim>& claims,
                                       const std::vector<DeckText>& decks);

}
