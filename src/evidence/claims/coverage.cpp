#include "evidence/claims/coverage.h"

#include "core/text.h"
#include "evidence/sources/texts.h"

#include <algorithm>
#include <set>

namespace vellamor::evidence
{

namespace
{

// How a Spanish word begins, and what stands for it in English.
constexpr std::pair<std::string_view, std::string_view> TRANSLATIONS[] = {
    {"corazon", "heart"},
    {"corazon", "cardiac"},
    {"rinon", "kidney"},
    {"rinon", "renal"},
    {"muerte", "death"},
    {"muerte", "mortality"},
    {"mortalidad", "mortality"},
    {"mortalidad", "death"},
    {"ictus", "stroke"},
    {"embarazo", "pregnan"},
    {"embarazo", "gestation"},
    {"embarazadas", "pregnan"},
    {"ninos", "children"},
    {"ninos", "child"},
    {"ninos", "pediatric"},
    {"ninos", "paediatric"},
    {"ninos", "infant"},
    {"mujeres", "women"},
    {"mujeres", "female"},
    {"hombres", "men"},
    {"hombres", "male"},
    {"sangre", "blood"},
    {"pulmon", "lung"},
    {"pulmon", "pulmonary"},
    {"higado", "liver"},
    {"higado", "hepatic"},
    {"cerebro", "brain"},
    {"cerebro", "cerebral"},
    {"hueso", "bone"},
    {"dolor", "pain"},
    {"sueno", "sleep"},
    {"sueno", "insomnia"},
    {"insomnio", "insomnia"},
    {"insomnio", "sleep"},
    {"peso", "weight"},
    {"tabaco", "smok"},
    {"tabaco", "tobacco"},
    {"fumar", "smok"},
    {"azucar", "sugar"},
    {"azucar", "glucose"},
    {"tension", "blood pressure"},
    {"tension", "hypertens"},
    {"presion", "pressure"},
    {"infarto", "infarction"},
    {"supervivencia", "survival"},
    {"mayores", "older"},
    {"mayores", "elderly"},
    {"mayores", "aged"},
    {"ancianos", "older"},
    {"ancianos", "elderly"},
    {"obesidad", "obesity"},
    {"obesidad", "obese"},
    {"nacimiento", "birth"},
    {"nacidos", "birth"},
    {"nacidos", "born"},
    {"aldeas", "village"},
    {"rural", "rural"},
    {"noche", "night"},
    {"nocturno", "night"},
    {"lenguaje", "language"},
    {"paludismo", "malaria"},
    {"demencia", "dementia"},
    {"vacuna", "vaccin"},
    {"vacunacion", "vaccin"},
    {"sarampion", "measles"},
    {"epilepsia", "epilep"},
    {"espasticidad", "spastic"},
    {"cuidadores", "carer"},
    {"cuidadores", "caregiver"},
    {"terapia", "therap"},
    {"seguimiento", "follow-up"},
    {"seguimiento", "followed"},
    {"seguimiento", "follow up"},
    {"supervivientes", "surviv"},
    {"desenlace", "outcome"},
    {"desenlace", "endpoint"},
    {"ensayo", "trial"},
    {"aleatorizado", "random"},
    {"gravedad", "severity"},
    {"gravedad", "severe"},
    {"deterioro", "deteriorat"},
    {"deterioro", "worsening"},
    {"deterioro", "progression"},
};

std::string folded(std::string_view text)
{
    return text::lower(text::without_marks(text));
}

void replace_all(std::string& text, std::string_view wanted, std::string_view replacement)
{
    for (std::size_t at = 0; (at = text.find(wanted, at)) != text.npos; at += replacement.size())
        text.replace(at, wanted.size(), replacement);
}

bool has_translation(std::string_view word, std::string_view passage)
{
    return std::ranges::any_of(TRANSLATIONS, [&](const auto& translation) {
        const auto& [spanish, english] = translation;
        return word.starts_with(spanish) && passage.find(english) != passage.npos;
    });
}

}

std::string stem_key(std::string_view folded_word)
{
    constexpr std::pair<std::string_view, std::string_view> SPELLINGS[] = {
        {"ph", "f"}, {"th", "t"}, {"y", "i"},  {"qu", "c"}, {"k", "c"},  {"ss", "s"}, {"ll", "l"},
        {"mm", "m"}, {"nn", "n"}, {"tt", "t"}, {"pp", "p"}, {"cc", "c"}, {"ff", "f"},
    };
    constexpr std::size_t LONGEST = 5;
    std::string key(folded_word);
    for (const auto& [written, sound] : SPELLINGS)
        replace_all(key, written, sound);
    if (key.starts_with('h'))
        key.erase(0, 1);
    // "especial" and "special".
    if (key.size() > 2 && key.starts_with("es") &&
        std::string_view("ptc").find(key[2]) != std::string_view::npos)
        key.erase(0, 1);
    return std::string(text::first_characters(key, LONGEST));
}

Coverage term_coverage(std::string_view claim, std::string_view passage)
{
    const auto terms = key_terms(folded(claim));
    const std::set<std::string> words(terms.begin(), terms.end());
    const std::string folded_passage = folded(passage);
    std::set<std::string> keys;
    for (const std::string& term : key_terms(folded_passage))
        keys.insert(stem_key(term));
    const auto matched = std::ranges::count_if(words, [&](const std::string& word) {
        return has_translation(word, folded_passage) || keys.contains(stem_key(word)) ||
               folded_passage.find(word) != folded_passage.npos;
    });
    return {static_cast<std::size_t>(matched), words.size()};
}

}
