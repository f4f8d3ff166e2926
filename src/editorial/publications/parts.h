#pragma once

#include "core/store/database.h"
#include "editorial/publications/measuring.h"

// How a text that was written for something else becomes a publication.
namespace vellamor::editorial
{

// A part of that text, with what backs it.
struct Passage {
    std::string text;
    std::vector<std::string> source_ids;
    // Stands above it. A title that nothing follows has no text.
    std::string heading;
};

// What a source backs in that text, as somebody has linked them. It goes with this sentence and no other.
struct BackedSentence {
    std::string sentence;
    std::string source_id;
};

std::vector<BackedSentence> backed_sentences(Queries& database, const std::string& script_id);

struct PartedText {
    Units units;
    // What has no room, for the author's notes.
    std::string rest;
};

// What is printed along with a text, which takes room from it.
using PrintedAlong = std::function<Companions(const Units&)>;

// Leaves out nothing but white space and what has no room in a post. A summary is written anew, so it begins
// empty.
PartedText part_text(const PublicationRules& rules, std::string_view title,
                     const std::vector<Passage>& passages, const std::vector<BackedSentence>& backed,
                     const PrintedAlong& along);

}
