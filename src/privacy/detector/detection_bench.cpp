#include "core/bench.h"
#include "core/text.h"
#include "privacy/detector/judgement.h"
#include "privacy/detector/learning.h"
#include "privacy/detector/text_length.h"
#include "privacy/detector/words.h"
#include "privacy/scanner.h"

#include <fmt/format.h>

#include <algorithm>
#include <map>

namespace vellamor::privacy
{

namespace
{

// What is left of it once the spans are hidden: of a name a word is too much, of anything else a quarter.
bool is_readable(std::string_view text, const MarkedDatum& datum, const std::vector<Span>& hidden)
{
    static const WordList titles("don dona dna sr sra srta senor senora");
    std::string rest;
    for (std::size_t at = datum.span.start; at < datum.span.end; ++at)
        rest += std::ranges::any_of(hidden,
                                    [&](const Span& span) {
                                        return span.contains({at, at + 1});
                                    })
                    ? ' '
                    : text[at];
    std::size_t left = 0;
    for (const std::string_view word : text::words(rest)) {
        if (datum.kind == "nombre" && text::length(word) > 2 && !titles.contains(word) &&
            text::is_upper_case(text::first_character(word)))
            return true;
        left += word.size();
    }
    return left * 4 > datum.span.size();
}

struct Tally {
    std::size_t all = 0;
    std::size_t bad = 0;

    void add(bool is_bad)
    {
        ++all;
        bad += is_bad;
    }

    void print(const std::string& what) const { fmt::print("  {:<52}{:>5} of {}\n", what, bad, all); }

    // The share of them that may be bad, in percent.
    void print(const std::string& what, std::size_t allowed) const
    {
        fmt::print("  {:<52}{:>5} of {:<5} (at most {}){}\n", what, bad, all, all * allowed / 100,
                   bad * 100 > all * allowed ? "  TOO MANY" : "");
    }
};

// How many of a hundred texts may be judged wrongly. A long one has more places for it.
struct Limits {
    std::size_t silent = 0;
    std::size_t readable = 0;
    std::size_t alarming = 0;
};

constexpr Limits SHORT{.silent = 5, .readable = 9, .alarming = 4};
constexpr Limits LONG{.silent = 8, .readable = 10, .alarming = 30};

class Results
{
public:
    void add(const MarkedText& marked, bool with_details)
    {
        const auto& [text, data, writer] = marked;
        std::vector<Span> hidden;
        std::vector<std::string> faults;
        bool is_critical = false;
        for (const auto& [finding, fingerprint, spans, track] : scanner.find({"script", "1"}, text)) {
            if (!needs_attention(finding))
                continue;
            is_critical |= finding.severity == PrivacySeverity::CRITICAL;
            hidden.insert(hidden.end(), spans.begin(), spans.end());
            const bool is_true = std::ranges::any_of(data, [&](const MarkedDatum& datum) {
                return std::ranges::any_of(spans,
                                           [&](const Span& span) { return span.overlaps(datum.span); });
            });
            // When a patient was seen is theirs too.
            const bool is_of_patient = !data.empty() && finding.category != PrivacyCategory::PERSON_NAME;
            if (is_true || is_of_patient)
                continue;
            const std::string what = fmt::format("false {} {}", to_text(finding.severity), finding.rule);
            ++false_reports[what];
            faults.push_back(fmt::format("{}: {}", what, spans.front().of(text)));
        }
        bool is_any_readable = false;
        for (const MarkedDatum& datum : data) {
            if (datum.kind == "?")
                continue;
            const bool is_left = is_readable(text, datum, hidden);
            is_any_readable |= is_left;
            readable[datum.kind].add(is_left);
            if (is_left)
                faults.push_back(fmt::format(
                    "readable {}{}: {}",
                    std::ranges::any_of(hidden, [&](const Span& span) { return span.overlaps(datum.span); })
                        ? "part of "
                        : "",
                    datum.kind, datum.span.of(text)));
        }
        // Whether somebody is known by such a story, only a person can tell.
        if (!data.empty() &&
            std::ranges::all_of(data, [](const MarkedDatum& datum) { return datum.kind == "?"; }))
            return;
        if (data.empty()) {
            alarming_texts.add(is_critical);
            changed_texts.add(!hidden.empty());
        } else {
            silent_texts.add(!is_critical);
            readable_texts.add(is_any_readable);
            if (!is_critical)
                faults.emplace_back("nothing critical");
        }
        if (with_details && !faults.empty())
            fmt::print("    {}…\n      {}\n", text.substr(0, text.find('\n')), fmt::join(faults, "\n      "));
    }

    // A text goes to an AI as it is unless something critical was found in it.
    void print(const std::string& title, const Limits& limits) const
    {
        if (silent_texts.all + alarming_texts.all == 0)
            return;
        fmt::print("  {}\n", title);
        silent_texts.print("texts with data and no critical finding", limits.silent);
        readable_texts.print("texts with data that keep some readable", limits.readable);
        alarming_texts.print("innocent texts with a critical finding", limits.alarming);
        changed_texts.print("innocent texts changed by hiding", 18);
        for (const auto& [kind, tally] : readable)
            tally.print("readable: " + kind);
        for (const auto& [what, count] : false_reports)
            fmt::print("  {:<52}{:>5}\n", what, count);
    }

private:
    Scanner scanner{std::make_shared<ResolutionMemory>("salt", std::vector<RememberedDecision>())};
    Tally silent_texts;
    Tally readable_texts;
    Tally alarming_texts;
    Tally changed_texts;
    std::map<std::string, Tally> readable;
    std::map<std::string, std::size_t> false_reports;
};

// A long text has more places for a mistake than a short one.
class ResultsByLength
{
public:
    void add(const MarkedText& marked, bool with_details)
    {
        (is_long(marked.text) ? long_ones : short_ones).add(marked, with_details);
    }

    void print(const std::string& title) const
    {
        short_ones.print(title + "short texts", SHORT);
        long_ones.print(title + "long texts", LONG);
    }

private:
    Results short_ones;
    Results long_ones;
};

// Each text is judged by what was learned from other writers' texts.
void measure_learning()
{
    constexpr std::size_t LATEST_WRITERS = 20;
    const std::vector<MarkedText> texts = read_marked_texts();
    const std::vector<std::string> learned = learn_by_parts(texts);
    const std::vector<MarkedText> mentions = mentions_made_of(texts);
    ResultsByLength all;
    ResultsByLength latest;
    ResultsByLength within;
    for (std::size_t part = 0; part < PARTS; ++part) {
        replace_clues(learned[part]);
        for (const MarkedText& text : texts) {
            if (part_of(text) != part)
                continue;
            all.add(text, false);
            if (text.writer + LATEST_WRITERS > texts.back().writer)
                latest.add(text, true);
        }
        for (const MarkedText& text : mentions)
            if (part_of(text) == part)
                within.add(text, true);
    }
    all.print("all ");
    latest.print("the latest writers' ");
    within.print("one sentence in innocent ");
}

// "TEXTS=FILE ./dev bench hidden" measures the marked texts of that file instead, by what the program knows.
const Bench detection_bench("Privacy: what is hidden, and what is reported for nothing", [] {
    const char* const file = std::getenv("TEXTS");
    if (!file) {
        measure_learning();
        return;
    }
    ResultsByLength results;
    for (const MarkedText& marked : read_marked_texts(file))
        results.add(marked, true);
    results.print("");
});

}

}
