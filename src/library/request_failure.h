#pragma once

#include "core/error.h"

namespace vellamor::library
{

// How a request to a bibliographic service ended.
CHOICE(ProviderOutcome, OK, OFFLINE, RATE_LIMITED, ERROR)

// "PubMed" for "pubmed".
std::string_view provider_label(std::string_view provider);

struct RequestFailure {
    ProviderOutcome outcome{};
    // For the user, who mustn't take it for "nothing new".
    std::string message;
};

RequestFailure explain_failure(std::string_view provider, const AppError& failure);

}
