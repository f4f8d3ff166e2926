#pragma once

#include <array>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace vellamor
{

// Bytes of a text; the end is exclusive.
struct Span {
    std::size_t start = 0;
    std::size_t end = 0;

    std::size_t size() const { return end - start; }

    bool overlaps(const Span& other) const { return start < other.end && other.start < end; }

    bool contains(const Span& other) const { return start <= other.start && other.end <= end; }

    std::string_view of(std::string_view text) const { return text.substr(start, size()); }

    auto operator<=>(const Span&) const = default;
};

// The whole match, then its groups. A group that took no part is empty.
using Match = std::array<Span, 4>;

// A regular expression that any number of threads may use at once. Its classes follow Unicode, "$" stands for
// the end of the text only, and an empty match is none. Blanks outside of a class are there for the reader.
//
// Texts come from anywhere, so an expression must stay quick on the worst of them: two quantifiers that could
// share one run of characters in many ways ("\s*:?\s*") need the possessive form ("\s*+(?::\s*+)?").
class Pattern
{
public:
    explicit Pattern(const std::string& expression);

    // A search that cannot be finished throws, for it must never read as "nothing found".
    std::optional<Match> find(std::string_view text, std::size_t from = 0) const;
    // One after the other, none overlapping.
    std::vector<Match> find_all(std::string_view text) const;

    bool occurs_in(std::string_view text) const { return find(text).has_value(); }

private:
    class Search;

    struct Release {
        void operator()(Search* search) const;
    };

    std::unique_ptr<Search, Release> search;
};

}
