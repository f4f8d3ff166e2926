#include "domain/rewritings/ideas.h"

#include "core/text.h"
#include "core/word_lists.h"
#include "domain/claims/phrases.h"
#include "domain/spoken/phrases.h"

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
    std::deque<Idea> ideas;
    std::multimap<std::string, Phrase, std::less<>> phrases;
};

// "Si duele, para." has five.
Words words_and_marks(std::string_view text)
{
    constexpr std::string_view MARKS = ".,;:?!()";
    const std::string folded = claims::lower_without_marks(text);
    Words words;
    std::string_view rest = folded;
    const auto take_marks = [&](std::string_view between) {
        for (const char mark : between)
            if (MARKS.find(mark) != MARKS.npos)
                words.emplace_back(1, mark);
    };
    for (const std::string_view word : text::words(folded)) {
        const auto start = static_cast<std::size_t>(word.data() - rest.data());
        take_marks(rest.substr(0, start));
        words.emplace_back(word);
        rest.remove_prefix(start + word.size());
    }
    take_marks(rest);
    return words;
}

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
                          return known.ends_with('*') ? word.starts_with(known.substr(0, known.size() - 1))
                                                      : word == known;
                      });
}

std::vector<bool> denied_words(const Words& words)
{
    constexpr std::string_view DENIALS[] = {"no",     "sin",     "ni",    "nunca",    "jamas", "tampoco",
                                            "ningun", "ninguna", "nadie", "evita",    "evite", "evitar",
                                            "nada",   "fuera",   "cero",  "prohibido"};
    constexpr std::string_view BORDERS[] = {"pero", "sino", "aunque", "porque"};
    constexpr int REACH = 6;
    std::vector<bool> denied(words.size());
    int left = 0;
    for (std::size_t at = 0; at < words.size(); ++at)
        if (spoken::is_one_of(words[at], DENIALS))
            left = REACH;
        else if (!text::is_plain_letter_or_digit(words[at].front()) || spoken::is_one_of(words[at], BORDERS))
            left = 0;
        else if (left > 0)
            denied[at] = left-- > 0;
    return denied;
}

}

std::vector<NamedIdea> ideas_in(std::string_view text)
{
    struct Found {
        const Phrase* phrase;
        std::size_t start;
        std::size_t end;
    };

    const Words words = words_and_marks(text);
    const std::vector<bool> denied = denied_words(words);
    std::vector<Found> found;
    for (std::size_t at = 0; at < words.size(); ++at)
        for (std::size_t length = 1; length <= std::min(KEY, words[at].size()); ++length) {
            const auto [first, last] = known_ideas().phrases.equal_range(words[at].substr(0, length));
            for (auto phrase = first; phrase != last; ++phrase)
                if (stands_at(phrase->second.words, words, at))
                    found.push_back({&phrase->second, at, at + phrase->second.words.size()});
        }
    std::vector<NamedIdea> ideas;
    for (const Found& one : found) {
        // "Aceite de oliva" is no "aceite" besides.
        const bool is_part = std::ranges::any_of(found, [&](const Found& other) {
            return other.end - other.start > one.end - one.start && other.start <= one.start &&
                   other.end >= one.end && other.phrase->idea->kind == one.phrase->idea->kind;
        });
        if (!is_part)
            ideas.push_back({one.phrase->idea, one.start, denied[one.start]});
    }
    return ideas;
}

}
