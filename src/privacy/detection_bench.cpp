#include "core/bench.h"
#include "core/files.h"
#include "core/text.h"
#include "privacy/scanner.h"

#include <fmt/format.h>

#include <algorithm>
#include <map>

namespace vellamor::privacy
{

namespace
{

// Texts as users write them, separated by lines of "%%". What tells who somebody is stands in braces with its
// kind: "Llama a {nombre:Ana Ruiz}". A question mark as kind: it may be hidden or not. Texts without braces
// are innocent.
constexpr const char* TEXTS = "src/privacy/detection_texts.txt";

struct Datum {
    std::string kind;
    Span span;
};

struct MarkedText {
    std::string text;
    std::vector<Datum> data;
};

MarkedText read_marks(std::string_view source)
{
    static const Pattern mark(R"( \{ ( [^:{}]+ ) : ( [^{}]+ ) \} )");
    MarkedText marked;
    std::size_t position = 0;
    for (const Match& match : mark.find_all(source)) {
        marked.text += source.substr(position, match[0].start - position);
        const std::size_t start = marked.text.size();
        marked.text += match[2].of(source);
        marked.data.push_back({std::string(match[1].of(source)), {start, marked.text.size()}});
        position = match[0].end;
    }
    marked.text += source.substr(position);
    return marked;
}

std::vector<MarkedText> read_texts()
{
    const std::string file = read_file(TEXTS);
    std::vector<MarkedText> texts;
    std::string_view rest = file;
    while (!rest.empty()) {
        const std::size_t end = rest.find("\n%%\n");
        texts.push_back(read_marks(rest.substr(0, end)));
        rest = end == std::string_view::npos ? std::string_view() : rest.substr(end + 4);
    }
    return texts;
}

// What is left of it once the spans are hidden: of a name a word is too much, of anything else a quarter.
bool is_readable(std::string_view text, const Datum& datum, const std::vector<Span>& hidden)
{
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
        if (datum.kind == "nombre" && text::length(word) > 2 &&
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
};

// With details only for the texts that rules may be made after.
void measure(const std::vector<const MarkedText*>& texts, bool with_details)
{
    Scanner scanner(std::make_shared<ResolutionMemory>("salt", std::vector<RememberedDecision>()));
    Tally readable_texts;
    Tally silent_texts;
    Tally alarming_texts;
    std::map<std::string, Tally> readable;
    std::map<std::string, std::size_t> false_reports;
    for (const MarkedText* marked : texts) {
        const auto& [text, data] = *marked;
        std::vector<Span> hidden;
        bool is_critical = false;
        for (const auto& [finding, fingerprint, spans] : scanner.find({"script", "1"}, text)) {
            if (finding.severity == PrivacySeverity::LOW)
                continue;
            is_critical |= finding.severity == PrivacySeverity::CRITICAL;
            hidden.insert(hidden.end(), spans.begin(), spans.end());
            const bool is_true = std::ranges::any_of(data, [&](const Datum& datum) {
                return std::ranges::any_of(spans,
                                           [&](const Span& span) { return span.overlaps(datum.span); });
            });
            // When a patient was seen is theirs too.
            const bool is_of_patient = !data.empty() && finding.category != PrivacyCategory::PERSON_NAME;
            if (is_true || is_of_patient)
                continue;
            ++false_reports[fmt::format(
                "{} {}", finding.rule,
                (finding.severity == PrivacySeverity::CRITICAL ? "CRITICAL" : "MEDIUM"))];
            if (with_details)
                fmt::print("    false {} {}: {}\n",
                           (finding.severity == PrivacySeverity::CRITICAL ? "CRITICAL" : "MEDIUM"),
                           finding.rule, spans.front().of(text));
        }
        bool is_any_readable = false;
        for (const Datum& datum : data) {
            if (datum.kind == "?")
                continue;
            const bool is_left = is_readable(text, datum, hidden);
            is_any_readable |= is_left;
            readable[datum.kind].add(is_left);
            if (is_left && with_details)
                fmt::print("    readable {}: {}\n", datum.kind, datum.span.of(text));
        }
        if (data.empty()) {
            alarming_texts.add(is_critical);
        } else {
            readable_texts.add(is_any_readable);
            silent_texts.add(!is_critical);
            if (!is_critical && with_details)
                fmt::print("    not critical: {}…\n", text::first_characters(text, 80));
        }
    }
    readable_texts.print("texts with data that keep some readable");
    silent_texts.print("texts with data and no critical finding");
    alarming_texts.print("innocent texts with a critical finding");
    for (const auto& [kind, tally] : readable)
        tally.print("readable: " + kind);
    for (const auto& [rule, count] : false_reports)
        fmt::print("  {:<52}{:>5}\n", "false: " + rule, count);
}

const Bench detection_bench("Privacy: what is hidden, and what is reported for nothing", [] {
    const std::vector<MarkedText> texts = read_texts();
    for (const std::size_t half : {0, 1}) {
        std::vector<const MarkedText*> chosen;
        for (std::size_t text = half; text < texts.size(); text += 2)
            chosen.push_back(&texts[text]);
        fmt::print("  The half that {}\n", half == 0 ? "rules are made after" : "is only measured");
        measure(chosen, half == 0);
    }
});

}

}
