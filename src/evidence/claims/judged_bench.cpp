#include "core/bench.h"
#include "core/files.h"
#include "core/text.h"
#include "domain/claims/detection.h"
#include "domain/claims/sentences.h"
#include "evidence/claims/new_claim.h"
#include "evidence/claims/rules.h"
#include "evidence/sources/rules.h"

#include <fmt/format.h>

#include <algorithm>

namespace vellamor::evidence
{

namespace
{

// Of both files, what stands behind this line was never looked at when a rule was written.
constexpr std::string_view KEPT_APART = "== kept apart";
constexpr std::string_view BETWEEN = "%%";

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
        fmt::print("  {:<46}{:>4} of {:<4} ({} %)\n", what, counted, all, all == 0 ? 0 : counted * 100 / all);
    }
};

// Calls use(line, is_kept_apart) with each line of the file.
void read_lines(const char* file, const std::function<void(std::string_view, bool)>& use)
{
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
    // Claims stand in braces.
    void add(std::string_view line, bool with_details)
    {
        for (std::size_t start = 0; start < line.size();) {
            const bool is_claim = line[start] == '{';
            start += is_claim ? 1 : 0;
            const std::size_t end = std::min(line.find(is_claim ? '}' : '{', start), line.size());
            for (const std::string_view sentence : claims::split_sentences(line.substr(start, end - start))) {
                const bool is_found = claims::classify_sentence(sentence).has_value();
                (is_claim ? found : false_ones).add(is_found);
                if (with_details && is_found != is_claim)
                    fmt::print("  {} {}\n", is_claim ? "missed:" : "false: ", sentence);
            }
            start = end + (is_claim ? 1 : 0);
        }
    }

    void print() const
    {
        found.print("claims found");
        false_ones.print("other sentences called claims");
    }

private:
    Tally found;
    Tally false_ones;
};

// A claim that cites a new article, of which the services tell nothing but its abstract.
Claim judged(std::string_view sentence, const std::string& title, const std::string& abstract_text)
{
    SourceRecord source = new_source(SourceProvider::PUBMED);
    source.title = title;
    source.evidence_type = classify_evidence_type({}, title);
    source.abstract_text = abstract_text;
    source.validation_status = SourceValidationStatus::VALIDATED;
    Claim claim = new_claim(sentence, claims::classify_sentence(sentence).value_or(ClaimKind::FACTUAL));
    claim.links = {{.source_id = source.id,
                    .evidence_span_id = {},
                    .relation = EvidenceRelation::SUPPORTS,
                    .source_version = source.version}};
    Evidence evidence;
    const std::string id = source.id;
    evidence.sources.try_emplace(id, std::move(source), SourceTexts{title, abstract_text, {}}, "");
    apply_rules(claim, evidence);
    return claim;
}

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

template <class Results>
void judge_file(const char* file)
{
    Results known;
    Results apart;
    read_lines(file, [&](std::string_view line, bool is_kept_apart) {
        (is_kept_apart ? apart : known).add(line, !is_kept_apart);
    });
    fmt::print("Those by which the rules were written:\n");
    known.print();
    fmt::print("Those kept apart:\n");
    apart.print();
}

const Bench sentences("claims: judged sentences",
                      [] { judge_file<SentenceResults>("src/domain/claims/texts.txt"); });
const Bench pairs("claims: judged pairs", [] { judge_file<PairResults>("src/evidence/claims/pairs.txt"); });

}

}
