#pragma once

#include "domain/records/ai.h"

namespace vellamor::ai
{

// A request as the model reads it: every piece stands in a tag that says whose it is, and what others wrote
// can neither leave its tag nor pose as an instruction.
struct Prompt {
    std::string system;
    std::string user;
    // As the page shows it before anything is sent.
    std::string preview;
    // The schema of the answer as text, or nothing.
    std::string schema;
    // Changes with the model and with every word of what is sent.
    std::string digest;
    // Where the material in the user text ends and the instruction begins.
    std::size_t material_end = 0;
};

Prompt compose_prompt(const AiRequest& request, std::string_view model);

}
