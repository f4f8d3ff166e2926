#pragma once

#include "media/assistant/known_piece.h"
#include "media/assistant/operations.h"

namespace vellamor::media
{

// What a list of rules would do with the piece, without asking anybody. The review decides what of it is
// proposed.
std::vector<Operation> operations_by_rules(const KnownPiece& piece);

// What a sentence announces, without the phrases that announce it; empty when nothing is left.
std::string chapter_title(std::string_view sentence);

// The terms and figures of a sentence that a reader should see at a glance, as they are written in it.
class EmphasisWords
{
public:
    explicit EmphasisWords(const std::vector<std::string>& terms);

    std::vector<std::string> in(const std::vector<SpokenWord>& sentence) const;

private:
    // The longest first.
    std::vector<std::vector<std::string>> terms;
};

}
