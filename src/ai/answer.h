#pragma once

#include "core/error.h"
#include "domain/records/ai.h"

// What an answer has to be before anybody sees it. No error quotes it.
namespace vellamor::ai
{

// For what is a service's fault and may go well the next time.
AppError provider_error(std::string message, std::string detail);

struct VerifiedAnswer {
    Json output;
    // How many entries were of no use.
    std::size_t left_out = 0;
};

// What the text says in the form that was asked for. It was paid for, so slips in its form are mended. One
// that cites other sources than those that were offered is dropped whole.
VerifiedAnswer verified_answer(std::string_view text, const AiRequest& request);

// Whether a text that was asked for in a form is there to its end.
bool is_whole(std::string_view text);

// The schema without what the services don't take, for their promise to follow it.
Json strict_schema(const Json& schema);

}
