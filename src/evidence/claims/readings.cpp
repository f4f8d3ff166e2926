#include "evidence/claims/readings.h"

#include "core/text.h"
#include "domain/spanish/claims/detection.h"
#include "domain/spanish/claims/drugs.h"
#include "domain/spanish/figures/units.h"
#include "domain/spanish/prose.h"
#include "evidence/claims/studies.h"

#include <algorithm>
#include <mutex>
#include <unordered_map>

namespace vellamor::evidence
{

namespace
{

// Of texts that come again and again.
template <class Value>
class Memory
{
public:
    // Whoever goes on with more of them reads those once more.
    explicit Memory(std::size_t most) : most(most) {}

    template <class Read>
    Value get(const std::string& text, const Read& read)
    {
        {
            const std::lock_guard lock(mutex);
            if (const auto known = values.find(text); known != values.end())
                return known->second;
        }
        Value value = read(text);
        const std::lock_guard lock(mutex);
        if (values.size() >= most)
            values.clear();
        return values.emplace(text, std::move(value)).first->second;
    }

private:
    const std::size_t most;
    std::mutex mutex;
    std::unordered_map<std::string, Value> values;
};

std::vector<ClaimedEffect> read_effects(std::string_view folded_claim)
{
    std::vector<ClaimedEffect> effects;
    for (SaidEffect& said : effects_in(folded_claim)) {
        auto outcome = terms_of(said.outcome);
        // Whom it happens to is no outcome.
        std::erase_if(outcome, [](const Term& term) { return is_people(term.word); });
        effects.push_back({std::move(said), std::move(outcome)});
    }
    return effects;
}

// Those of several long talks.
constexpr std::size_t MOST_SENTENCES = 10'000;

// "Diabetes tipo 2" and "omega 3" are written in other ways in English.
bool is_name(std::string_view claim, const Figure& figure)
{
    constexpr std::string_view NAMES[] = {"tipo", "omega", "fase", "grado", "estadio"};
    const std::string before = claims::lower_without_marks(claim.substr(0, figure.start));
    const auto words = text::words(before);
    return !figure.percent && !words.empty() && std::ranges::find(NAMES, words.back()) != std::end(NAMES);
}

// "5 de cada 100"
bool is_base_of_share(std::string_view claim, const Figure& figure)
{
    return claims::lower_without_marks(claim.substr(0, figure.start)).ends_with("de cada ");
}

std::vector<Figure> figures_to_check(std::string_view claim)
{
    std::vector<Figure> figures = find_figures(claim, false);
    std::erase_if(figures, [&](const Figure& figure) {
        return is_year(figure) || is_base_of_share(claim, figure) || is_confidence_level(claim, figure) ||
               is_name(claim, figure);
    });
    return figures;
}

}

// Who tells of some people promises nothing to the others.
static bool speaks_of_few(const claims::FoldedSentence& sentence)
{
    constexpr std::string_view FEW[] = {"algunos ",   "algunas ",      "varios ",        "varias ",
                                        "unos pocos", "grupo pequeno", "estudio pequeno"};
    return sentence.has(FEW);
}

// "Mejoró el sueño", "bajaron los ingresos"
static bool is_past(std::string_view claim)
{
    return std::ranges::any_of(text::words(claim), [](std::string_view word) {
        return word.ends_with("ó") || word.ends_with("aron") || word.ends_with("ieron") || word == "redujo";
    });
}

static bool are_denied(const std::vector<ClaimedEffect>& effects)
{
    return !effects.empty() && std::ranges::all_of(effects, [](const ClaimedEffect& claimed) {
        return claimed.said.effect == Effect::NONE;
    });
}

Reading::Reading(const std::string& text)
    : folded_text(claims::lower_without_marks(text)), sentence(folded_text), terms(terms_of(folded_text)),
      asserted(folded_text), effects(read_effects(folded_text)), denies_effects(are_denied(effects)),
      comparisons(comparisons_in(folded_text)),
      is_hedged(evidence::is_hedged(sentence) || speaks_of_few(sentence)), tells_past(is_past(text)),
      amounts(read_amounts(text)), figures(figures_to_check(text))
{
}

static std::string condition_in(const std::string& title, const std::string& abstract_text)
{
    std::string condition = condition_of(title);
    for (const std::string_view sentence : prose::statements(abstract_text))
        if (condition.empty() && tells_who_was_studied(sentence))
            condition = condition_of(sentence);
    return condition;
}

StudyReading::StudyReading(const std::string& title, const std::string& abstract_text, TextLanguage language)
    : results(abstract_text), denials(title, abstract_text, language),
      reservation(reservation_of(title + "\n" + abstract_text)),
      condition(condition_in(title, abstract_text)),
      drugs(claims::drugs_in(claims::lower_without_marks(title + "\n" + abstract_text)))
{
}

std::shared_ptr<const Reading> read_claim(const std::string& text)
{
    static Memory<std::shared_ptr<const Reading>> memory(MOST_SENTENCES);
    return memory.get(text, [](const std::string& claim) { return std::make_shared<const Reading>(claim); });
}

std::optional<ClaimKind> kind_of(const std::string& sentence)
{
    static Memory<std::optional<ClaimKind>> memory(MOST_SENTENCES);
    return memory.get(sentence, claims::classify_sentence);
}

std::shared_ptr<const StudyReading> read_study(const std::string& title, const std::string& abstract_text,
                                               TextLanguage language)
{
    constexpr std::size_t MOST_STUDIES = 500;
    static Memory<std::shared_ptr<const StudyReading>> memory(MOST_STUDIES);
    const std::string key = fmt::format("{}\n{}\n{}", static_cast<int>(language), title, abstract_text);
    return memory.get(key, [&](const std::string&) {
        return std::make_shared<const StudyReading>(title, abstract_text, language);
    });
}

}
