#pragma once

#include "core/context.h"
#include "core/store/store.h"
#include "domain/records/claims.h"
#include "domain/records/edls.h"
#include "domain/records/scripts.h"
#include "domain/services/deck_source.h"
#include "domain/services/publication_texts.h"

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

// What is heard in a piece belongs to it under this name, whatever its subtitles say.
inline constexpr std::string_view SPEECH = "piece_speech";

// All that leaves with a piece, but its decks: those are searched by their own component.
std::vector<Leaving> leaving_with(Queries& database, const PieceContent& content,
                                  const std::vector<DeckText>& decks);

// All that the piece says, for what it may be about.
std::string text_of_piece(Queries& database, const PieceContent& content, const std::vector<DeckText>& decks);

// What is printed beside it. A text has its own; a film and a deck have a list of what they say themselves,
// whatever else the script cites.
TextCompanions companions_of_piece(AppContext& context, Transaction& transaction, const PieceContent& content,
                                   const std::vector<Claim>& claims, const std::vector<DeckText>& decks,
                                   const std::vector<Leaving>& leaving);

// Every source that it rests on, whoever cites it.
std::set<std::string> sources_of_piece(const PieceContent& content, const std::vector<Claim>& claims,
                                       const std::vector<DeckText>& decks);

}
