#pragma once

#include "core/context.h"

namespace vellamor
{

// A question to a service outside leaves the studio too. The privacy component offers this.
class OutsideQuestions
{
public:
    virtual ~OutsideQuestions() = default;

    // Fails where the question may name a patient, until the user has said that it may leave like this. Has
    // no place in a transaction.
    virtual void require_allowed(const std::string& question) = 0;
};

// For whatever the user types and somebody outside reads: before it is sent, and for what is asked again and
// again, when it is stored.
inline void require_question_allowed(AppContext& context, const std::string& question)
{
    if (const auto questions = context.services.find<OutsideQuestions>())
        questions->require_allowed(question);
}

}
