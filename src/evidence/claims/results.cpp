#include "evidence/claims/results.h"

#include "domain/spanish/claims/phrases.h"
#include "evidence/claims/studies.h"

namespace vellamor::evidence
{

StudyResults::StudyResults(std::string_view text)
{
    const auto read = [](std::string_view words) {
        return Passage(claims::only_words(claims::lower_without_marks(words)));
    };
    const Abbreviations abbreviations(text);
    for (const std::string_view sentence : found_by_study(text)) {
        const std::string full = abbreviations.written_out(sentence);
        const Passage told = read(full);
        const std::string quote(sentence);
        // "Survival was 11.2% and 8.6% (P=0.28)."
        if (is_insignificant(sentence)) {
            effects.push_back({{.effect = Effect::NONE}, read(subject_of(full)), quote, told});
            continue;
        }
        for (const SaidEffect& effect : effects_in(full))
            effects.push_back({effect, read(effect.outcome), quote, told});
        for (const SaidComparison& said : comparisons_in(full))
            comparisons.push_back(
                {said.winner, said.is_judged, read(said.first), read(said.second), told, quote});
    }
}

}
