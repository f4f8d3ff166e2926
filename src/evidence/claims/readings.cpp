#include "evidence/claims/readings.h"

#include "core/text.h"
#include "domain/claims/detection.h"
#include "domain/figures/units.h"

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
        // Several long talks. Whoever goes on with another one reads that once more.
        constexpr std::size_t MOST = 10'000;
        if (values.size() >= MOST)
            values.clear();
        return values.emplace(text, std::move(value)).first->second;
    }

private:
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

// "Diabetes tipo 2" and "omega 3" are written in other ways in English.
bool is_name(std::string_view claim, const Figure& figure)
{
    constexpr std::string_view NAMES[] = {"tipo", "omega", "covid", "fase", "grado", "estadio"};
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

Reading::Reading(const std::string& text)
    : folded_text(claims::lower_without_marks(text)), sentence(folded_text), terms(terms_of(folded_text)),
      asserted(folded_text), effects(read_effects(folded_text)), comparisons(comparisons_in(folded_text)),
      is_hedged(evidence::is_hedged(sentence) || speaks_of_few(sentence)), amounts(read_amounts(text)),
      figures(figures_to_check(text))
{
}

std::shared_ptr<const Reading> read_claim(const std::string& text)
{
    static Memory<std::shared_ptr<const Reading>> memory;
    return memory.get(text, [](const std::string& claim) { return std::make_shared<const Reading>(claim); });
}

std::optional<ClaimKind> kind_of(const std::string& sentence)
{
    static Memory<std::optional<ClaimKind>> memory;
    return memory.get(sentence, claims::classify_sentence);
}

}
