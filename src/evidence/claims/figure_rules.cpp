#include "evidence/claims/examination.h"

#include "core/pattern.h"
#include "core/text.h"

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

// A whole paper has too many ways to write a percentage for more than its number to count.
bool is_found(const Examination& examination, const Figure& figure)
{
    const bool is_percentage = figure.percent && !examination.has_fulltext();
    return std::ranges::any_of(examination.readable, [&](const KnownSource* source) {
        return is_percentage ? source->figures.has_percentage(figure)
                             : source->figures.has(figure) || source->fulltext_figures.has(figure);
    });
}

// "Diabetes tipo 2" and "omega 3" are written in other ways in English.
bool is_name(std::string_view claim, const Figure& figure)
{
    constexpr std::string_view NAMES[] = {"tipo", "omega", "covid", "fase", "grado", "estadio"};
    const std::string before = folded(claim.substr(0, figure.start));
    const auto words = text::words(before);
    return !figure.percent && !words.empty() && std::ranges::find(NAMES, words.back()) != std::end(NAMES);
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

}

std::vector<Figure> figures_to_check(std::string_view claim)
{
    std::vector<Figure> figures = find_figures(claim, false);
    std::erase_if(figures, [&](const Figure& figure) {
        return is_year(figure) || is_confidence_level(claim, figure) || is_name(claim, figure);
    });
    return figures;
}

void check_figures(Examination& examination)
{
    const auto figures = figures_to_check(examination.claim.text);
    if (figures.empty() || examination.supporting.empty())
        return;
    if (examination.readable.empty()) {
        examination.report("NO_VERIFICABLE_CON_EL_TEXTO_DISPONIBLE", REVIEW,
                           "Solo hay metadatos de la fuente: las cifras no se pueden comprobar con el texto "
                           "disponible.",
                           "Añade el texto completo obtenido legalmente o revisa tú la fuente original.",
                           examination.supporting.front());
        return;
    }
    std::vector<std::string> missing;
    std::optional<std::pair<Figure, double>> relative;
    for (const Figure& figure : figures) {
        if (is_found(examination, figure))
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
