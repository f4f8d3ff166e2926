#pragma once

#include "domain/records/claims.h"
#include "domain/records/edls.h"
#include "domain/records/scripts.h"
#include "evidence/review/signed_decks.h"

namespace vellamor::evidence
{

// Everything that a signature covers. Records are named member by member (domain/leaving/signed_form.h).
struct SignedContent {
    const ContentPiece& piece;
    const std::optional<Script>& script;
    const std::optional<EditDecisionList>& edl;
    const std::vector<Claim>& claims;
    const std::vector<ReviewFinding>& piece_findings;
    const std::vector<SignedDeck>& decks;
    // What goes along of the author's interests.
    const std::vector<std::string>& statements;
    // A publication may leave without its references.
    bool has_no_references = false;
    // What else leaves with the piece, such as another title.
    std::vector<std::string> more = {};
};

// If a single byte of this text changes, every signature falls.
std::string content_fingerprint(const SignedContent& content);
// Signatures that were made before it grew still hold: the same without what else leaves, then without the
// interests that go along, and also without the units of a publication, as it was at first.
std::string fingerprint_with_interests(const SignedContent& content);
std::string fingerprint_of_text(const SignedContent& content);
std::string first_fingerprint(const SignedContent& content);

}
