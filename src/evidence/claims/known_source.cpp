#include "evidence/claims/known_source.h"

#include "core/pattern.h"
#include "core/text.h"
#include "evidence/claims/phrases.h"
#include "evidence/claims/quotes.h"
#include "evidence/claims/sentences.h"

#include <algorithm>
#include <cmath>

namespace vellamor::evidence
{

namespace
{

constexpr double TOLERANCE = 1e-9;

// What is looked for in sources is written in these lists as words(text) gives it.
constexpr std::string_view NULL_RESULTS[] = {"no significant difference",
                                             "not significantly",
                                             "did not reduce",
                                             "did not improve",
                                             "did not differ",
                                             "no evidence of",
                                             "no evidence that",
                                             "was not associated",
                                             "were not associated",
                                             "no benefit",
                                             "nonsignificant",
                                             "non significant",
                                             "no significant causal"};
constexpr std::string_view PRECLINICAL[] = {" mice ",        " mouse ",    " rats ",      " rat model",
                                            " murine ",      " in vitro ", " zebrafish ", " cell line",
                                            " animal model", " rodent"};
// Mice are randomized too.
constexpr std::string_view PEOPLE[] = {"patients",    "participants", "women",        " men ",
                                       "children",    "adults",       "volunteers",   "cohort",
                                       "individuals", "infants",      "subjects with"};
// A title that says so is believed, whatever the abstract tells of the patients who may profit one day.
constexpr std::string_view PRECLINICAL_TITLES[] = {" in mice ",      " in rats ",     " mouse model",
                                                   " rat model",     " murine model", " in vitro ",
                                                   " in zebrafish ", " animal model"};
constexpr std::string_view CHILDREN[] = {"child",     "pediatric", "paediatric", "infant",
                                         "adolescen", "neonat",    "newborn",    "boys",
                                         "girls",     "baby",      "babies",     "offspring"};
constexpr std::string_view PREGNANCY[] = {"pregnan", "gestation", "antenatal", "prenatal", "maternal"};
constexpr std::string_view OLDER_PEOPLE[] = {"older", "elderly", "aged 65", "geriatric", "dementia"};

// Small letters, one blank around each word, and nothing else.
std::string words(std::string_view text)
{
    const std::string plain = folded(text);
    return " " + text::join(text::words(plain), " ") + " ";
}

bool holds(std::string_view words, Phrases phrases)
{
    return std::ranges::any_of(phrases,
                               [&](std::string_view phrase) { return words.find(phrase) != words.npos; });
}

bool is_spanish(const SourceRecord& source)
{
    const std::string language = text::lower(source.language.value_or(""));
    return language.starts_with("es") || language.starts_with("spa");
}

// The abbreviations count in capitals only: "placebo or 0.5 mg" is no odds ratio.
std::vector<double> find_ratios(std::string_view text)
{
    static const Pattern ratio(
        R"((?:(?i:odds[ ]ratio|hazard[ ]ratio|rate[ ]ratio|risk[ ]ratio|relative[ ]risk|riesgo[ ]relativo|razón[ ]de[ ](?:tasas|riesgos|probabilidades|momios)|razon[ ]de[ ](?:tasas|riesgos|probabilidades|momios))|\b(?:[aA]?(?:RR|HR|OR)|IRR)\b)[^0-9]{0,30}(\d+)(?:[.,]|·)(\d+))");
    std::vector<double> ratios;
    for (const Match& match : ratio.find_all(text))
        if (const auto value =
                text::to_number<double>(fmt::format("{}.{}", match[1].of(text), match[2].of(text))))
            ratios.push_back(*value);
    return ratios;
}

}

void FigureSet::add(std::string_view text, bool point_decimal)
{
    for (const Figure& figure : find_figures(text, point_decimal))
        if (!is_confidence_level(text, figure))
            figures.emplace(figure.value, figure.decimals);
}

bool FigureSet::has(const Figure& figure) const
{
    const double scale = std::pow(10, figure.decimals);
    const double reach = 0.5 / scale + TOLERANCE;
    return std::any_of(figures.lower_bound({figure.value - reach, 0}),
                       figures.upper_bound({figure.value + reach, UINT8_MAX}), [&](const auto& known) {
                           const auto& [value, decimals] = known;
                           const double rounded =
                               decimals > figure.decimals ? std::round(value * scale) / scale : value;
                           return std::abs(rounded - figure.value) < TOLERANCE;
                       });
}

KnownSource::KnownSource(SourceRecord source, const SourceTexts& texts, std::string note)
    : record(std::move(source)), validation_note(std::move(note)), has_fulltext(texts.fulltext.has_value()),
      has_text(has_fulltext || !text::trim(texts.abstract_text.value_or("")).empty()),
      passage(available_text(texts))
{
    const std::string summary = texts.title + "\n" + texts.abstract_text.value_or("");
    const std::string text = available_text(texts);
    const std::string said = words(text);

    quotable_texts[SpanLocation::TITLE] = quotable(texts.title);
    if (texts.abstract_text)
        quotable_texts[SpanLocation::ABSTRACT] = quotable(*texts.abstract_text);
    if (texts.fulltext)
        quotable_texts[SpanLocation::FULL_TEXT] = quotable(*texts.fulltext);

    const bool point_decimal = !is_spanish(record);
    figures.add(summary, point_decimal);
    if (texts.fulltext)
        fulltext_figures.add(*texts.fulltext, point_decimal);
    ratios = find_ratios(text);
    speaks_of_relative = said.find("relative") != said.npos;

    for (const std::string_view sentence : split_sentences(text))
        if (holds(words(sentence), NULL_RESULTS))
            null_results.emplace_back(sentence);
    for (const std::string_view sentence : split_sentences(summary))
        if (const Effect effect = effect_in(sentence); effect != Effect::UNSAID)
            results.push_back({Passage(sentence), effect});

    is_preclinical =
        holds(words(texts.title), PRECLINICAL_TITLES) || (holds(said, PRECLINICAL) && !holds(said, PEOPLE));
    for (const auto& [population, names] : {std::pair(Population::CHILDREN, Phrases(CHILDREN)),
                                            {Population::PREGNANCY, Phrases(PREGNANCY)},
                                            {Population::OLDER_PEOPLE, Phrases(OLDER_PEOPLE)}})
        if (holds(said, names))
            populations.insert(population);
}

bool KnownSource::contains(SpanLocation location, std::string_view quote) const
{
    const auto text = quotable_texts.find(location);
    const std::string wanted = quotable(quote);
    return text != quotable_texts.end() && !wanted.empty() && text->second.find(wanted) != std::string::npos;
}

bool KnownSource::contains(std::string_view quote) const
{
    return std::ranges::any_of(quotable_texts, [&](const auto& text) { return contains(text.first, quote); });
}

}
