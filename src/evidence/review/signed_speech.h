#pragma once

#include "domain/records/pieces.h"
#include "domain/records/reviews.h"
#include "evidence/review/content.h"

namespace vellamor::evidence
{

// A film is signed with what is claimed in it. Whoever corrects its transcript afterwards has to sign it
// again when he makes it claim something that wasn't heard then, or no longer claim what was. Nothing else
// that is corrected counts, nor does what the program changes by itself.
class SignedSpeech
{
public:
    SignedSpeech(Queries& database, const ReviewEvent& approval, const ContentPiece& piece);

    bool holds_for(const std::vector<Leaving>& leaving, const std::vector<Claim>& claims) const;

    // Of a sentence that is heard now or was heard then: it was only corrected, and nothing has to be signed
    // again for it.
    bool is_mere_correction(std::string_view sentence, bool is_heard_now) const;

private:
    // It was corrected after the signature.
    bool has_changed = false;
    // The whole transcript, then and now.
    std::string then = " ";
    std::string now = " ";
    // All that left with the film.
    std::string left = " ";
};

// What left with the piece, sentence by sentence. Nothing where the signature has kept none.
std::optional<std::vector<std::string>> sentences_of_signature(Queries& database,
                                                               const std::string& event_id);

}
