#pragma once

#include "domain/records/profiles.h"

// Which of the author's declared interests a text touches.
namespace vellamor::interests
{

// A text in which declared interests are looked for. What they are about is found in every form of its words:
// "probiótico" in "PROBIOTICOS", "vacunación" in "vacunas". Who they are with is a name, found as such.
class Search
{
public:
    explicit Search(std::string_view text);

    // Of what the interest is about, as the author has written it.
    std::vector<std::string> named_terms(const ConflictDisclosure& interest) const;
    bool concerns(const ConflictDisclosure& interest) const;

private:
    struct Word {
        explicit Word(std::string_view word);

        // In small letters, with its accents.
        std::string written;
        // Without accents, and what it may be the plural of.
        std::vector<std::string> forms;
    };
    enum class Term { NAME, MATTER };

    static std::vector<Word> read(std::string_view text);
    static bool are_alike(const Word& word, const Word& wanted, Term term);
    bool has(std::string_view wanted, Term term) const;

    std::vector<Word> words;
};

// The day is written 2024-03-01.
bool is_in_period(const ConflictDisclosure& interest, std::string_view day);

}
