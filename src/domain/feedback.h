#pragma once

#include "core/store/database.h"

namespace vellamor
{

CHOICE(FeedbackSignal, ACCEPTED, POSTPONED, REJECTED)

// What the user has decided on a proposal, for whatever learns from it. The features tell what the proposal
// was like.
struct Feedback {
    std::string subject_type;
    std::string subject_id;
    FeedbackSignal signal{};
    std::optional<std::string> line_id;
    std::optional<std::string> reason;
    std::vector<std::string> features;
};
RECORD(Feedback, subject_type, subject_id, signal, line_id, reason, features)

void record_feedback(Transaction& transaction, const Feedback& feedback);

}
