/*
 * Reduces the words of a title to singular forms, lower case and with plain vowels, and keeps them
 * in one set. A word belongs to the topic when one of its own forms, made the same way, is in that
 * set; an empty title matches nothing.
 */
#include "editorial/language/topic.h"

#include "domain/spanish/prose.h"
#include "domain/spanish/word_forms.h"

#include <algorithm>

namespace vellamor::editorial
{

Topic::Topic(std::string_view title)
{
    for (const std::string_view word : prose::words(title))
        for (std::string& form : word_forms::singulars(prose::lower_plain_vowels(word)))
            forms.insert(std::move(form));
}

bool Topic::has(std::string_view word) const
{
    // A word can have several possible singulars, and one shared form is enough.
    return std::ranges::any_of(word_forms::singulars(prose::lower_plain_vowels(word)),
                               [&](const std::string& form) { return forms.contains(form); });
}

}
