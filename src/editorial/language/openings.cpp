#include "editorial/language/openings.h"

#include "core/text.h"
#include "domain/profiles.h"
#include "domain/spanish/certain_phrases.h"
#include "domain/spanish/claims/detection.h"
#include "domain/spanish/figures/amounts.h"
#include "domain/spanish/prose.h"
#include "domain/spanish/spoken/sentences.h"
#include "editorial/language/ai_writing.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>
#include <numeric>
#include <set>

namespace vellamor::editorial
{

namespace
{

constexpr std::size_t MOST_AI_HOOKS = 8;
constexpr float CLEAREST_MISLEADING = 45;

constexpr std::string_view CLICKBAIT[] = {"no vas a creer",
                                          "no te lo vas a creer",
                                          "increíble",
                                          "el secreto",
                                          "los médicos no quieren",
                                          "los médicos odian",
                                          "lo que nadie te cuenta",
                                          "lo que no te cuentan",
                                          "milagro",
                                          "milagroso",
                                          "definitivo",
                                          "definitiva",
                                          "te cambiará la vida",
                                          "impactante",
                                          "alucinante",
                                          "truco",
                                          "esto lo cambia todo",
                                          "urgente"};
constexpr std::string_view ABSOLUTES[] = {
    "siempre",     "nunca", "todos", "todas",   "nadie", "garantiza", "garantizado", "sin riesgo",
    "sin riesgos", "cura",  "curar", "elimina", "100 %", "100%",      "seguro que",  "demostrado que"};
constexpr std::string_view OPENERS[] = {"Si te preocupa tu salud",           "Si convives con esto",
                                        "Si estás en la residencia",         "Si lo ves cada día en consulta",
                                        "Si investigas en este campo",       "Si vas a informar sobre esto",
                                        "Para quienes estáis hoy en la sala"};
constexpr std::string_view TOPIC_MARK = "{tema}";

struct Length {
    std::size_t most_words;
    float clarity;
    std::string_view reason;
};

constexpr Length LENGTHS[] = {
    {3, 55, "Demasiado corto para anunciar de qué va la pieza."},
    {5, 70, ""},
    {16, 82, "Longitud adecuada para decirlo de una vez ({} palabras)."},
    {22, 62, "Algo largo ({} palabras)."},
    {static_cast<std::size_t>(-1), 45, "Demasiado largo ({} palabras): cuesta decirlo sin respirar."},
};

std::vector<std::string> present(std::string_view text, std::span<const std::string_view> phrases)
{
    const prose::PhraseSearch search(text);
    std::vector<std::string> found;
    for (const std::string_view phrase : phrases)
        if (!search.find(phrase).empty())
            found.emplace_back(phrase);
    return found;
}

bool is_shouted(std::string_view text)
{
    constexpr std::ptrdiff_t FEWEST_LETTERS = 8;
    const std::u32string characters = text::to_characters(text);
    const auto letters = std::ranges::count_if(characters, text::is_letter);
    const auto capitals = std::ranges::count_if(characters, text::is_upper_case);
    return letters >= FEWEST_LETTERS && static_cast<double>(capitals) / static_cast<double>(letters) > 0.6;
}

// "Diabetes tipo 2" within a sentence; "VIH" stays as it is.
std::string within_sentence(std::string_view topic)
{
    const std::u32string characters = text::to_characters(topic);
    const bool is_word =
        characters.size() == 1 || text::from_characters(characters.substr(1, 1)) !=
                                      text::upper(text::from_characters(characters.substr(1, 1)));
    return is_word ? text::lower(text::from_characters(characters.substr(0, 1))) +
                         text::from_characters(characters.substr(1))
                   : std::string(topic);
}

// "La vitamina D no evita los resfriados" is a sentence, "VIH y embarazo" none.
bool is_statement(std::string_view title)
{
    constexpr std::string_view VERBS[] = {"es",     "son",  "no",    "hay",      "tiene", "tienen", "puede",
                                          "pueden", "debe", "deben", "funciona", "sirve", "está",   "están"};
    return title.find(':') == title.npos &&
           (!present(title, VERBS).empty() || claims::classify_sentence(fmt::format("{}.", title)));
}

std::string with_topic(std::string formula, std::string_view topic)
{
    for (std::size_t place = 0; (place = formula.find(TOPIC_MARK, place)) != formula.npos;
         place += topic.size())
        formula.replace(place, TOPIC_MARK.size(), topic);
    return formula;
}

}

HookScore score_hook(std::string_view hook, std::string_view origin)
{
    const std::string_view text = text::trim(hook);
    const auto words = prose::words(text);
    HookScore score{.text = std::string(text), .origin = std::string(origin)};
    if (words.empty()) {
        score.reasons.emplace_back("Está vacío.");
        return score;
    }
    const auto judge = [&](bool applies, float points, std::string reason) {
        if (!applies)
            return;
        score.clarity += points;
        score.reasons.push_back(std::move(reason));
    };

    const Length& length = *std::ranges::find_if(
        LENGTHS, [&](const Length& candidate) { return words.size() <= candidate.most_words; });
    judge(!length.reason.empty(), 0, fmt::format(fmt::runtime(length.reason), words.size()));
    score.clarity = length.clarity;
    judge(prose::sentences(text).size() > 2, -10, "Tiene más de dos frases: un gancho es una sola idea.");
    judge(std::ranges::count(text, ',') + std::ranges::count(text, ';') > 2, -10,
          "Varias subordinadas: simplifica a una idea.");
    const auto syllables =
        std::transform_reduce(words.begin(), words.end(), std::size_t{}, std::plus(), prose::syllables);
    const float average = static_cast<float>(syllables) / static_cast<float>(words.size());
    judge(average > 3.2F, -10, "Palabras largas o técnicas: comprueba que tu audiencia las entiende.");
    judge(average <= 2.4F, 6, "Vocabulario llano.");
    judge(text.find("¿") != text.npos && text.find('?') != text.npos, 5,
          "Plantea una pregunta que la pieza responde.");

    const auto bait = present(text, CLICKBAIT);
    const auto absolutes = certain_phrases(text, ABSOLUTES);
    judge(!bait.empty(), -35,
          fmt::format("Fórmulas de cebo ({}): prometen más de lo que la evidencia permite.",
                      fmt::join(bait, ", ")));
    judge(!absolutes.empty(), -20,
          fmt::format("Afirmaciones absolutas ({}): rara vez las respalda un estudio.",
                      fmt::join(absolutes, ", ")));
    judge(is_shouted(text), -12, "Todo en mayúsculas: se lee como un grito.");
    judge(std::ranges::count(text, '!') > 1, -8, "Varias exclamaciones.");

    score.misleading = !bait.empty() || !absolutes.empty();
    score.clarity = std::clamp(score.clarity, 0.0F, score.misleading ? CLEAREST_MISLEADING : 100.0F);
    return score;
}

std::vector<HookScore> propose_hooks(std::string_view topic, const std::vector<std::string_view>& texts,
                                     Audience audience, const BrandVoice& voice)
{
    constexpr std::size_t SHORTEST_OPENING = 4;
    constexpr std::size_t LONGEST_OPENING = 20;

    const std::string_view typed = text::trim(topic);
    const std::string_view title = typed.substr(0, typed.find_last_not_of(".!?") + 1);
    if (title.empty())
        return {};
    const std::string_view opener = entry_of(OPENERS, audience);
    const bool is_first_person = voice.grammatical_person == GrammaticalPerson::FIRST;
    std::vector<std::string> candidates;
    std::string inner = within_sentence(title);
    if (spoken::asks(typed)) {
        // Nothing is said of a question that it doesn't ask itself.
        const std::string_view words = text::trim(title.starts_with("¿") ? title.substr(2) : title);
        const std::string asked = fmt::format("¿{}?", words);
        inner = fmt::format("¿{}?", within_sentence(words));
        candidates = {asked, fmt::format("{} Lo que sabemos y lo que todavía no.", asked),
                      fmt::format("{}, esto te interesa: {}", opener, inner)};
        if (is_first_person)
            candidates.push_back(fmt::format("Me lo preguntan mucho en consulta: {}", inner));
    } else if (is_statement(title)) {
        candidates = {fmt::format("{}.", title),
                      fmt::format("{}: lo que sabemos y lo que todavía no.", title),
                      fmt::format("{}, esto te interesa: {}.", opener, inner)};
    } else {
        // "Sal: cuánta es demasiada" tells of the salt.
        const std::string_view subject = text::trim(title.substr(0, title.find(':')));
        if (subject.size() < title.size())
            candidates.push_back(fmt::format("{}.", title));
        inner = within_sentence(subject);
        candidates.insert(candidates.end(),
                          {fmt::format("{}: ¿qué sabemos de verdad?", subject),
                           fmt::format("{}: lo que sabemos y lo que todavía no.", subject),
                           fmt::format("{}: dudas frecuentes y lo que dice la evidencia.", subject),
                           fmt::format("{}, esto te interesa: {}.", opener, inner),
                           fmt::format("{}, explicado sin exagerar.", subject)});
        if (is_first_person)
            candidates.push_back(fmt::format("Me lo preguntan mucho en consulta: {}.", inner));
    }
    for (const std::string_view text : texts)
        if (const auto sentences = prose::sentences(text); !sentences.empty())
            if (const auto words = prose::words(sentences[0].text).size();
                words >= SHORTEST_OPENING && words <= LONGEST_OPENING)
                candidates.push_back(sentences[0].text);
    for (const std::string& formula : voice.allowed_hooks)
        if (formula.find(TOPIC_MARK) != formula.npos)
            candidates.push_back(with_topic(std::string(text::trim(formula)), inner));

    std::vector<HookScore> hooks;
    std::set<std::string> seen;
    for (const std::string& candidate : candidates)
        if (seen.insert(prose::lower_plain_vowels(candidate)).second)
            hooks.push_back(score_hook(candidate, "template"));
    sort_hooks(hooks);
    return hooks;
}

std::vector<HookScore> score_ai_hooks(const std::vector<std::string>& hooks, std::string_view origin,
                                      const std::optional<std::string>& source)
{
    std::vector<HookScore> scores;
    for (const std::string& hook : hooks) {
        if (scores.size() == MOST_AI_HOOKS)
            break;
        if (!has_words(hook))
            continue;
        HookScore score = score_hook(hook, origin);
        const auto figures = source ? unsupported_figures(hook, *source) : std::vector<std::string>();
        if (!figures.empty()) {
            score.misleading = true;
            score.clarity = std::min(score.clarity, CLEAREST_MISLEADING);
            score.reasons.push_back(
                fmt::format("Incluye cifras que no están en tu texto ({}).", fmt::join(figures, ", ")));
        }
        scores.push_back(std::move(score));
    }
    return scores;
}

void sort_hooks(std::vector<HookScore>& hooks)
{
    std::ranges::stable_sort(hooks, std::ranges::greater(), &HookScore::clarity);
}

std::vector<HookScore> generate_hooks(AppContext& context, const EditorialHooksArgs& args)
{
    const std::string thesis = args.thesis.value_or("");
    const std::string opening = args.opening.value_or("");
    return propose_hooks(args.topic, {thesis, opening}, args.audience.value_or(Audience::GENERAL_PUBLIC),
                         profiles::current(context).voice);
}

}
