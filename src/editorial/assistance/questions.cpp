#include "editorial/assistance/questions.h"

#include "core/text.h"
#include "domain/spanish/claims/detection.h"
#include "domain/spanish/claims/drugs.h"
#include "domain/spanish/claims/health_words.h"
#include "domain/spanish/claims/phrases.h"
#include "domain/spanish/claims/sentence_clues.h"
#include "domain/spanish/figures/amounts.h"
#include "domain/spanish/prose.h"
#include "domain/spanish/spoken/phrases.h"
#include "domain/spanish/spoken/spoken_text.h"
#include "editorial/documents/references.h"
#include "editorial/language/denied.h"

#include <fmt/format.h>

#include <algorithm>

namespace vellamor::editorial
{

namespace
{

constexpr std::size_t MOST_CLAIMS = 6;
constexpr double CLEAR_NEED = 9;
constexpr std::string_view CONDITIONS[] = {"si", "y si", "pero si", "sobre todo si"};

// "Siete de cada diez no van. Siete de cada diez."
bool says_again(const std::vector<prose::Sentence>& sentences, std::size_t index)
{
    const std::string_view said = sentences[index].text;
    return index > 0 && sentences[index - 1].text.find(said.substr(0, said.find_last_not_of(".!") + 1)) !=
                            std::string::npos;
}

// "También puede ser noviembre" speaks of nothing that anybody studies.
bool is_about_health(std::string_view sentence)
{
    const std::string folded = claims::lower_without_marks(sentence);
    return std::ranges::any_of(text::words(folded), claims::is_about_health) ||
           !claims::drugs_in(folded).empty() ||
           std::ranges::any_of(read_amounts(sentence), [](const Amount& amount) {
               return amount.kind == AmountKind::SHARE || amount.kind == AmountKind::PERCENTAGE;
           });
}

// How much a sentence wants a study behind it. What only tells people to do something wants none by itself,
// and what the author denies or asks isn't his to prove.
double need_of_study(const std::vector<prose::Sentence>& sentences, std::size_t index)
{
    constexpr double NONE = 0;
    constexpr double CONDITIONED_ADVICE = -3;
    const std::string& sentence = sentences[index].text;
    // What a list counts is part of a sentence above it.
    constexpr std::string_view BULLETS[] = {"-", "–", "—", "•", "*"};
    if (std::ranges::any_of(BULLETS, [&](auto bullet) { return sentence.starts_with(bullet); }))
        return NONE;
    const auto kind = claims::classify_sentence(sentence);
    if (!kind || *kind == ClaimKind::RECOMMENDATION || *kind == ClaimKind::OPINION ||
        sentence.ends_with('?') || !is_about_health(sentence) || says_again(sentences, index) ||
        is_taken_back(sentences, index))
        return NONE;
    const double advice = claims::odds(claims::Question::ADVICE, sentence);
    // "Si los síntomas desaparecen, llama igual."
    if (advice > CONDITIONED_ADVICE && spoken::opening_phrase(spoken::plain_sentence(sentence), CONDITIONS))
        return NONE;
    return claims::odds(claims::Question::CLAIM, sentence) - advice;
}

bool speaks_of_treatment(const Script& script)
{
    constexpr std::string_view WORDS[] = {"tratamiento",  "tratamientos", "medicación", "medicamento",
                                          "medicamentos", "pastilla",     "pastillas",  "fármaco",
                                          "fármacos",     "inhalador",    "receta",     "recetó"};
    const std::string text = text_without_notes(script);
    const prose::PhraseSearch search(text);
    return std::ranges::any_of(WORDS, [&](auto word) { return !search.find(word).empty(); }) ||
           !claims::drugs_in(claims::lower_without_marks(text)).empty();
}

// "El doble de lo esperado" compares nothing that somebody did.
bool tells_difference(std::string_view sentence)
{
    constexpr std::string_view CHANGES[] = {
        "reduce", "reducen", "redujo",       "baja",       "bajan",     "bajó",       "sube",    "suben",
        "subió",  "aumenta", "aumentan",     "aumentó",    "disminuye", "disminuyen", "duplica", "triplica",
        "evita",  "evitan",  "menos riesgo", "más riesgo", "protege",   "protegen"};
    const prose::PhraseSearch search(sentence);
    return std::ranges::any_of(CHANGES, [&](auto phrase) { return !search.find(phrase).empty(); }) &&
           std::ranges::any_of(read_amounts(sentence),
                               [](const Amount& amount) { return amount.kind == AmountKind::CHANGE; });
}

std::string excerpt(std::string_view sentence)
{
    constexpr std::size_t LONGEST = 140;
    const std::string_view start = text::first_characters(sentence, LONGEST);
    return start.size() == sentence.size() ? std::string(sentence) : fmt::format("{}…", text::trim(start));
}

HardQuestion about(const ScriptBlock& block, const std::string& sentence, const std::vector<Claim>& claims,
                   const std::vector<SourceRecord>& sources)
{
    HardQuestion question{
        .support = QuestionSupport::UNSUPPORTED, .about_sentence = sentence, .block_id = block.id};
    const auto confirmed = confirmed_sources(claims, block, sentence);
    // Of the others, nobody knows which sentence of the block they are about.
    for (const std::string& id : confirmed.empty() ? block.source_ids : confirmed) {
        const auto source = std::ranges::find(sources, id, &SourceRecord::id);
        if (source != sources.end() && is_withdrawn(*source))
            continue;
        question.source_ids.push_back(id);
        if (source != sources.end())
            question.references.push_back(format_reference(*source));
    }
    if (question.references.empty())
        question.source_ids.clear();
    else
        question.support = confirmed.empty() ? QuestionSupport::CITED : QuestionSupport::BACKED;
    return question;
}

std::string_view guidance_for(QuestionSupport support)
{
    switch (support) {
    case QuestionSupport::BACKED:
        return "Cita la fuente enlazada, di qué tipo de estudio es y a qué población se refiere. Si solo has "
               "leído el resumen, dilo.";
    case QuestionSupport::CITED:
        return "Nadie ha confirmado todavía que la fuente enlazada diga esto: compruébalo antes de citarla.";
    case QuestionSupport::HYPOTHETICAL:
    case QuestionSupport::UNSUPPORTED:
        break;
    }
    return "Esta afirmación no tiene fuente enlazada. Enlaza una fuente verificada o reformúlala como "
           "opinión "
           "antes de grabar.";
}

void ask_about(std::vector<HardQuestion>& questions, HardQuestion question)
{
    const std::string sentence = *question.about_sentence;
    question.persona = QuestionPersona::CRITIC;
    question.question = fmt::format("¿En qué estudio te basas para decir «{}»?", excerpt(sentence));
    question.answer_guidance = guidance_for(question.support);
    questions.push_back(question);
    if (!tells_difference(sentence))
        return;
    question.persona = QuestionPersona::COLLEAGUE;
    question.question = fmt::format(
        "Sobre «{}»: ¿es una reducción absoluta o relativa, con qué comparador y en cuánto tiempo?",
        excerpt(sentence));
    question.answer_guidance =
        "Ten a mano la magnitud absoluta, el intervalo de confianza y el comparador tal "
        "como aparecen en la fuente. No conviertas cifras de memoria.";
    questions.push_back(std::move(question));
}

}

PreparedQuestions hard_questions(const Script& script, const std::vector<Claim>& claims,
                                 const std::vector<SourceRecord>& sources, bool has_declared_conflict)
{
    struct Candidate {
        const ScriptBlock* block = nullptr;
        std::string sentence;
        double need = 0;
    };

    std::vector<Candidate> candidates;
    PreparedQuestions prepared;
    std::vector<HardQuestion>& questions = prepared.questions;
    bool tells_limits = false;
    for (const Scene& scene : script.scenes)
        for (const ScriptBlock& block : scene.blocks) {
            if (text::trim(block.text).empty())
                continue;
            tells_limits = tells_limits || block.kind == ScriptBlockKind::EVIDENCE_LIMITS;
            if (block.kind == ScriptBlockKind::NOTE)
                continue;
            const auto sentences = prose::sentences(block.text);
            for (std::size_t index = 0; index < sentences.size(); ++index) {
                prepared.claims += claims::classify_sentence(sentences[index].text) ? 1 : 0;
                if (const double need = need_of_study(sentences, index); need >= CLEAR_NEED)
                    candidates.push_back({&block, sentences[index].text, need});
            }
        }
    // Those that need it most, in the order of the text.
    if (candidates.size() > MOST_CLAIMS) {
        std::vector<double> needs;
        std::ranges::transform(candidates, std::back_inserter(needs), &Candidate::need);
        std::ranges::sort(needs, std::ranges::greater());
        std::erase_if(candidates, [&](const Candidate& one) { return one.need < needs[MOST_CLAIMS - 1]; });
    }
    for (const Candidate& one : candidates)
        ask_about(questions, about(*one.block, one.sentence, claims, sources));
    prepared.asked_claims = static_cast<std::uint32_t>(candidates.size());

    const auto ask = [&](QuestionPersona persona, std::string question, std::string guidance) {
        questions.push_back({.persona = persona,
                             .question = std::move(question),
                             .about_sentence = {},
                             .block_id = {},
                             .answer_guidance = std::move(guidance)});
    };
    using enum QuestionPersona;
    ask(PATIENT,
        speaks_of_treatment(script) ? "¿Esto significa que tengo que cambiar mi tratamiento?"
                                    : "¿Esto vale también para mi caso?",
        "No valores casos personales. Explica que la información es general y que cualquier cambio se decide "
        "con "
        "su médico.");
    ask(PATIENT, "He leído lo contrario en redes. ¿A quién creo?",
        "Reconoce la duda, explica en qué se basa lo que cuentas y qué no se sabe todavía. No ridiculices "
        "otras "
        "fuentes.");
    ask(JOURNALIST, "¿Puede resumirlo en un titular sin exagerar?",
        "Prepara una frase que conserve la cautela del estudio (población, magnitud, incertidumbre).");
    ask(JOURNALIST, "¿A cuántas personas afecta esto y desde cuándo se sabe?",
        "Solo da cifras que tengas enlazadas a una fuente. Si no las tienes, dilo y ofrece enviarlas "
        "después.");
    ask(SCIENTIFIC_COMMITTEE, "¿Qué limitaciones tiene la evidencia que presentas y a quién no es aplicable?",
        tells_limits ? "Tu guion ya tiene un bloque de límites: amplíalo con diseño del estudio, sesgos y "
                       "poblaciones no incluidas."
                     : "Tu guion no tiene bloque de límites de la evidencia. Añádelo antes de grabar.");
    ask(SCIENTIFIC_COMMITTEE, "¿Tienes algún conflicto de intereses relacionado con este tema?",
        has_declared_conflict
            ? "Tienes declaraciones registradas que coinciden con este tema: léelas tal cual y decláralas en "
              "la "
              "pieza."
            : "No hay declaraciones de conflicto de intereses que coincidan con este guion. Si existe alguna "
              "relación, regístrala en Perfil.");
    return prepared;
}

}
