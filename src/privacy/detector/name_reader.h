#pragma once

#include "privacy/detector/name_words.h"

#include <optional>

namespace vellamor::privacy
{

struct Name {
    Span span;
    // Without initials.
    std::size_t words = 0;
    bool begins_with_given_name = false;
    // A given name or a surname that is no everyday word.
    bool has_known_word = false;
    bool is_in_capitals = false;
    // Each of its words is an everyday one, and none is a name.
    bool is_of_ordinary_words = true;
    // Nothing but capital letters speaks for it: only what stands around it can tell.
    bool is_guess = false;
};

// Tells where in a text a name begins and how far it goes.
class NameReader
{
public:
    explicit NameReader(std::string_view text) : text(text), words(name_words(text)) {}

    // The name that begins at this very place, whatever it may be.
    std::optional<Name> name_at(std::size_t position) const;
    // Those that are known by their words: "María López", "García López, María", "Xulián García López".
    std::vector<Name> bare_names() const;

    // Given names that stand alone.
    std::vector<Name> lone_given_names() const;

    const std::string_view text;
    const std::vector<NameWord> words;

private:
    bool goes_on_with(std::size_t first, std::size_t next) const;
    std::size_t end_of_name(std::size_t first) const;
    std::size_t end_of_bare_name(std::size_t first) const;
    std::size_t end_with_given_names(std::size_t first, std::size_t end, bool is_labelled) const;
    bool is_guess(std::size_t first, std::size_t end) const;
    bool begins_sentence(std::size_t word) const;
    Name name_of(std::size_t first, std::size_t end) const;
};

}
