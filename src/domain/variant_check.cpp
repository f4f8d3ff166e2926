#include "domain/variant_check.h"

#include "core/text.h"
#include "domain/claims/drugs.h"
#include "domain/figures/amounts.h"
#include "domain/prose.h"
#include "domain/rewritings/changed_figures.h"
#include "domain/rewritings/comparison.h"
#include "domain/rewritings/judgement.h"
#include "domain/spoken/pauses.h"
#include "domain/spoken/spoken_text.h"

#include <fmt/format.h>

#include <algorithm>
#include <set>

namespace vellamor
{

namespace
{

using Phrases = std::span<const std::string_view>;

constexpr std::string_view HEDGES[] = {"puede",
                                       "pueden",
                                       "podría",
                                       "podrían",
                                       "sugiere",
                                       "sugieren",
                                       "parece",
                                       "parecen",
                                       "probablemente",
                                       "posiblemente",
                                       "en algunos casos",
                                       "en algunos pacientes",
                                       "no está demostrado",
                                       "no está claro",
                                       "se asocia",
                                       "se asocian",
                                       "asociación",
                                       "todavía no",
                                       "aún no",
                                       "evidencia limitada",
                                       "estudios observacionales",
                                       "de media",
                                       "aproximadamente",
                                       "en torno a",
                                       "tiende",
                                       "tienden",
                                       "quizá",
                                       "quizás",
                                       "hasta donde sabemos"};
// Those with a blank at their end count only between blanks, not beside a comma or a question mark.
constexpr std::string_view CONDITIONS[] = {"si ",
                                           "siempre que",
                                           "salvo",
                                           "excepto",
                                           "a menos que",
                                           "en pacientes con",
                                           "en personas con",
                                           "en mayores de",
                                           "en menores de",
                                           "solo en",
                                           "únicamente en",
                                           "cuando ",
                                           "bajo supervisión",
                                           "con indicación",
                                           "en adultos",
                                           "en niños",
                                           "en embarazadas",
                                           "tras ",
                                           "durante "};
constexpr std::string_view ABSOLUTES[] = {
    "siempre",          "nunca",      "todos",         "todas",           "garantiza",     "cura",
    "elimina",          "sin riesgo", "demuestra que", "está demostrado", "todo el mundo", "sin riesgos",
    "cualquier persona"};
constexpr std::string_view UNIVERSAL[] = {"todo", "toda", "todos", "todas", "cualquier", "nadie"};
// "Casi todos" and "todas las noches" promise nothing.
constexpr std::string_view NOT_ABSOLUTE[] = {
    "de siempre",        "para siempre",      "siempre más o menos", "casi todos",        "casi todas",
    "casi todo",         "casi siempre",      "casi nunca",          "todos los días",    "todos los meses",
    "todos los años",    "todos los veranos", "todas las noches",    "todas las mañanas", "todas las tardes",
    "todas las semanas", "todas las horas"};

using Items = std::vector<std::string>;

Items phrases_present(std::string_view text, Phrases phrases)
{
    const prose::PhraseSearch search(text);
    const std::string between_blanks = " " + prose::lower_plain_vowels(text) + " ";
    Items present;
    for (const std::string_view phrase : phrases) {
        const bool is_present =
            phrase.ends_with(' ')
                ? between_blanks.find(" " + prose::lower_plain_vowels(phrase)) != std::string::npos
                : !search.find(phrase).empty();
        if (is_present)
            present.emplace_back(text::trim(phrase));
    }
    return present;
}

Items missing_from(const Items& items, const Items& others)
{
    Items missing;
    for (const std::string& item : items)
        if (std::ranges::find(others, item) == others.end())
            missing.push_back(item);
    return missing;
}

// What may stand between a "no" and what it denies: "no lo cura", "no siempre garantiza".
constexpr std::string_view BETWEEN[] = {"lo", "la", "los", "las", "le",     "les",
                                        "se", "me", "te",  "nos", "siempre"};

bool is_denied(std::u32string_view before)
{
    while (true) {
        while (!before.empty() && text::is_white_space(before.back()))
            before.remove_suffix(1);
        std::size_t start = before.size();
        while (start > 0 && text::is_word_character(before[start - 1]))
            --start;
        const std::string word = prose::lower_plain_vowels(text::from_characters(before.substr(start)));
        if (std::ranges::find(BETWEEN, word) == std::end(BETWEEN))
            return word == "no";
        before = before.substr(0, start);
    }
}

// Its digits count nothing.
bool is_address(std::string_view word)
{
    return word.find("://") != word.npos || word.find('@') != word.npos || word.starts_with("www.");
}

Items sorted_once(const Items& items)
{
    const std::set<std::string> sorted(items.begin(), items.end());
    return {sorted.begin(), sorted.end()};
}

}

std::vector<std::string> extract_figures(std::string_view written)
{
    std::string text(written);
    for (const std::string_view word : text::split_white_space(written))
        if (is_address(word))
            text.replace(static_cast<std::size_t>(word.data() - written.data()), word.size(), word.size(),
                         ' ');
    const std::u32string characters = text::to_characters(text);
    Items figures;
    for (std::size_t at = 0; at < characters.size(); ++at) {
        if (!text::is_digit(characters[at]))
            continue;
        std::string figure;
        for (; at < characters.size(); ++at) {
            const bool is_point = (characters[at] == U'.' || characters[at] == U',') &&
                                  at + 1 < characters.size() && text::is_digit(characters[at + 1]);
            if (!text::is_digit(characters[at]) && !is_point)
                break;
            figure += is_point ? '.' : static_cast<char>(characters[at]);
        }
        std::size_t next = at;
        while (next < characters.size() && text::is_white_space(characters[next]))
            ++next;
        if (next < characters.size() && characters[next] == U'%')
            figure += '%';
        figures.push_back(std::move(figure));
    }
    return figures;
}

std::vector<std::string> unsupported_figures(std::string_view text, std::string_view reference)
{
    Items unsupported;
    for (const std::string& figure : missing_from(extract_figures(text), extract_figures(reference)))
        if (std::ranges::find(unsupported, figure) == unsupported.end())
            unsupported.push_back(figure);
    return unsupported;
}

std::string list_figures(const std::vector<std::string>& figures)
{
    constexpr std::size_t THOUSANDS = 3;
    std::string list;
    for (std::string figure : figures) {
        const std::size_t point = figure.rfind('.');
        const std::size_t end = std::min(figure.find('%'), figure.size());
        if (point != figure.npos && (end - point - 1 != THOUSANDS || figure.starts_with("0.")))
            figure[point] = ',';
        if (end < figure.size())
            figure.insert(end, " ");
        list += (list.empty() ? "" : ", ") + figure;
    }
    return list;
}

std::vector<std::string> certain_phrases(std::string_view text, Phrases phrases)
{
    const prose::PhraseSearch search(text);
    const std::u32string characters = text::to_characters(text);
    std::optional<std::vector<prose::Place>> reserves;
    const auto is_reserved = [&](const prose::Place& place) {
        if (!reserves) {
            reserves.emplace();
            for (const Phrases known : {Phrases(HEDGES), Phrases(CONDITIONS), Phrases(NOT_ABSOLUTE)})
                for (const std::string_view phrase : known)
                    std::ranges::copy(search.find(phrase), std::back_inserter(*reserves));
        }
        return std::ranges::any_of(*reserves, [&](const prose::Place& reserve) {
            return reserve.start < place.end && place.start < reserve.end;
        });
    };
    Items certain;
    for (const std::string_view phrase : phrases)
        if (std::ranges::any_of(search.find(phrase), [&](const prose::Place& place) {
                return !is_denied(std::u32string_view(characters).substr(0, place.start)) &&
                       !is_reserved(place);
            }))
            certain.emplace_back(phrase);
    return certain;
}

namespace
{

Items new_drugs(std::string_view known, std::string_view text)
{
    const auto drugs = claims::drugs_in(prose::lower_plain_vowels(known));
    Items found;
    for (const std::string& drug : claims::drugs_in(prose::lower_plain_vowels(text)))
        if (!claims::is_among(drug, drugs))
            found.push_back(drug);
    return found;
}

bool is_dose_or_share(const Amount& amount)
{
    return amount.unit == "%" || amount.unit == "mg" || amount.unit == "ml" || amount.unit == "UI" ||
           amount.per_days > 0;
}

Items texts_of(const std::vector<Amount>& amounts)
{
    Items texts;
    for (const Amount& amount : amounts)
        texts.push_back(amount.text);
    return sorted_once(texts);
}

std::vector<ComparedSentences> compared_sentences(const compared::LikelyChange& change)
{
    if (change.original.empty())
        return {};
    return {{change.original, change.variant}};
}

// What single rules can't tell is told by all the words together, and what they only suspect is left out
// where nothing else speaks for it.
void weigh(VariantCheck& check, const compared::LikelyChange& change, bool is_shortened)
{
    constexpr double FAITHFUL = -0.3;
    constexpr double DOUBTFUL = 0;
    constexpr double CHANGED = 0.65;
    constexpr std::string_view SUSPICIONS[] = {"NUMBER_MISSING", "HEDGE_LOST",     "DRUG_MISSING",
                                               "ADVICE_ADDED",   "CONDITION_LOST", "ABSOLUTE_ADDED"};
    if (change.odds < 0)
        std::erase_if(check.warnings, [&](const VariantWarning& warning) {
            // A warning that is gone leaves a shorter text; else it is likely told in other words.
            return (warning.rule == "WARNING_MISSING" && !is_shortened) ||
                   std::ranges::find(SUSPICIONS, warning.rule) != std::end(SUSPICIONS);
        });
    if (change.odds < FAITHFUL)
        // A "no" may have become another word. A figure, or who must not take it, is there or isn't.
        for (VariantWarning& warning : check.warnings)
            warning.blocking = warning.rule == "NUMBER_ADDED" || warning.rule == "CONTRAINDICATION_LOST";
    if (change.odds > DOUBTFUL)
        check.warnings.push_back(
            {.rule = "MEANING_CHANGED",
             .message = change.odds > CHANGED
                            ? "La adaptación parece decir otra cosa que el original. Léelos otra vez."
                            : "Puede que la adaptación diga otra cosa que el original. Léelos otra vez.",
             .items = {},
             .blocking = change.odds > CHANGED,
             .sentences = compared_sentences(change)});
}

}

VariantCheck check_variant(std::string_view original, std::string_view variant, std::string_view title)
{
    VariantCheck check;
    const auto warn = [&](std::string_view rule, bool blocking, Items items, std::string_view message) {
        if (!items.empty())
            check.warnings.push_back({std::string(rule), std::string(message), std::move(items), blocking});
    };
    const compared::Comparison comparison(original, variant);
    auto amounts = read_amounts(original);
    std::ranges::move(read_amounts(title), std::back_inserter(amounts));
    const compared::ChangedFigures figures = compared::compare_figures(amounts, read_amounts(variant));
    Items changed;
    for (const auto& [before, now] : figures.changed)
        changed.push_back(fmt::format("{} → {}", before.text, now.text));
    std::ranges::move(texts_of(comparison.moved_amounts()), std::back_inserter(changed));
    // A number of people or days may only be told otherwise; a share or a dose that nobody gave is new.
    for (const Amount& amount : figures.added)
        if (is_dose_or_share(amount))
            changed.push_back(amount.text);
    warn(
        "NUMBER_ADDED", true, sorted_once(changed),
        "La adaptación contiene cifras que no están en el original. Una adaptación no puede introducir datos "
        "nuevos.");
    warn("NUMBER_MISSING", false, texts_of(figures.missing),
         "Faltan cifras del original. Comprueba que el mensaje no cambia al omitirlas.");
    warn("HEDGE_LOST", false, comparison.lost_doubts(),
         "El original expresa incertidumbre y la adaptación no. Simplificar no es afirmar con más certeza.");
    // Where the variant denies other things, it says the contrary of this one.
    const Items denials = sorted_once(comparison.lost_denials());
    const bool denies_nothing = !comparison.variant_denies();
    if (denies_nothing && !denials.empty())
        warn("NEGATION_LOST", true, {fmt::format("{} en el original", comparison.denials_in_original())},
             "El original contiene negaciones y la adaptación ninguna: revisa que no se haya invertido el "
             "sentido.");
    warn("DRUG_ADDED", false, new_drugs(original, variant),
         "La adaptación nombra un medicamento que el original no nombra.");
    warn("DRUG_MISSING", false, new_drugs(variant, original),
         "La adaptación no nombra un medicamento del original. Comprueba que se entienda de cuál se habla.");
    warn("ADVICE_ADDED", false, comparison.added_advice(),
         "La adaptación aconseja algo sobre el tratamiento que el original no aconseja.");
    Items contraries = comparison.contraries();
    if (!denies_nothing)
        std::ranges::copy(denials, std::back_inserter(contraries));
    warn("CONTRARY_ADDED", true, sorted_once(contraries), "La adaptación dice lo contrario que el original.");
    warn("CONDITION_LOST", false, comparison.lost_limits(),
         "El original acota a quién o cuándo aplica y la adaptación no conserva ninguna condición.");
    // Who speaks of the whole family speaks of all at home.
    Items absolutes = missing_from(certain_phrases(variant, ABSOLUTES), phrases_present(original, ABSOLUTES));
    if (!phrases_present(original, UNIVERSAL).empty())
        std::erase_if(absolutes, [](const std::string& phrase) { return phrase.starts_with("tod"); });
    warn("ABSOLUTE_ADDED", false, std::move(absolutes),
         "La adaptación añade términos absolutos que el original no usa.");
    const Items contraindications = comparison.missing_contraindications();
    warn("CONTRAINDICATION_LOST", true, contraindications,
         "El original dice quién no debe hacerlo y la adaptación no.");
    warn("WARNING_MISSING", false, missing_from(comparison.missing_warnings(), contraindications),
         "La adaptación no recoge un aviso del original. Comprueba que se pueda omitir.");
    warn("PEOPLE_CHANGED", false, comparison.changed_people(),
         "La adaptación habla de otras personas. Comprueba que vale para ellas.");
    warn("STEPS_SWAPPED", false, comparison.swapped_steps(),
         "En el original esto va primero y en la adaptación, después.");
    warn("DECIDER_MISSING", false, comparison.missing_deciders(),
         "El original dice qué profesional lo decide y la adaptación no.");
    if (const auto words = text::words(variant);
        !words.empty() && !spoken::ends_sentence(text::trim(variant)) && spoken::leads_on(words.back()))
        warn("TEXT_BROKEN_OFF", false, {std::string(words.back())},
             "La adaptación se corta a mitad de una frase.");
    if (const auto change = compared::likely_change(original, variant, contraindications))
        weigh(check, *change, variant.size() * 5 < original.size() * 4);
    check.preserved = std::ranges::none_of(check.warnings, &VariantWarning::blocking);
    return check;
}

}
