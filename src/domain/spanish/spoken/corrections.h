#pragma once

#include "domain/spanish/spoken/rewording.h"

// What somebody has decided on in a transcript. All else is what a model has understood, and the next one may
// understand it otherwise.
namespace vellamor::spoken
{

// Where somebody has written something else than was heard. What lies side by side is one phrase.
std::vector<Phrase> changed_phrases(const std::vector<std::string_view>& heard,
                                    const std::vector<std::string_view>& written);

// What now stands where these words were heard and somebody may have written them otherwise: a cut gives the
// rest of a sentence a capital letter and its marks, and what takes the place of these words gets them too.
std::string in_place_of(std::string_view written, std::string_view heard, std::string_view now);
// Whatever marks stand around them.
bool are_same_words(std::string_view one, std::string_view other);

struct Rewritten {
    std::string before;
    std::string now;
};

// What was changed in a sentence, each with as many words beside it as it needs to be found again elsewhere.
std::vector<Rewritten> rewritten_in(std::string_view before, std::string_view now);
// A title that was made from the sentence, with what was changed there. Of a word that stands there twice,
// only the one that was wrong.
std::string rewritten_title(std::string_view title, std::string_view before, std::string_view now);

// Words of a sentence on which somebody has decided, and when they are said.
struct Settled {
    TimeRange time;
    // He has put them between others, in whose time they lie.
    bool is_added = false;
    // He has left them as they were heard after all.
    bool is_as_heard = false;
};

// Also where he has taken some out.
std::vector<Settled> settled_words(const TranscriptSegment& sentence);
bool is_settled(const std::vector<Settled>& settled, const Word& word);

}
