#pragma once

#include "domain/records/claims.h"
#include "domain/spanish/figures/amounts.h"
#include "evidence/claims/coverage.h"
#include "evidence/claims/readings.h"
#include "evidence/sources/texts.h"

#include <map>
#include <set>

namespace vellamor::evidence
{

enum class Population { CHILDREN, PREGNANCY, OLDER_PEOPLE };

// The numbers of a text, among which those of a claim are looked for.
class FigureSet
{
public:
    void add(std::string_view text, bool point_decimal);
    // Whether a number of the text is this one, or is rounded to it.
    bool has(const Figure& figure) const;
    // Then 30 patients are no 30 %.
    bool has_percentage(const Figure& figure) const;

private:
    // By value, with the number of decimals.
    using Figures = std::set<std::pair<double, std::uint8_t>>;

    static bool has(const Figures& figures, const Figure& figure);

    Figures figures;
    Figures percentages;
};

// A source as claims are compared with it. Its texts may be long, so they are read once for all claims.
class KnownSource
{
public:
    KnownSource(SourceRecord source, SourceTexts texts, std::string note);

    const SourceRecord record;
    // What a check of its identifier has said.
    const std::string validation_note;
    const bool has_fulltext;
    // More than its title.
    const bool has_text;

    // Capitals and white space don't matter.
    bool contains(SpanLocation location, std::string_view quote) const;
    bool contains(std::string_view quote) const;

    bool tells_of(const Term& term) const { return passage.mentions(term); }

    bool tells_of(const Amount& time) const { return is_told(time, amounts); }

    // Whether one of the words begins so, in either language. Folded.
    bool names(claims::Phrases beginnings) const;

    FigureSet figures;
    FigureSet fulltext_figures;
    // Hazard ratios, odds ratios and the like.
    std::vector<double> ratios;
    Passage passage;
    // Sentences that tell of no significant difference.
    std::vector<Passage> null_results;

    // What the abstract tells of the study.
    std::shared_ptr<const StudyReading> study;
    // The figures of the abstract, with what they count.
    std::vector<Amount> amounts;
    // Of these, those that one sentence sets against each other: "7.3% versus 15.3%".
    std::vector<std::pair<double, double>> compared_amounts;
    // Those of the whole paper, which are read when the first claim asks for them.
    const std::vector<Amount>& fulltext_amounts() const;
    // As the service tells it, or else as the abstract does.
    EvidenceType design{};
    bool speaks_of_relative = false;
    // Animals or cells, and no people.
    bool is_preclinical = false;
    std::set<Population> populations;

private:
    void read_study();

    const SourceTexts texts;
    const TextLanguage language;
    mutable std::optional<std::vector<Amount>> amounts_of_fulltext;
    // All that can be read of it, in its words alone.
    std::string words;
    // Made when the first quote is looked for.
    mutable std::map<SpanLocation, std::string> quotable_texts;
};

}
