#include "domain/rewritings/findings.h"

#include "core/text.h"
#include "domain/certain_phrases.h"
#include "domain/claims/drugs.h"
#include "domain/figures/amounts.h"
#include "domain/prose.h"
#include "domain/rewritings/changed_figures.h"
#include "domain/rewritings/ideas.h"
#include "domain/rewritings/stretches.h"
#include "domain/spoken/pauses.h"
#include "domain/spoken/spoken_text.h"

#include <fmt/format.h>

#include <algorithm>
#include <set>

namespace vellamor::compared
{

namespace
{

using Items = std::vector<std::string>;
using Phrases = std::span<const std::string_view>;

constexpr std::string_view ABSOLUTES[] = {
    "siempre",          "nunca",      "todos",         "todas",           "garantiza",     "cura",
    "elimina",          "sin riesgo", "demuestra que", "está demostrado", "todo el mundo", "sin riesgos",
    "cualquier persona"};
constexpr std::string_view UNIVERSAL[] = {"todo", "toda", "todos", "todas", "cualquier", "nadie"};

Items phrases_present(std::string_view text, Phrases phrases)
{
    const prose::PhraseSearch search(text);
    Items present;
    for (const std::string_view phrase : phrases)
        if (!search.find(phrase).empty())
            present.emplace_back(phrase);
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

Items sorted_once(const Items& items)
{
    const std::set<std::string> sorted(items.begin(), items.end());
    return {sorted.begin(), sorted.end()};
}

Items new_drugs(std::string_view known, std::string_view text)
{
    const auto drugs = claims::drugs_in(prose::lower_plain_vowels(known));
    Items found;
    for (const std::string& drug : claims::drugs_in(prose::lower_plain_vowels(text)))
        if (!claims::is_among(drug, drugs))
            found.push_back(drug);
    return found;
}

// "A urgencias", "llama al 112", "al hospital".
bool names_urgent_help(std::span<const Sentence> text)
{
    return std::ranges::any_of(ideas_in(text),
                               [](const NamedIdea& named) { return named.idea->name == "urgencias"; });
}

Items missing_help(const ReadText& original, const ReadText& variant)
{
    Items missing;
    if (!names_urgent_help(original.sentences) || names_urgent_help(variant.sentences))
        return missing;
    for (const Sentence& sentence : original.sentences)
        if (names_urgent_help({&sentence, 1}))
            missing.push_back(sentence.text);
    return missing;
}

// A mere "Llama al 112." says what "Corre al hospital." says.
Items mere_calls_for_help(const ReadText& text)
{
    constexpr std::size_t FEW = 2;
    Items calls;
    for (const Sentence& sentence : text.sentences)
        if (sentence.terms.size() <= FEW && names_urgent_help({&sentence, 1}))
            calls.push_back(sentence.text);
    return calls;
}

bool is_dose_or_share(const Amount& amount)
{
    // Whoever weighs 80 kilos doesn't take them.
    constexpr double MOST_TAKEN = 1e5;
    return amount.unit == "%" || (amount.unit == "mg" && amount.value < MOST_TAKEN) || amount.unit == "ml" ||
           amount.unit == "UI" || amount.per_days > 0;
}

Items texts_of(const std::vector<Amount>& amounts)
{
    Items texts;
    for (const Amount& amount : amounts)
        texts.push_back(amount.text);
    return sorted_once(texts);
}

}

std::vector<VariantWarning> find_changes(const Comparison& comparison, std::string_view title)
{
    const std::string_view original = comparison.original.text;
    const std::string_view variant = comparison.variant.text;
    std::vector<VariantWarning> warnings;
    const auto warn = [&](std::string_view rule, bool blocking, Items items, std::string_view message) {
        if (!items.empty())
            warnings.push_back({std::string(rule), std::string(message), std::move(items), blocking});
    };
    auto amounts = comparison.original.amounts;
    std::ranges::move(read_amounts(title), std::back_inserter(amounts));
    ChangedFigures figures = compare_figures(amounts, comparison.variant.amounts);
    for (const auto& moved : {comparison.moved_amounts(), comparison.amounts_changed_in_place()})
        figures.changed.insert(figures.changed.end(), moved.begin(), moved.end());
    Items changed;
    for (const auto& [before, now] : figures.changed) {
        changed.push_back(fmt::format("{} → {}", before.text, now.text));
        std::erase_if(figures.missing, [&](const Amount& amount) { return amount.text == before.text; });
    }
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
    const Items help = missing_help(comparison.original, comparison.variant);
    warn("HELP_LOST", !comparison.is_shortened(), help,
         "El original dice cuándo pedir ayuda urgente y la adaptación no.");
    const Items contraindications = comparison.missing_contraindications();
    warn("CONTRAINDICATION_LOST", true, contraindications,
         "El original dice quién no debe hacerlo y la adaptación no.");
    warn("WARNING_MISSING", false,
         missing_from(missing_from(missing_from(comparison.missing_warnings(), contraindications), help),
                      mere_calls_for_help(comparison.original)),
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
    return warnings;
}

namespace
{

// A word, how it begins, a figure, or the whole sentence.
const Sentence* find_sentence(const Sentences& sentences, std::string_view item)
{
    const auto found = std::ranges::find_if(sentences, [&](const Sentence* sentence) {
        return sentence->text.find(item) != std::string::npos ||
               std::ranges::any_of(sentence->words,
                                   [&](const std::string& word) { return word.starts_with(item); });
    });
    return found == sentences.end() ? nullptr : *found;
}

}

void show_sentences(std::vector<VariantWarning>& warnings, const Comparison& comparison)
{
    constexpr std::size_t MOST = 3;
    constexpr std::string_view BECAME = " → ";
    const Sentences known = all_of(comparison.original.sentences);
    const Sentences told = all_of(comparison.variant.sentences);
    for (VariantWarning& warning : warnings) {
        if (!warning.sentences.empty())
            continue;
        std::set<std::pair<const Sentence*, const Sentence*>> pairs;
        for (const std::string& item : warning.items) {
            const std::size_t arrow = item.find(BECAME);
            const Sentence* old = find_sentence(known, item.substr(0, arrow));
            const Sentence* same = arrow != item.npos
                                       ? find_sentence(told, item.substr(arrow + BECAME.size()))
                                   : old ? most_like(*old, told)
                                         : find_sentence(told, item);
            if (!old && same)
                old = most_like(*same, known);
            if (old && pairs.size() < MOST && pairs.emplace(old, same).second)
                warning.sentences.push_back({old->text, same ? same->text : ""});
        }
    }
}

}
