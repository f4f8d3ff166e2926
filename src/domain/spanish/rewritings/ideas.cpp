/*
 * Finds which ideas a text names by comparing its words with the phrases of the "ideas" word list.
 * The list is read once, at first use, into ideas and phrases that point to them. Each word's
 * first one to three bytes pick the phrases to compare there. Matches are gathered sentence by
 * sentence, and the results point to ideas that live as long as the program.
 */
#include "domain/spanish/rewritings/ideas.h"

#include "core/text.h"
#include "core/word_lists.h"
#include "domain/spanish/claims/phrases.h"
#include "domain/spanish/spoken/phrases.h"

#include <algorithm>
#include <deque>
#include <map>

namespace vellamor::compared
{

std::span<const WordListFile> word_list_files();

namespace
{

using Words = std::vector<std::string>;

// Of which any word may begin a phrase, so that few phrases are compared with each word.
constexpr std::size_t KEY = 3;

struct Phrase {
    Words words;
    const Idea* idea = nullptr;
};

struct KnownIdeas {
    // A deque leaves its elements in place while it grows at the end, so the pointers held by the
    // phrases stay good.
    std::deque<Idea> ideas;
    std::multimap<std::string, Phrase, std::less<>> phrases;
};

const KnownIdeas& known_ideas()
{
    static const KnownIdeas known = [] {
        KnownIdeas result;
        std::string kind;
        for (const std::string_view line : text::split(find_word_list(word_list_files(), "ideas"), '\n')) {
            if (line.starts_with("# ")) {
                kind = claims::lower_without_marks(line.substr(2));
                std::ranges::replace(kind, ' ', '_');
                continue;
            }
            // Made at the first phrase of the line that isn't empty, so a blank line adds no idea
            // and later phrases share the first one's.
            const Idea* idea = nullptr;
            for (const std::string_view written : text::split(line, ',')) {
                const std::string folded = claims::lower_without_marks(text::trim(written));
                if (folded.empty())
                    continue;
                if (!idea) {
                    std::string name = folded.substr(0, folded.find('*'));
                    std::ranges::replace(name, ' ', '_');
                    idea = &result.ideas.emplace_back(Idea{std::move(name), kind});
                }
                Words words;
                for (const std::string_view word : text::split_white_space(folded))
                    words.emplace_back(word);
                // The key ends before a star: "urgencia*" is filed under "urg", "a*" under "a". As
                // keys may be that short, ideas_in tries every length up to KEY.
                std::string key = words.front().substr(0, std::min(KEY, words.front().find('*')));
                result.phrases.emplace(std::move(key), Phrase{std::move(words), idea});
            }
        }
        return result;
    }();
    return known;
}

bool stands_at(const Words& phrase, const Words& text, std::size_t at)
{
    return at + phrase.size() <= text.size() &&
           std::equal(phrase.begin(), phrase.end(), text.begin() + static_cast<std::ptrdiff_t>(at),
                      [](std::string_view known, std::string_view word) {
                          // "dolor*" fits "dolor" itself as well as "dolores". A star may end any
                          // word of a phrase, not just the last.
                          return known.ends_with('*') ? word.starts_with(known.substr(0, known.size() - 1))
                                                      : word == known;
                      });
}

}

std::vector<NamedIdea> ideas_in(std::span<const Sentence> text)
{
    struct Found {
        const Phrase* phrase;
        std::size_t start;
        std::size_t end;
    };

    std::vector<NamedIdea> ideas;
    std::size_t place = 0;
    for (const Sentence& sentence : text) {
        const Words& words = sentence.words;
        std::vector<Found> found;
        for (std::size_t at = 0; at < words.size(); ++at)
            for (std::size_t length = 1; length <= std::min(KEY, words[at].size()); ++length) {
                const auto [first, last] = known_ideas().phrases.equal_range(words[at].substr(0, length));
                for (auto phrase = first; phrase != last; ++phrase)
                    if (stands_at(phrase->second.words, words, at))
                        found.push_back({&phrase->second, at, at + phrase->second.words.size()});
            }
        for (const Found& one : found) {
            // "Aceite de oliva" is no "aceite" besides.
            const bool is_part = std::ranges::any_of(found, [&](const Found& other) {
                // Only a strictly longer match of the same kind hides another, so two of equal
                // length both stay, as do those of different kinds.
                return other.end - other.start > one.end - one.start && other.start <= one.start &&
                       other.end >= one.end && other.phrase->idea->kind == one.phrase->idea->kind;
            });
            // Whether the idea is denied is read at the first word of its phrase.
            if (!is_part)
                ideas.push_back({one.phrase->idea, place + one.start, sentence.denied[one.start]});
        }
        place += words.size();
    }
    return ideas;
}

}
