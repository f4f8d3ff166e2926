#pragma once

#include "core/store/database.h"
#include "domain/records/sources.h"
#include "domain/spanish/claims/phrases.h"

namespace vellamor::evidence
{

// What can be read of a source: by these its quotes are checked.
struct SourceTexts {
    std::string title;
    std::optional<std::string> abstract_text;
    std::optional<std::string> fulltext;
};

SourceTexts source_texts(Queries& database, const SourceRecord& source);

// All of it, a line for each text.
std::string available_text(const SourceTexts& texts);

using claims::lower_without_marks;

// Of a folded text, as they stand there: the words of five letters and more that say what it is about, and
// those by which titles are compared.
std::vector<std::string> key_terms(std::string_view folded);
std::vector<std::string> title_words(std::string_view folded);

}
