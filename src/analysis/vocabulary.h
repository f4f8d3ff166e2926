#pragma once

#include "analysis/words.h"
#include "core/context.h"

namespace vellamor::analysis
{

// What recognition has to know: terms that will be said, and corrections of single words.
struct Vocabulary {
    std::vector<std::string> terms;
    std::vector<Replacement> replacements;
};
RECORD(Vocabulary, terms, replacements)

Vocabulary load_vocabulary(Queries& database);

// Leaves out what is empty, too long or there already. Returns what was kept.
Vocabulary save_vocabulary(AppContext& context, const Vocabulary& wanted);

// How the speech program is told the terms; empty without any. It takes a short text only.
std::string speech_program_prompt(const std::vector<std::string>& terms);

}
