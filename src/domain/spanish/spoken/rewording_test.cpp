/*
 * Checks the alignment and the times that follow from it. Cases from a JSON file cover the
 * phrases, and fixed sentences are compared as text with their times. Two more tests reword over
 * and over, to see that heard words keep their times or find them again. A made-up recording with
 * simple times goes in, and a printed line comes out to compare.
 */
#include "domain/spanish/spoken/rewording.h"

#include "core/files.h"
#include "core/json.h"
#include "core/text.h"
#include "domain/spoken_words.h"

#include <fmt/format.h>
#include <gtest/gtest.h>

#include <random>

namespace vellamor::spoken
{

namespace
{

constexpr std::int64_t MS = 1'000'000;

// Each word lasts a second.
std::vector<Word> said(std::string_view text)
{
    std::vector<Word> words;
    for (const std::string_view word : text::split_white_space(text)) {
        // The count so far gives the start, so the third word lies at 2000-3000 ms. The confidence
        // is there to see whether it is kept.
        const auto start = static_cast<std::int64_t>(words.size()) * 1000 * MS;
        words.push_back({std::string(word), start, start + 1000 * MS, 0.5F});
    }
    return words;
}

// "hola 0-500 mundo 500-900", in milliseconds.
std::string told(const std::vector<Word>& words)
{
    std::string text;
    // Whole milliseconds, rounded down: a start at 500,000,001 ns reads as 500.
    for (const Word& word : words)
        text += fmt::format("{}{} {}-{}", text.empty() ? "" : " ", word.text, word.start_ns / MS,
                            word.end_ns / MS);
    return text;
}

}

TEST(Rewording, PutsWhatWasWrittenBesideWhatWasHeard)
{
    // The path is relative, so the test must run from the directory that holds src.
    const Json cases = parse_json(read_file("src/domain/spanish/spoken/rewording_cases.json"));
    for (const Json& example : cases.as_array()) {
        const auto heard = text::split_white_space(std::string_view(example.at("heard").as_string()));
        const auto written = text::split_white_space(std::string_view(example.at("written").as_string()));
        const auto words = [](const std::vector<std::string_view>& all, const WordSpan& span) {
            return fmt::format("{}", fmt::join(all.begin() + static_cast<std::ptrdiff_t>(span.first),
                                               all.begin() + static_cast<std::ptrdiff_t>(span.end), " "));
        };
        std::vector<std::string> phrases;
        for (const Phrase& phrase : align(heard, written)) {
            const std::string old = words(heard, phrase.heard);
            const std::string anew = words(written, phrase.written);
            // Compared as written, so words that differ only in a capital letter still show as a
            // pair.
            phrases.push_back(old == anew ? old : old + "=" + anew);
        }
        EXPECT_EQ(fmt::format("{}", fmt::join(phrases, "|")),
                  std::string_view(example.at("phrases").as_string()));
    }
}

TEST(Rewording, NewWordsTakeTheTimeOfThoseThatTheyReplace)
{
    // In the first row one word takes the time of three, in the second two words share one second.
    // The last row shows that a dropped word leaves its time empty: "baja" still starts at 1000.
    const struct {
        std::string_view heard;
        std::string_view written;
        std::string_view becomes;
    } cases[] = {
        {"El omega tres no cura", "Omega-3 no cura", "Omega-3 0-3000 no 3000-4000 cura 4000-5000"},
        {"Omega-3 no", "uno dos no", "uno 0-500 dos 500-1000 no 1000-2000"},
        // What was heard besides lies in the time of its neighbour, which keeps it.
        {"baja la sal", "baja a la sal", "baja 0-1000 a 500-1000 la 1000-2000 sal 2000-3000"},
        {"baja la sal", "Sí, baja la sal", "Sí, 0-500 baja 0-1000 la 1000-2000 sal 2000-3000"},
        {"Pues baja la sal", "baja la sal", "baja 1000-2000 la 2000-3000 sal 3000-4000"},
    };

    for (const auto& [heard, written, becomes] : cases)
        EXPECT_EQ(told(reword(said(heard), said(heard), written)), becomes);
    // "sal" is written as it was heard and keeps its confidence, while "la" lost its capital and
    // the confidence with it.
    EXPECT_TRUE(reword(said("La sal"), said("La sal"), "la sal")[1].confidence);
    EXPECT_FALSE(reword(said("La sal"), said("La sal"), "la sal")[0].confidence);
    // The longer word gets the larger share. A range that ends before it starts gives words
    // without length, all at its start.
    EXPECT_EQ(told(spread_words(" a  bcd", {1000 * MS, 2000 * MS})), "a 1000-1333 bcd 1333-2000");
    EXPECT_EQ(told(spread_words("a b", {1000 * MS, 500 * MS})), "a 1000-1000 b 1000-1000");
}

TEST(Rewording, GoingBackFindsTheOldTimes)
{
    const auto heard = said("El omega tres no cura la artrosis");
    const std::string_view texts[] = {"Omega-3 no cura la artrosis", "Omega-3 no cura nada", "El omega tres",
                                      "No cura la artrosis del todo", "Una cosa y otra"};
    for (const std::string_view one : texts)
        for (const std::string_view other : texts) {
            // The first result is what the second rewording knows, while heard stays the same
            // throughout. From it come back the words that a text in between had dropped.
            const auto words = reword(reword(heard, heard, one), heard, other);
            EXPECT_EQ(told(reword(words, heard, "El omega tres no cura la artrosis")), told(heard))
                << one << other;
        }
}

// Whoever corrects a sentence again and again, anywhere in it.
TEST(Rewording, MovesNoOtherWord)
{
    // Always the same seed, so that a failure comes back on the next run.
    std::mt19937 random(7); // NOLINT
    const auto any = [&](std::size_t count) {
        return std::uniform_int_distribution<std::size_t>(0, count)(random);
    };
    std::vector<Word> heard;
    for (std::size_t number = 0; number < 40; ++number)
        heard.push_back({fmt::format("w{}", number),
                         static_cast<std::int64_t>(number) * 300 * MS,
                         static_cast<std::int64_t>(number) * 300 * MS + 250 * MS,
                         {}});
    for (int talk = 0; talk < 50; ++talk) {
        auto words = heard;
        for (int time = 0; time < 10; ++time) {
            const auto before = words;
            std::vector<std::string> written;
            for (const Word& word : words)
                written.push_back(word.text);
            // Leaves room for the two words that may be erased. At most two go in each round, so
            // at least 20 of the 40 remain after ten rounds and the subtraction can't wrap.
            const auto first = written.begin() + static_cast<std::ptrdiff_t>(any(written.size() - 3));
            const auto next = written.erase(first, first + static_cast<std::ptrdiff_t>(any(2)));
            written.insert(next, any(3), fmt::format("n{}", time));
            words = reword(before, heard, fmt::format("{}", fmt::join(written, " ")));
            // The order is checked further down by start plus end, which is twice the middle: 100
            // ms of slack let a middle lie up to 50 ms before the previous one.
            ASSERT_EQ(words.size(), written.size());
            for (const Word& word : words)
                if (word.text != fmt::format("n{}", time) && word.text.starts_with('w')) {
                    // Names with w are unique and are only erased, never added, so the search
                    // finds the right one.
                    const auto known = std::ranges::find(heard, word.text, &Word::text);
                    EXPECT_EQ(word.start_ns, known->start_ns);
                    EXPECT_EQ(word.end_ns, known->end_ns);
                }
            // Words within words within words may lie a moment beside each other.
            for (std::size_t word = 1; word < words.size(); ++word)
                EXPECT_GE(words[word].start_ns + words[word].end_ns,
                          words[word - 1].start_ns + words[word - 1].end_ns - 100 * MS);
        }
    }
}

}
