#pragma once

#include "domain/records/profiles.h"
#include "evidence/review/content.h"
#include "evidence/review/interests.h"
#include "evidence/review/review.h"
#include "evidence/review/signature.h"

// Every review runs here: first what has no place in a transaction, then one that reads, judges and stores.
namespace vellamor::evidence
{

// By the time of its signature.
std::optional<ReviewEvent> latest_event(Queries& database, const std::string& piece_id);

// Searched for patients' data, and checked for the signature.
struct ReviewMaterial {
    std::vector<Leaving> leaving;
    std::optional<std::vector<DeckText>> decks;
    // By these it is known whether the decks are still the same.
    std::vector<std::string> deck_revisions;
    std::optional<ReviewEvent> last_event;
    bool is_signature_valid = false;
};

ReviewMaterial gather_material(const SigningKeys& keys, const std::string& piece_id);

enum class ClaimsWork { BRING_UP_TO_DATE, JUDGE };

// A review, and what it was made of.
struct Reviewed {
    PieceReview result;
    PieceContent content;
    std::vector<DeckText> decks;
    // All that leaves with it, but the decks.
    std::vector<Leaving> leaving;
    // All that the piece says, for what it may be about.
    std::string text;
    std::map<std::string, SourceRecord> sources;
    TextCompanions companions;
    // Those that the piece touches, and what has to be stated of them.
    std::vector<ConflictDisclosure> interests;
    std::vector<std::string> statements;
    // Others that leave with it.
    std::vector<std::string> more_statements;
    InterestForms interest_forms = InterestForms::ALL;
    // Since when, if the publication leaves without its references.
    std::optional<std::string> without_references_since;
    std::string content_hash;
    // Why the last signature doesn't cover the decks as they are.
    std::vector<std::string> deck_notices;
    // What claims and findings alone say.
    ReviewStatus evidence_status{};
    std::optional<ReviewEvent> last_event;
    // The last approval is for all this. Something that was found since then may still want a decision.
    bool is_as_approved = false;
    // This computer has no key with which the last approval was signed.
    bool is_signed_elsewhere = false;
};

// Nothing when the piece is no longer what was gathered.
std::optional<Reviewed> open_gathered(Transaction& transaction, const std::string& piece_id,
                                      const ReviewMaterial& material);
void review(AppContext& context, Transaction& transaction, const ReviewMaterial& material, ClaimsWork work,
            Reviewed& reviewed);

// What somebody has decided after the review.
void decide(Reviewed& reviewed, const ReviewEvent& event);

// Stores what follows for the piece itself.
void store_outcome(AppContext& context, Transaction& transaction, Reviewed& reviewed);

// Reviews a piece, with what has to happen in the same transaction after it, and perhaps before it.
//
//     with_review(keys, id, ClaimsWork::JUDGE, [](Transaction&, Reviewed& reviewed) { … });
template <class After>
auto with_review(const SigningKeys& keys, const std::string& piece_id, ClaimsWork work, After&& after,
                 const std::function<void(Transaction&)>& before = {})
{
    using Result = std::invoke_result_t<After, Transaction&, Reviewed&>;
    AppContext& context = keys.context;
    while (!context.closing.stop_requested()) {
        const ReviewMaterial material = gather_material(keys, piece_id);
        auto result = context.database.write([&](Transaction& transaction) -> std::optional<Result> {
            auto reviewed = open_gathered(transaction, piece_id, material);
            if (!reviewed)
                return std::nullopt;
            if (before)
                before(transaction);
            review(context, transaction, material, work, *reviewed);
            Result made = after(transaction, *reviewed);
            store_outcome(context, transaction, *reviewed);
            return made;
        });
        if (result)
            return *std::move(result);
    }
    throw AppError::cancelled();
}

Reviewed review_now(const SigningKeys& keys, const std::string& piece_id, ClaimsWork work);

}
