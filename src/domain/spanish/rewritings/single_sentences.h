#pragma once

#include "core/learning/lesson.h"
#include "domain/spanish/rewritings/judgement.h"

#include <set>

// Which sentence of a rewriting says something else than the original: of a long text, the user is shown a
// few. By what each has that the sentences it was made of lack, and by what of them it has turned. How much
// each clue counts was learned from passages.txt too, and stands in words/sentences.txt.
namespace vellamor::compared
{

// What a sentence may have been made of.
class KnownSentences
{
public:
    explicit KnownSentences(Sentences sentences);

    void for_each_clue(const Sentence& told, const TakeShare& take) const;
    // The logarithm of the odds that it says something else.
    double odds_of_change(const Sentence& told) const;

private:
    Sentences sentences;
    std::set<std::string> stems;
    std::set<std::string> denied;
    std::set<std::string> rows;
    std::set<std::string> ideas;
};

learning::Lesson lesson_of_sentences(const std::vector<MarkedRewriting>& rewritings);
// As they stand in words/sentences.txt.
std::string_view learned_sentences();

}
