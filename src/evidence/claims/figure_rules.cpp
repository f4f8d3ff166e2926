#include "evidence/claims/examination.h"

#include "core/pattern.h"
#include "core/text.h"
#include "domain/spanish/figures/amounts.h"

#include <boost/algorithm/string/replace.hpp>

#include <algorithm>
#include <cmath>

namespace vellamor::evidence
{

namespace
{

using enum ReviewSeverity;

constexpr std::string_view RELATIVE[] = {"relativ"};
constexpr std::string_view ABSOLUTE[] = {"absolut", "puntos porcentuales"};
constexpr std::string_view CHANGES[] = {"reduc",     "disminu", "baja ",      "bajan ",       "aument",
                                        "increment", "menos ",  "mas riesgo", "menor riesgo", "mayor riesgo"};

std::string as_written(const Figure& figure)
{
    return figure.percent ? figure.text + " %" : figure.text;
}

// The ratio of which a percentage is the relative change: 30 % of 0.70, and of 1.30 too.
std::optional<double> explaining_ratio(const Examination& examination, const Figure& figure)
{
    const double scale = std::pow(10, figure.decimals);
    for (const KnownSource* source : examination.readable)
        for (const double ratio : source->ratios) {
            const double change = std::abs(1 - ratio) * 100;
            if (change > 0 && std::abs(std::round(change * scale) / scale - figure.value) < 1e-9)
                return ratio;
        }
    return std::nullopt;
}

// "12 meses" is in a source that speaks of a year.
bool is_told_otherwise(const Examination& examination, const Figure& figure)
{
    const std::vector<Amount>& amounts = examination.reading->amounts;
    const auto amount = std::ranges::find_if(amounts, [&](const Amount& candidate) {
        return candidate.start <= figure.start && figure.end <= candidate.end;
    });
    return amount != amounts.end() && !amount->unit.empty() &&
           std::ranges::any_of(examination.readable, [&](const KnownSource* source) {
               return std::ranges::any_of(source->amounts,
                                          [&](const Amount& known) { return bears_out(known, *amount); });
           });
}

// A whole paper has too many ways to write a percentage for more than its number to count.
bool is_found(const Examination& examination, const Figure& figure)
{
    const bool is_percentage = figure.percent && !examination.has_fulltext();
    return std::ranges::any_of(examination.readable, [&](const KnownSource* source) {
        return is_percentage ? source->figures.has_percentage(figure)
                             : source->figures.has(figure) || source->fulltext_figures.has(figure);
    });
}

// A change of risk says little unless it is said of what.
void check_measure(Examination& examination, const std::vector<Figure>& figures,
                   const std::optional<std::pair<Figure, double>>& relative)
{
    const FoldedSentence& sentence = examination.sentence;
    if (relative) {
        const std::string& figure = relative->first.text;
        const std::string ratio =
            boost::algorithm::replace_all_copy(fmt::format("{:.2f}", relative->second), ".", ",");
        if (sentence.has(ABSOLUTE))
            examination.report(
                "RELATIVE_AS_ABSOLUTE", BLOCKING,
                fmt::format("El {} % procede de una razón de {}: es un cambio relativo, no absoluto.", figure,
                            ratio),
                "Di «reducción relativa» o aporta la diferencia absoluta de la fuente.");
        else if (!sentence.has(RELATIVE))
            examination.report(
                "EFFECT_MEASURE_UNSPECIFIED", REVIEW,
                fmt::format("El {} % procede de una razón de {} (cambio relativo) y la frase no "
                            "lo indica.",
                            figure, ratio),
                "Añade «relativo» y, si la fuente lo da, el cambio absoluto.");
        return;
    }
    const bool is_source_relative = std::ranges::any_of(examination.readable, [](const KnownSource* source) {
        return source->speaks_of_relative || !source->ratios.empty();
    });
    if (std::ranges::count_if(figures, &Figure::percent) == 1 && is_source_relative &&
        sentence.has(CHANGES) && !sentence.has(RELATIVE) && !sentence.has(ABSOLUTE))
        examination.report("EFFECT_MEASURE_UNSPECIFIED", REVIEW,
                           "La frase da un porcentaje de cambio sin decir si es relativo o absoluto.",
                           "Especifica «relativo» o «absoluto» según la fuente.");
}

// How far from an amount what it stands for may lie: "más de la mitad" is borne out by 57 %, "casi un tercio"
// by 31 %. Shares of the amount itself.
struct Leeway {
    double less = 0;
    double more = 0;
};

Leeway leeway_of(std::string_view claim, const Amount& amount)
{
    constexpr std::string_view ABOVE[] = {"mas del", "mas de", "mas de la", "mas de un", "al menos"};
    constexpr std::string_view BELOW[] = {"menos de", "menos de la", "menos de un",
                                          "casi",     "casi la",     "casi un"};
    constexpr std::string_view AROUND[] = {"unos",          "unas",        "alrededor de", "en torno a",
                                           "en torno a un", "cerca de",    "cerca del",    "aproximadamente",
                                           "alrededor del", "en torno al", "hasta un"};
    constexpr double FAR = 0.35;
    constexpr double CLOSE = 0.12;
    const std::string before =
        text::join(text::split_white_space(claims::lower_without_marks(claim.substr(0, amount.start))), " ");
    const auto follows = [&](Phrases phrases) {
        return std::ranges::any_of(phrases,
                                   [&](std::string_view phrase) { return before.ends_with(phrase); });
    };
    if (follows(ABOVE))
        return {.more = FAR};
    if (follows(BELOW))
        return {.less = FAR};
    return follows(AROUND) ? Leeway{CLOSE, CLOSE} : Leeway();
}

bool lies_within(const Leeway& leeway, const Amount& amount, const Amount& known)
{
    return leeway.less + leeway.more > 0 && known.unit == amount.unit &&
           known.value >= amount.value * (1 - leeway.less) && known.value <= amount.value * (1 + leeway.more);
}

// In the abstracts first: a whole paper is read only for what they don't tell.
template <class Test>
const Amount* find_amount(const Examination& examination, const Test& test)
{
    const auto find_in = [&](const auto& amounts_of) -> const Amount* {
        for (const KnownSource* source : examination.readable) {
            const std::vector<Amount>& amounts = amounts_of(*source);
            if (const auto found = std::ranges::find_if(amounts, test); found != amounts.end())
                return &*found;
        }
        return nullptr;
    };
    const Amount* const found =
        find_in([](const KnownSource& source) -> const auto& { return source.amounts; });
    return found
               ? found
               : find_in([](const KnownSource& source) -> const auto& { return source.fulltext_amounts(); });
}

bool is_told(const Examination& examination, const Amount& amount)
{
    if (find_amount(examination, [&](const Amount& known) { return bears_out(known, amount); }))
        return true;
    const Leeway leeway = leeway_of(examination.claim.text, amount);
    return find_amount(examination, [&](const Amount& known) { return lies_within(leeway, amount, known); });
}

// "7.3% and 15.3%" is half as many, and eighteen days are twice nine. Only what the source itself compares
// counts: of any two amounts, some always fit.
bool follows_from_pair(const Examination& examination, const Amount& change)
{
    constexpr double REACH = 8;
    const Leeway leeway = leeway_of(examination.claim.text, change);
    const double least = change.value * (1 - leeway.less) - REACH;
    const double most = change.value * (1 + leeway.more) + REACH;
    return std::ranges::any_of(examination.readable, [&](const KnownSource* source) {
        return std::ranges::any_of(source->compared_amounts, [&](const auto& pair) {
            const auto is_so = [&](double one, double other) {
                const double difference = other > 0 ? std::abs(1 - one / other) * 100 : 0;
                return difference > 0 && difference >= least && difference <= most;
            };
            return is_so(pair.first, pair.second) || is_so(pair.second, pair.first);
        });
    });
}

// What the source says instead, if that is known.
void report_untold(Examination& examination, const Amount& amount)
{
    using enum AmountKind;
    constexpr std::string_view RULE = "FIGURE_OF_SOMETHING_ELSE";
    const KnownSource* const source = examination.readable.front();
    const bool is_difference = find_amount(examination, [&](const Amount& known) {
        return known.kind == CHANGE && has_same_value(known, amount);
    });
    const bool is_explained =
        explaining_ratio(examination, {.text = amount.text, .value = amount.value}).has_value();
    if (amount.kind == SHARE && (is_difference || is_explained)) {
        examination.report(
            "DIFFERENCE_AS_SHARE", REVIEW,
            fmt::format("La fuente da una diferencia entre grupos, y la frase la cuenta como «{}» de "
                        "las personas.",
                        amount.text),
            "Di cuánto cambia el riesgo, o da el porcentaje de personas de la fuente.", source);
        return;
    }
    if (amount.kind == CHANGE && (is_explained || follows_from_pair(examination, amount)))
        return;
    const Amount* const other = find_amount(examination, [&](const Amount& known) {
        return !known.unit.empty() && known.kind != LABEL && std::abs(known.number - amount.number) < 1e-9;
    });
    const bool has_digits = amount.text.find_first_of("0123456789") != amount.text.npos;
    if (amount.kind == MEASURE && other)
        examination.report(RULE, REVIEW,
                           fmt::format("La frase dice «{}», y la fuente, «{}».", amount.text, other->text),
                           "Corrige la cifra o lo que cuenta.", source);
    // Those with digits are looked for as they stand.
    else if (!has_digits && amount.kind != COUNT)
        examination.report(RULE, REVIEW,
                           fmt::format("La fuente no da ninguna cifra que equivalga a «{}».", amount.text),
                           "Corrige la cifra para que coincida con la fuente.", source);
}

// What the figures of the claim count has to be what the source has counted.
void check_amounts(Examination& examination)
{
    using enum AmountKind;
    for (const Amount& amount : examination.reading->amounts) {
        if (amount.is_loose || amount.kind == LABEL || amount.kind == AGE || amount.unit.empty())
            continue;
        if (is_told(examination, amount))
            examination.amounts_confirmed = true;
        else
            report_untold(examination, amount);
    }
}

}

void check_figures(Examination& examination)
{
    if (!examination.readable.empty())
        check_amounts(examination);
    const std::vector<Figure>& figures = examination.reading->figures;
    if (figures.empty() || examination.supporting.empty())
        return;
    if (examination.readable.empty()) {
        examination.report("NO_VERIFICABLE_CON_EL_TEXTO_DISPONIBLE", REVIEW,
                           "No hay resumen ni texto de la fuente: las cifras no se pueden comprobar.",
                           "Añade el texto completo obtenido legalmente o revisa tú la fuente original.",
                           examination.supporting.front());
        return;
    }
    std::vector<std::string> missing;
    std::optional<std::pair<Figure, double>> relative;
    for (const Figure& figure : figures) {
        if (is_found(examination, figure) || is_told_otherwise(examination, figure))
            continue;
        const auto ratio = figure.percent ? explaining_ratio(examination, figure) : std::nullopt;
        if (ratio)
            relative = {figure, *ratio};
        else
            missing.push_back(as_written(figure));
    }
    examination.figures_confirmed = missing.empty();
    const std::string shown = fmt::format("{}", fmt::join(missing, ", "));
    if (!missing.empty() && examination.has_fulltext())
        examination.report("FIGURE_MISMATCH", BLOCKING,
                           fmt::format("La cifra {} no aparece en el texto de la fuente.", shown),
                           "Corrige la cifra para que coincida con la fuente.", examination.readable.front());
    else if (!missing.empty())
        examination.report(
            "FIGURE_NOT_IN_AVAILABLE_TEXT", REVIEW,
            fmt::format("La cifra {} no aparece en el resumen de la fuente. La lectura completa "
                        "no se ha realizado.",
                        shown),
            "Corrige la cifra o, si procede del texto completo, añádelo para comprobarla.",
            examination.readable.front());
    check_measure(examination, figures, relative);
}

void check_quotations(Examination& examination)
{
    static const Pattern quotation(R"re(«([^»]{12,})»|“([^”]{12,})”|"([^"]{12,})")re");
    if (examination.supporting.empty())
        return;
    for (const Match& match : quotation.find_all(examination.claim.text)) {
        const auto* const group =
            std::find_if(match.begin() + 1, match.end(), [](const Span& span) { return span.size() > 0; });
        const std::string_view quote = group->of(examination.claim.text);
        if (std::ranges::any_of(examination.supporting,
                                [&](const KnownSource* source) { return source->contains(quote); }))
            continue;
        if (examination.has_fulltext())
            examination.report("QUOTE_NOT_IN_SOURCE", BLOCKING,
                               "La cita entre comillas no aparece literalmente en el texto de la fuente.",
                               "Usa las palabras exactas de la fuente o quita las comillas.");
        else
            examination.report("NO_VERIFICABLE_CON_EL_TEXTO_DISPONIBLE", REVIEW,
                               "La cita literal no se puede comprobar: no se dispone del texto completo.",
                               "Añade el texto completo obtenido legalmente o parafrasea sin comillas.");
    }
}

}
