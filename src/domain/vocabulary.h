#pragma once

#include "core/context.h"

namespace vellamor
{

// What the user wants written where the recognition of speech writes another word.
struct Replacement {
    std::string from;
    std::string to;
};
RECORD(Replacement, from, to)

// What recognition has to know: terms that will be said, and corrections of single words.
struct Vocabulary {
    std::vector<std::string> terms;
    std::vector<Replacement> replacements;
};
RECORD(Vocabulary, terms, replacements)

Vocabulary load_vocabulary(Queries& database);

// Leaves out what is empty, too long or there already. Returns what was kept.
Vocabulary save_vocabulary(AppContext& context, const Vocabulary& wanted);

}
