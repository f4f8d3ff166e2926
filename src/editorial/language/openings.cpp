#include "editorial/language/openings.h"

#include "core/text.h"
#include "domain/profiles.h"
#include "domain/spanish/claims/detection.h"
#include "domain/spanish/claims/sentence_clues.h"
#include "domain/spanish/figures/amounts.h"
#include "domain/spanish/prose.h"
#include "domain/spanish/spoken/phrases.h"
#include "domain/spanish/spoken/sentences.h"
#include "domain/spanish/spoken/spoken_text.h"
#include "editorial/language/ai_writing.h"
#include "editorial/language/denied.h"
#include "editorial/language/promises.h"
#include "editorial/language/topic.h"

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
    const bool is_word = characters.size() == 1 || text::is_white_space(characters[1]) ||
                         text::from_characters(characters.substr(1, 1)) !=
                             text::upper(text::from_characters(characters.substr(1, 1)));
    return is_word ? text::lower(text::from_characters(characters.substr(0, 1))) +
                         text::from_characters(characters.substr(1))
                   : std::string(topic);
}

// "Hoy hablamos de los hongos" is about "Los hongos".
std::string without_announcement(std::string_view title)
{
    for (const std::string_view beginning :
         {"Hoy hablamos de ", "Hoy vamos a hablar de ", "Hablemos de ", "Hablamos de "})
        if (title.starts_with(beginning)) {
            const std::u32string rest = text::to_characters(title.substr(beginning.size()));
            return text::upper(text::from_characters(rest.substr(0, 1))) +
                   text::from_characters(rest.substr(std::min<std::size_t>(1, rest.size())));
        }
    return std::string(title);
}

// The first sentence with which a text begins to tell something, unless it is what others believe. Greetings
// and who has paid for it open nothing.
std::string first_told(std::string_view text, std::string_view title, bool& is_title_denied)
{
    constexpr std::string_view PAID[] = {"lo paga",        "me paga",        "me pagan",     "patrocina",
                                         "patrocinado",    "publicidad",     "colaboración", "me pagaron",
                                         "me ha regalado", "me han regalado"};
    // "Hola a todos, hoy vamos a hablar de un tema muy interesante."
    constexpr double TELLS_NOTHING = -7;
    constexpr std::string_view ANNOUNCEMENTS[] = {"hoy hablamos", "hoy vamos",    "hoy les",
                                                  "hoy os",       "hoy te",       "hoy quiero",
                                                  "en el video",  "en este video"};
    const auto sentences = prose::sentences(text);
    std::vector<std::string_view> texts;
    for (const prose::Sentence& sentence : sentences)
        texts.emplace_back(sentence.text);
    const auto small_talk = spoken::find_small_talk(texts);
    for (std::size_t index = 0; index < sentences.size(); ++index) {
        if (small_talk[index] ||
            spoken::opening_phrase(spoken::plain_sentence(texts[index]), ANNOUNCEMENTS) ||
            claims::odds(claims::Question::CLAIM, texts[index]) < TELLS_NOTHING ||
            !phrases_in(texts[index], PAID).empty())
            continue;
        if (!is_taken_back(sentences, index))
            return sentences[index].text;
        const Topic said(texts[index]);
        const auto words = prose::words(title);
        const auto shared = std::ranges::count_if(words, [&](auto word) { return said.has(word); });
        is_title_denied = static_cast<double>(shared) > 0.6 * static_cast<double>(words.size());
        break;
    }
    return {};
}

// "La vitamina D no evita los resfriados" is a sentence, "VIH y embarazo" none.
bool is_statement(std::string_view title)
{
    constexpr std::string_view VERBS[] = {"es",     "son",  "no",    "hay",      "tiene", "tienen", "puede",
                                          "pueden", "debe", "deben", "funciona", "sirve", "está",   "están"};
    return title.find(':') == title.npos &&
           (!phrases_in(title, VERBS).empty() || claims::classify_sentence(fmt::format("{}.", title)));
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

    const auto& [bait, absolutes] = promises_of(text);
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
    // A longer title says something of its own.
    constexpr std::size_t LONGEST_SUBJECT = 4;

    const std::string announced = without_announcement(text::trim(topic));
    const std::string_view typed = announced;
    const std::string_view title = typed.substr(0, typed.find_last_not_of(".!?") + 1);
    if (title.empty())
        return {};
    const std::string_view opener = entry_of(OPENERS, audience);
    const bool is_first_person = voice.grammatical_person == GrammaticalPerson::FIRST;
    std::vector<std::string> candidates;
    std::string inner = within_sentence(title);
    std::vector<std::string> openings;
    bool is_title_denied = false;
    for (const std::string_view text : texts)
        openings.push_back(first_told(text, title, is_title_denied));
    const bool is_question = spoken::asks(typed) || is_title_denied;
    // "Interacciones: ¿qué no mezclar?" names its subject first.
    const std::size_t question = title.find("¿");
    const bool names_subject = question != title.npos && question > 0;
    if (is_question && !names_subject) {
        // Nothing is said of a question that it doesn't ask itself.
        const std::string_view words = text::trim(title.starts_with("¿") ? title.substr(2) : title);
        const std::string asked = fmt::format("¿{}?", words);
        inner = fmt::format("¿{}?", within_sentence(words));
        // Of what one does, nothing is unknown.
        constexpr std::string_view PRACTICAL[] = {"como",   "cuando", "donde",   "que hacer", "que hago",
                                                  "cuanto", "cuanta", "cuantos", "cuantas"};
        const bool is_practical =
            spoken::opening_phrase(spoken::plain_sentence(words), PRACTICAL).has_value();
        candidates = {
            asked,
            fmt::format("{} {}", asked,
                        is_practical ? "Lo que conviene saber." : "Lo que sabemos y lo que todavía no."),
            fmt::format("{}, esto te interesa: {}", opener, inner)};
        if (is_first_person)
            candidates.push_back(fmt::format("Me lo preguntan mucho en consulta: {}", inner));
        // "¿Y si no es pereza?" goes on with what nobody has heard.
        if (spoken::plain_sentence(words).starts_with("y "))
            candidates.resize(1);
    } else if (!names_subject && (is_statement(title) ||
                                  prose::words(title.substr(0, title.find(':'))).size() > LONGEST_SUBJECT)) {
        // "Me pagaron por esto" is said by nobody else.
        constexpr std::string_view OF_AUTHOR[] = {"me",  "mi",      "mis",   "yo",
                                                  "nos", "gracias", "feliz", "felices"};
        candidates = {fmt::format("{}.", title)};
        if (phrases_in(title, OF_AUTHOR).empty())
            candidates.push_back(fmt::format("{}, esto te interesa: {}.", opener, inner));
    } else {
        // "Sal: cuánta es demasiada" tells of the salt.
        std::string_view subject = title.substr(0, std::min(title.find(':'), question));
        subject = subject.substr(0, subject.find_last_not_of(" ,;.") + 1);
        if (subject.size() < title.size())
            candidates.push_back(fmt::format("{}{}", title, is_question ? "?" : "."));
        inner = within_sentence(subject);
        candidates.insert(candidates.end(),
                          {fmt::format("{}: ¿qué sabemos de verdad?", subject),
                           fmt::format("{}: lo que sabemos y lo que todavía no.", subject),
                           fmt::format("{}: dudas frecuentes y lo que dice la evidencia.", subject),
                           fmt::format("{}, esto te interesa: {}.", opener, inner)});
        if (is_first_person)
            candidates.push_back(fmt::format("Me lo preguntan mucho en consulta: {}.", inner));
    }
    for (const std::string& opening : openings)
        if (const auto words = prose::words(opening).size();
            words >= SHORTEST_OPENING && words <= LONGEST_OPENING)
            candidates.push_back(opening);
    for (const std::string& formula : voice.allowed_hooks)
        if (formula.find(TOPIC_MARK) != formula.npos)
            candidates.push_back(with_topic(std::string(text::trim(formula)), inner));

    std::vector<HookScore> hooks;
    std::set<std::string> seen;
    for (const std::string& candidate : candidates)
        if (seen.insert(prose::lower_plain_vowels(candidate)).second)
            hooks.push_back(score_hook(candidate, "template"));
    sort_hooks(hooks);
    // One tells what is wrong with a title of which all others are made.
    if (const auto first = std::ranges::find(hooks, true, &HookScore::misleading); first != hooks.end())
        hooks.erase(
            std::remove_if(first + 1, hooks.end(), [](const HookScore& hook) { return hook.misleading; }),
            hooks.end());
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
