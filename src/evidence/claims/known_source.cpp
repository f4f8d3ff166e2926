/*
 * Reads a source once and prepares what claims are later compared with: its words, figures,
 * amounts, ratios, null results, study design and populations. The constructor does nearly all the
 * work, and its order matters, as later steps use the words, amounts and language found earlier.
 * Quotable texts and the amounts of the full text are made only when first asked for, and then
 * kept. Figures are matched with rounding, so that a claim may state a number less exactly than
 * the source does.
 */
#include "evidence/claims/known_source.h"

#include "core/pattern.h"
#include "core/text.h"
#include "domain/spanish/claims/drugs.h"
#include "domain/spanish/claims/phrases.h"
#include "domain/spanish/prose.h"
#include "evidence/claims/quotes.h"
#include "evidence/claims/studies.h"

#include <algorithm>
#include <cmath>
#include <ranges>

namespace vellamor::evidence
{

using namespace claims;

namespace
{

// Decimal fractions such as 0.1 have no exact double, so values that should be equal may differ in
// the last digits.
constexpr double TOLERANCE = 1e-9;

// Looked for in a folded sentence.
constexpr std::string_view NULL_RESULTS[] = {"sin diferencias significativas",
                                             "no hubo diferencias",
                                             "no se encontraron diferencias",
                                             "no se observaron diferencias",
                                             "no redujo",
                                             "no mejoro",
                                             "no fue significativ",
                                             "no significant difference",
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
                                             "non-significant",
                                             "non significant",
                                             "no significant causal"};
// All others in its words alone.
constexpr std::string_view ANIMALS[] = {
    " ratones ", " raton ",    " ratas ",  " roedores ",  " modelo animal", " mice ", " mouse ",
    " rats ",    " rat model", " murine ", " zebrafish ", " animal model",  " rodent"};
// A space at an end of a phrase marks the edge of a word. " cell line" has none at its end and so
// finds "cell lines" too.
constexpr std::string_view CELLS[] = {" lineas celulares ", " linea celular ", " celulas en cultivo ",
                                      " in vitro ", " cell line"};
// Mice are randomized too.
constexpr std::string_view PEOPLE[] = {
    "pacientes", "participantes", "mujeres",    " hombres ", " ninos ",      "adultos", "voluntari",
    "cohorte",   "individuos",    " personas ", "patients",  "participants", "women",   " men ",
    "children",  "adults",        "volunteers", "cohort",    "individuals",  "infants", "subjects with"};
// Mostly beginnings or parts of words: "adolescen" finds "adolescents" and "adolescencia". " nino"
// needs its space, or it would be found in "femenino".
constexpr std::string_view CHILDREN[] = {
    "toddler",      "pupils",     " prematur",  " preterm", "teenage",   " lactantes",
    " nino",        " nina",      "pediatr",    "lactante", "escolares", "recien nacid",
    "child",        "pediatric",  "paediatric", "infant",   "adolescen", "neonat",
    "newborn",      "boys",       "fetal",      "fetus",    "foetal",    "foetus",
    "birth weight", "live birth", "girls",      "baby",     "babies",    "offspring"};
// "embaraz" finds "embarazo" as well as "embarazada".
constexpr std::string_view PREGNANCY[] = {"embaraz",   "gestante", "pregnan", "gestation",
                                          "antenatal", "prenatal", "maternal"};
constexpr std::string_view OLDER_PEOPLE[] = {
    "personas mayores", "mayores de 6", "mayores de 7", "ancian",  "edad avanzada", "aged 6",    "aged 7",
    "aged 8",           "residencias",  "older",        "elderly", "aged 65",       "geriatric", "dementia"};

bool holds(std::string_view text, Phrases phrases)
{
    return std::ranges::any_of(phrases, [&](std::string_view phrase) { return occurs_in(text, phrase); });
}

// Of the text between two numbers.
bool joins_numbers(std::string_view text)
{
    // The whole text between the numbers must be one of these. " to " joins them, " patients and "
    // doesn't.
    constexpr std::string_view JOINTS[] = {"-",   "–",      "to", "and", "or", "vs",
                                           "vs.", "versus", ",",  "a",   "y",  "o"};
    return std::ranges::find(JOINTS, text::trim(text)) != std::end(JOINTS);
}

// As the service tells it, or else by the commonest words.
TextLanguage language_of(const SourceRecord& source, std::string_view words)
{
    const std::string language = text::lower(source.language.value_or(""));
    // Any other language that the service names is treated as English.
    if (!language.empty())
        return language.starts_with("es") || language.starts_with("spa") ? TextLanguage::SPANISH
                                                                         : TextLanguage::ENGLISH;
    constexpr std::size_t ENOUGH = 2000;
    // The beginning is enough to tell the two apart, and a long abstract needn't be counted
    // through.
    const std::string_view beginning = words.substr(0, ENOUGH);
    const auto count = [&](Phrases common) {
        std::size_t found = 0;
        for (const std::string_view word : text::split_white_space(beginning))
            found += std::ranges::find(common, word) != common.end();
        return found;
    };
    constexpr std::string_view SPANISH[] = {"de",  "la",  "el",  "los", "las",
                                            "con", "del", "que", "por", "una"};
    constexpr std::string_view ENGLISH[] = {"the", "of",  "and",  "with", "to",
                                            "for", "was", "were", "by",   "at"};
    // A tie goes to English, and so does a text with none of these words.
    return count(SPANISH) > count(ENGLISH) ? TextLanguage::SPANISH : TextLanguage::ENGLISH;
}

// The abbreviations count in capitals only: "placebo or 0.5 mg" is no odds ratio.
std::vector<double> find_ratios(std::string_view text)
{
    // Up to 30 characters without a digit may stand between the name and the number, as in "hazard
    // ratio was 0.73". The number must have decimals: "HR 2" gives nothing. In "HR 0.73 (95% CI
    // 0.60 to 0.89)" only 0.73 is taken, as the others don't follow a name.
    static const Pattern ratio(
        R"((?:(?i:odds[ ]ratio|hazard[ ]ratio|rate[ ]ratio|risk[ ]ratio|relative[ ]risk|riesgo[ ]relativo|raz[oó]n[ ]de[ ](?:tasas|riesgos|probabilidades|momios))|\b(?:[aA]?(?:RR|HR|OR)|IRR)\b)[^0-9]{0,30}(\d+)[.,·∙⋅](\d+))");
    std::vector<double> ratios;
    // The two halves are joined with a point whatever stood between them, so "0,73" and "0·73"
    // both become 0.73.
    for (const Match& match : ratio.find_all(text))
        if (const auto value =
                text::to_number<double>(fmt::format("{}.{}", match[1].of(text), match[2].of(text))))
            ratios.push_back(*value);
    return ratios;
}

}

// Those that follow each other and count the same.
static std::vector<std::pair<double, double>> compare_neighbours(const std::vector<Amount>& amounts)
{
    // Counted from the end of the first amount to the start of the second.
    constexpr std::size_t REACH = 160;
    std::vector<std::pair<double, double>> compared;
    for (std::size_t one = 0; one < amounts.size(); ++one)
        for (std::size_t other = one + 1; other < amounts.size(); ++other) {
            const Amount& first = amounts[one];
            const Amount& second = amounts[other];
            // Stopping here, and not just skipping, relies on the amounts standing in the order of
            // the text: those after one that is too far are farther still.
            if (second.start < first.end || second.start > first.end + REACH)
                break;
            if (first.kind != AmountKind::LABEL && second.kind != AmountKind::LABEL &&
                first.unit == second.unit && first.per_days == second.per_days) {
                compared.emplace_back(first.value, second.value);
                // Each amount is paired only with the nearest one that matches. Of 5 %, 6 % and 7
                // % in a row come (5, 6) and (6, 7), but not (5, 7).
                break;
            }
        }
    return compared;
}

// Collects the figures of a text, and those that are percentages a second time. May be called for
// several texts, whose figures then add up.
void FigureSet::add(std::string_view text, bool point_decimal)
{
    bool is_percentage = false;
    std::size_t next = text.size();
    // From the back, since the sign stands after the last number. In "30 to 40%" the 40 is seen
    // first and is a percentage; the text between is " to ", so the 30 becomes one too. In "30
    // patients and 40%" the words between break the chain.
    for (const Figure& figure : find_figures(text, point_decimal) | std::views::reverse) {
        // In "30 to 40%" both are.
        is_percentage =
            figure.percent || (is_percentage && joins_numbers(text.substr(figure.end, next - figure.end)));
        // Moved on before a confidence level is skipped, because the gap of the figure in front
        // ends here either way.
        next = figure.start;
        if (is_confidence_level(text, figure))
            continue;
        figures.emplace(figure.value, figure.decimals);
        if (is_percentage)
            percentages.emplace(figure.value, figure.decimals);
    }
}

bool FigureSet::has(const Figure& figure) const
{
    return has(figures, figure);
}

bool FigureSet::has_percentage(const Figure& figure) const
{
    return has(percentages, figure);
}

// "Entre 15.000 personas" tells of 15,210. Nothing where it isn't rounded to thousands.
static double round_by(const Figure& figure)
{
    constexpr double THOUSAND = 1000;
    // Zero means that the figure is compared by its decimals and not as a round number.
    if (figure.percent || figure.value < THOUSAND || std::fmod(figure.value, THOUSAND) != 0)
        return 0;
    // Finds the largest power of ten that divides the value: 15,000 gives 1,000 and 20,000 gives
    // 10,000. It ends because the value isn't zero, and a unit larger than the value leaves a
    // remainder.
    double unit = THOUSAND;
    while (std::fmod(figure.value, unit * 10) == 0)
        unit *= 10;
    return unit;
}

// Looks first for known figures within reach, then checks whether they round to the one asked for.
// A round number is met by any figure in its range.
bool FigureSet::has(const Figures& figures, const Figure& figure)
{
    const double scale = std::pow(10, figure.decimals);
    const double unit = round_by(figure);
    // Half a unit of the last place that is given: 0.05 for 12.3 and 500 for 15,000.
    const double reach = (unit > 0 ? unit / 2 : 0.5 / scale) + TOLERANCE;
    // "Más de 11.000" may be 11,800.
    const double above = unit > 0 ? unit : reach;
    // The set is sorted by value and then by decimals. The least and the greatest number of
    // decimals in the bounds take in all entries at both edges.
    return std::any_of(figures.lower_bound({figure.value - reach, 0}),
                       figures.upper_bound({figure.value + above, UINT8_MAX}), [&](const auto& known) {
                           if (unit > 0)
                               return true;
                           const auto& [value, decimals] = known;
                           // Only a more exact figure is rounded to the decimals asked for. For
                           // 12, both 11.5 and 12.5 are within reach, but 11.5 rounds to 12 and
                           // 12.5 to 13, so just the first one counts.
                           const double rounded =
                               decimals > figure.decimals ? std::round(value * scale) / scale : value;
                           return std::abs(rounded - figure.value) < TOLERANCE;
                       });
}

// Members are set in the order in which the class declares them. The two flags come before the
// texts, as they read the argument that is then moved away; the language comes after the record
// and the texts, which it reads. Changing the declarations would break this.
KnownSource::KnownSource(SourceRecord source, SourceTexts source_texts, std::string note)
    : record(std::move(source)), validation_note(std::move(note)),
      has_fulltext(source_texts.fulltext.has_value()),
      has_text(has_fulltext || !text::trim(source_texts.abstract_text.value_or("")).empty()),
      texts(std::move(source_texts)),
      language(language_of(record, texts.title + " " + texts.abstract_text.value_or("")))
{
    const std::string text = available_text(texts);
    const std::string plain = lower_without_marks(text);
    // Sentences that say what was not studied are left out, so a subject named only there doesn't
    // count as one the source tells of.
    std::string studied;
    for (const std::string_view sentence : prose::statements(plain))
        if (!tells_what_was_not_studied(sentence))
            studied.append(sentence).append("\n");
    words = only_words(studied);
    passage = Passage(words);

    // The figures and amounts of the title and abstract are kept apart from those of the full
    // text, which are gathered separately. The line break keeps a number at the end of the title
    // from running into the abstract.
    const std::string summary = texts.title + "\n" + texts.abstract_text.value_or("");
    figures.add(summary, language == TextLanguage::ENGLISH);
    amounts = read_amounts(summary, language);
    // Needs the amounts of the line above.
    compared_amounts = compare_neighbours(amounts);
    if (texts.fulltext)
        fulltext_figures.add(*texts.fulltext, language == TextLanguage::ENGLISH);
    ratios = find_ratios(text);
    speaks_of_relative =
        occurs_in(words, "relative") || occurs_in(words, "relativo") || occurs_in(words, "relativa");

    // Phrases that the text holds nowhere are dropped first, so the sentences of a long paper are
    // searched only for those that are left. With none left, no sentence is kept.
    std::vector<std::string_view> said;
    std::ranges::copy_if(NULL_RESULTS, std::back_inserter(said),
                         [&](std::string_view phrase) { return occurs_in(plain, phrase); });
    for (const std::string_view sentence : prose::statements(plain))
        if (std::ranges::any_of(
                said, [&](std::string_view phrase) { return sentence.find(phrase) != sentence.npos; }))
            null_results.emplace_back(only_words(sentence));
    read_study();

    // A title that speaks of mice is believed, whatever the abstract tells of the patients who may profit one
    // day.
    const std::string title = only_words(lower_without_marks(texts.title));
    // The title decides alone only for animals; cells count just when the whole text names no
    // people. "Metformin in mice" stays preclinical though its abstract mentions patients, while a
    // title with "in vitro" doesn't when patients are mentioned.
    is_preclinical = (holds(title, ANIMALS) && !holds(title, PEOPLE)) ||
                     ((holds(words, ANIMALS) || holds(words, CELLS)) && !holds(words, PEOPLE));
    // A source may have several: one on pregnant women and their newborns gets both children and
    // pregnancy.
    for (const auto& [population, names] : {std::pair(Population::CHILDREN, Phrases(CHILDREN)),
                                            {Population::PREGNANCY, Phrases(PREGNANCY)},
                                            {Population::OLDER_PEOPLE, Phrases(OLDER_PEOPLE)}})
        if (holds(words, names))
            populations.insert(population);
}

// The text of a place is brought into quotable form at the first question and kept for the next
// ones. This changes the cache though the method is const, so calls on one source from several
// threads need a lock.
bool KnownSource::contains(SpanLocation location, std::string_view quote) const
{
    auto known = quotable_texts.find(location);
    if (known == quotable_texts.end())
        known = quotable_texts.emplace(location, quotable(text_at(texts, location))).first;
    const std::string wanted = quotable(quote);
    // An empty quote would be found at the start of any text, so it is refused.
    return !wanted.empty() && known->second.find(wanted) != std::string::npos;
}

void KnownSource::read_study()
{
    // Of a paper without an abstract, the beginning tells most.
    constexpr std::size_t BEGINNING = 6000;
    const std::string told =
        texts.abstract_text ? *texts.abstract_text
                            : std::string(text::first_characters(texts.fulltext.value_or(""), BEGINNING));
    // Named with its namespace, as the bare name would mean this method.
    study = evidence::read_study(texts.title, told, language);
    design = design_of(record, lower_without_marks(told));
}

const std::vector<Amount>& KnownSource::fulltext_amounts() const
{
    // An empty result is kept too, so a source without a full text isn't read again. The reference
    // stays valid as long as the source does.
    if (!amounts_of_fulltext)
        amounts_of_fulltext = read_amounts(texts.fulltext.value_or(""), language);
    return *amounts_of_fulltext;
}

bool KnownSource::names(Phrases beginnings) const
{
    return std::ranges::any_of(beginnings, [&](std::string_view beginning) {
        // The space in front ties it to the beginning of a word: "asma" isn't found in "plasma",
        // while "aspirin" is found in "aspirina".
        return occurs_in(words, " " + std::string(beginning));
    });
}

bool KnownSource::contains(std::string_view quote) const
{
    // The full text comes last, so it is prepared only when neither the title nor the abstract
    // holds the quote.
    return contains(SpanLocation::TITLE, quote) || contains(SpanLocation::ABSTRACT, quote) ||
           contains(SpanLocation::FULL_TEXT, quote);
}

}
