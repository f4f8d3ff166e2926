/*
 * Measures how often the program's judgement agrees with marked examples, and prints the counts as
 * shares. One bench classifies marked sentences as claims or not, with the clues learned anew for
 * each tenth of the people. The other reads a file of sources and claims, runs the rules on each
 * pair and checks whether findings stand in the way. Both keep two sets of tallies, one for
 * examples that were learned from or written against and one for those kept apart, and only the
 * first prints its mistakes one by one.
 */
#include "core/bench.h"
#include "core/files.h"
#include "core/text.h"
#include "domain/spanish/claims/detection.h"
#include "domain/spanish/claims/marked_texts.h"
#include "domain/spanish/claims/sentence_clues.h"
#include "evidence/claims/new_claim.h"
#include "evidence/claims/rules.h"
#include "evidence/sources/rules.h"

#include <fmt/format.h>

#include <algorithm>

namespace vellamor::evidence
{

namespace
{

// What stands behind this line was never looked at when a rule was written.
constexpr std::string_view KEPT_APART = "== kept apart";
// A line that is just this is skipped, so it never becomes part of an abstract.
constexpr std::string_view BETWEEN = "%%";

// Counts cases and how many of them meet a condition; whether a high share is good depends on the
// label it is printed with.
struct Tally {
    std::size_t all = 0;
    std::size_t counted = 0;

    void add(bool counts)
    {
        ++all;
        counted += counts;
    }

    void print(std::string_view what) const
    {
        // Whole-number division cuts the share off: 2 of 3 prints 66 %. With no cases it prints 0,
        // as the division would fail.
        fmt::print("  {:<46}{:>4} of {:<4} ({} %)\n", what, counted, all, all == 0 ? 0 : counted * 100 / all);
    }
};

// Calls use(line, is_kept_apart) with each line of the file.
void read_lines(const char* file, const std::function<void(std::string_view, bool)>& use)
{
    // The lines are views into this text, so a callback must copy what it keeps after the reading
    // ends.
    const std::string text = read_file(file);
    bool is_kept_apart = false;
    for (const std::string_view line : text::split(text, '\n'))
        if (line.starts_with("== "))
            is_kept_apart = line == KEPT_APART;
        else
            use(line, is_kept_apart);
}

class SentenceResults
{
public:
    void add(const claims::MarkedSentence& sentence, bool with_details)
    {
        const bool is_claim = sentence.kind.has_value();
        // Judged with the clues in force at this moment, so the result depends on which were set
        // last.
        const auto kind = claims::classify_sentence(sentence.text);
        (is_claim ? found : false_ones).add(kind.has_value());
        // Counts only claims that were found, so its total is the number found and not the number
        // of claims.
        if (kind && is_claim)
            right_kinds.add(kind == sentence.kind);
        // A claim that was found but given the wrong kind goes to the second branch, where the
        // kind must be set.
        if (with_details && kind.has_value() != is_claim)
            fmt::print("  {} {}\n", is_claim ? "missed:" : "false: ", sentence.text);
        else if (with_details && kind != sentence.kind)
            fmt::print("  {}: {}\n", to_text(*kind), sentence.text);
    }

    void print() const
    {
        found.print("claims found");
        false_ones.print("other sentences called claims");
        right_kinds.print("claims of the right kind");
    }

private:
    Tally found;
    Tally false_ones;
    Tally right_kinds;
};

// Each tenth of the people is judged by what was learned from all others.
void judge_sentences()
{
    constexpr std::uint64_t PARTS = 10;
    const auto sentences = claims::read_marked_texts();
    const auto part_of = [](const std::string& person) { return learning::hash_of(person) % PARTS; };
    // Filled before the loop below, which replaces the clues the classifier works with.
    SentenceResults apart;
    for (const auto& sentence : sentences)
        if (sentence.is_kept_apart)
            apart.add(sentence, false);
    SentenceResults known;
    for (std::uint64_t part = 0; part < PARTS; ++part) {
        // The condition names the people to leave out: in round 3, those whose hash ends in 3 are
        // not learned from, and just these are judged afterwards. Splitting by person keeps one
        // person's sentences from being on both sides.
        claims::replace_clues(claims::lesson_of(sentences, [&](const std::string& person) {
                                  return part_of(person) == part;
                              }).learn());
        for (const auto& sentence : sentences)
            if (!sentence.is_kept_apart && part_of(sentence.person) == part)
                known.add(sentence, true);
    }
    // Otherwise the clues of the last round, which lack a tenth of the people, would stay in
    // force.
    claims::replace_clues(claims::lesson_of(sentences).learn());
    fmt::print("Those learned from, each judged without knowing the person:\n");
    known.print();
    fmt::print("Those kept apart:\n");
    apart.print();
}

// A claim that cites a new article, of which the services tell nothing but its abstract.
Claim judged(std::string_view sentence, const std::string& title, const std::string& abstract_text)
{
    SourceRecord source = new_source(SourceProvider::PUBMED);
    source.title = title;
    source.evidence_type = classify_evidence_type({}, title);
    source.abstract_text = abstract_text;
    source.validation_status = SourceValidationStatus::VALIDATED;
    // A sentence that isn't recognized as a claim is still judged, as a factual one.
    Claim claim = new_claim(sentence, claims::classify_sentence(sentence).value_or(ClaimKind::FACTUAL));
    claim.links = {{.source_id = source.id,
                    .evidence_span_id = {},
                    .relation = EvidenceRelation::SUPPORTS,
                    .source_version = source.version}};
    Evidence evidence;
    // Copied first, since the record that holds it is moved away in the same call.
    const std::string id = source.id;
    evidence.sources.try_emplace(id, std::move(source), SourceTexts{title, abstract_text, {}}, "");
    apply_rules(claim, evidence);
    return claim;
}

// Reads sources and claims line by line. "# " starts a source and empties the abstract, "+ " is a
// sound claim and "- " a misleading one, and other lines add to the abstract. A claim is judged by
// the abstract lines above it, so they must come first. All three tallies count mistakes.
class PairResults
{
public:
    void add(std::string_view line, bool with_details)
    {
        if (line.starts_with("# ")) {
            title = line.substr(2);
            abstract_text.clear();
        } else if (line.starts_with("+ ") || line.starts_with("- ")) {
            const bool misleads = line.front() == '-';
            const Claim claim = judged(line.substr(2), title, abstract_text);
            const bool is_free = obstacles(claim).empty();
            const bool is_blocked = claim.status == ReviewStatus::BLOQUEADO;
            if (misleads)
                let_through.add(is_free);
            else {
                hindered.add(!is_free);
                blocked.add(is_blocked);
            }
            // Equal in both cases of a mistake: misleading and free, or sound and not free.
            if (with_details && misleads == is_free) {
                fmt::print("  {} {}\n", misleads ? "let through:" : "hindered:   ", claim.text);
                for (const ReviewFinding& finding : claim.findings)
                    if (finding.severity != ReviewSeverity::INFO)
                        fmt::print("      {}: {}\n", finding.rule, finding.message);
            }
        } else if (line != BETWEEN) {
            abstract_text.append(line).append("\n");
        }
    }

    void print() const
    {
        let_through.print("misleading pairs without a finding");
        hindered.print("sound pairs with a finding in the way");
        blocked.print("sound pairs that are blocked");
    }

private:
    std::string title;
    std::string abstract_text;
    Tally let_through;
    Tally hindered;
    Tally blocked;
};

void judge_pairs(const char* file)
{
    PairResults known;
    PairResults apart;
    // Mistakes are printed while the file is read, so they come before both headings.
    read_lines(file, [&](std::string_view line, bool is_kept_apart) {
        (is_kept_apart ? apart : known).add(line, !is_kept_apart);
    });
    fmt::print("Those by which the rules were written:\n");
    known.print();
    fmt::print("Those kept apart:\n");
    apart.print();
}

const Bench sentences("claims: judged sentences", judge_sentences);
const Bench pairs("claims: judged pairs", [] { judge_pairs("src/evidence/claims/pairs.txt"); });

}

}
