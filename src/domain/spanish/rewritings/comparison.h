#pragma once

#include "domain/spanish/figures/amounts.h"
#include "domain/spanish/rewritings/stretches.h"

namespace vellamor::compared
{

struct ReadText {
    explicit ReadText(std::string_view text) : text(text), sentences(read(text)), amounts(read_amounts(text))
    {
    }

    std::string_view text;
    Text sentences;
    std::vector<Amount> amounts;
};

// Words by which it shows that something was changed, without their marks, and the sentences that have it.
// Which one of the variant it is may be unknown.
struct Difference {
    std::string words;
    const Sentence* original = nullptr;
    const Sentence* variant = nullptr;
};

using Differences = std::vector<Difference>;

// What a text that was rewritten from another says less surely, no longer, or otherwise. Each question is
// answered with the words by which it shows.
class Comparison
{
public:
    Comparison(std::string_view original, std::string_view variant)
        : original(original), variant(variant),
          stretches(divide(this->original.sentences, this->variant.sentences))
    {
    }

    Comparison(const Comparison&) = delete;
    Comparison& operator=(const Comparison&) = delete;

    const ReadText original;
    const ReadText variant;
    const std::vector<Stretch> stretches;

    // Where the variant says what this sentence of the original does, if it still does. What stands elsewhere
    // in a long text is said of something else.
    Sentences counterparts(const Sentence& sentence) const;

    // Whether the variant tells of other things only: a short text needn't warn of all that a long one does.
    bool leaves_out(const Sentence& sentence) const;

    using Items = std::vector<std::string>;

    // "Puede", "a veces", where the variant is sure.
    Differences lost_doubts() const;
    // "Si", "solo", where the variant speaks of everybody.
    Differences lost_limits() const;
    // What the original denies and the variant says.
    Differences lost_denials() const;
    // "Baja" for "sube", and what only the variant denies.
    Differences contraries() const;

    // The one word in which a sentence differs from the original's: "normales → peligrosas".
    Differences exchanged_words() const;
    // "Al menos dos meses" that became "dos meses como mucho", or the other way round.
    Differences turned_limits() const;

    // What is missing in such a text may only have been left out; in any other it has become something else.
    bool is_shortened() const { return variant.text.size() * 5 < original.text.size() * 4; }

    // To do something with a treatment of which the original doesn't say so.
    Items added_advice() const;
    // When to ask for help, whom to be careful with: sentences of the original of which the variant has
    // nothing.
    Items missing_warnings() const;
    // Who must not take or do something, where the variant doesn't speak of them any more.
    Items missing_contraindications() const;
    // What comes first in the one text and later in the other.
    Items swapped_steps() const;
    // Sentences about people of whom the variant doesn't speak, though it speaks of others.
    Items changed_people() const;
    // What a professional decides, where the variant names none.
    Items missing_deciders() const;
    // Whether the one figure may stand for the other. In a long text that isn't so everywhere.
    bool may_have_become(const Amount& before, const Amount& now) const;
    // In a sentence that is nearly the same, a figure of another one is a new one.
    std::vector<std::pair<Amount, Amount>> moved_amounts() const;
    // In a long text, the figure that one has become may well stand somewhere else.
    std::vector<std::pair<Amount, Amount>> amounts_changed_in_place() const;

    std::ptrdiff_t denials_in_original() const;
    bool variant_denies() const;

private:
    Sentences places_of(const Sentence& sentence) const;
    Differences lost(Items Sentence::*what, bool Sentence::*has, const auto& is_kept) const;
    const Sentence* most_like(const Sentence& sentence) const;
    bool stands_near(const Sentence& place, bool Sentence::*has) const;
};

}
