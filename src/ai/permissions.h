#pragma once

#include "ai/pending_requests.h"

// What the user decides about the texts that wait, and about those to come.
namespace vellamor::ai
{

// The request as it could be sent now.
PendingAiRequest refresh(AppContext& context, Keys& keys, const PendingRequests& pending,
                         const std::string& token);

// Allows this text, or every text of its task in its project.
ConsentDecision authorize(AppContext& context, Keys& keys, PendingRequests& pending,
                          const AuthorizeArgs& args);

// Masks the personal data in everything that the user or others wrote. What was decided about the text before
// no longer holds.
PendingAiRequest redact(AppContext& context, Keys& keys, PendingRequests& pending, const std::string& token);

// Lets exactly this text pass although it seems to hold patient data. It still has to be authorized.
PendingAiRequest override_findings(AppContext& context, Keys& keys, PendingRequests& pending,
                                   const std::string& token);

// The standing ones, the newest first.
std::vector<ConsentDecision> list_consents(Queries& database, const ConsentsArgs& args);
void revoke_consent(AppContext& context, const std::string& id);

}
