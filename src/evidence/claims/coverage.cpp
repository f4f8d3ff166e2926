#include "evidence/claims/coverage.h"

#include "core/text.h"
#include "domain/claims/phrases.h"
#include "evidence/sources/texts.h"

#include <algorithm>

namespace vellamor::evidence
{

using namespace claims;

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

void replace_all(std::string& text, std::string_view wanted, std::string_view replacement)
{
    for (std::size_t at = 0; (at = text.find(wanted, at)) != text.npos; at += replacement.size())
        text.replace(at, wanted.size(), replacement);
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

std::vector<Term> terms_of(std::string_view claim)
{
    std::vector<Term> terms;
    for (std::string& word : key_terms(folded(claim)))
        if (std::ranges::find(terms, word, &Term::word) == terms.end()) {
            std::string key = stem_key(word);
            terms.push_back({std::move(word), std::move(key)});
        }
    return terms;
}

Passage::Passage(std::string_view text)
{
    std::unordered_set<std::string_view> known;
    for (const std::string_view word : text::split(text, ' '))
        if (known.insert(word).second)
            words.append(word).append(1, ' ');
    for (const std::string& term : key_terms(words))
        keys.insert(stem_key(term));
    for (const auto& [spanish, english] : TRANSLATIONS)
        if (occurs_in(english.find(' ') == english.npos ? words : text, english))
            translated.push_back(spanish);
}

bool Passage::mentions(const Term& term) const
{
    return keys.contains(term.key) ||
           std::ranges::any_of(translated,
                               [&](std::string_view spanish) { return term.word.starts_with(spanish); }) ||
           words.find(term.word) != words.npos;
}

std::size_t Passage::count(const std::vector<Term>& terms) const
{
    return static_cast<std::size_t>(
        std::ranges::count_if(terms, [&](const Term& term) { return mentions(term); }));
}

}
