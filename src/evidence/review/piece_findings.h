#pragma once

#include "domain/records/profiles.h"
#include "domain/records/reviews.h"
#include "evidence/review/content.h"
#include "evidence/review/interests.h"

namespace vellamor::evidence
{

// What a review has gathered of a piece.
struct ReviewedContent {
    const PieceContent& content;
    const std::vector<DeckText>& decks;
    const std::vector<Claim>& claims;
    // Those cited, as far as they are in the library.
    const std::map<std::string, SourceRecord>& sources;
    const std::set<std::string>& source_ids;
    // Those that the piece touches.
    const std::vector<ConflictDisclosure>& interests;
    InterestForms interest_forms;
};

// What stands in the way of the whole piece, with what somebody has decided about it.
std::vector<ReviewFinding> find_in_piece(Transaction& transaction, const ReviewedContent& reviewed);

bool is_personal_data(const ReviewFinding& finding);
// Of such data, once somebody had decided about them: as signatures knew it at first.
ReviewFinding decided_notice();

// Fails for what has to be put right, and for a note that explains nothing.
void decide_piece_finding(Transaction& transaction, const std::string& piece_id,
                          const std::string& finding_id, bool is_resolved, std::string_view note);

}
