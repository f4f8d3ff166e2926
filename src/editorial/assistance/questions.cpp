#include "editorial/assistance/questions.h"

#include "core/text.h"
#include "domain/spanish/claims/detection.h"
#include "domain/spanish/figures/amounts.h"
#include "domain/spanish/prose.h"
#include "editorial/documents/references.h"

#include <fmt/format.h>

#include <algorithm>

namespace vellamor::editorial
{

namespace
{

constexpr std::size_t MOST_CLAIMS = 6;

// What the review finds to be a claim, and what advises something.
bool is_claim(std::string_view sentence)
{
    constexpr std::string_view ADVICE[] = {"debes",         "deberías",   "hay que",
                                           "conviene",      "recomiendo", "recomendamos",
                                           "se recomienda", "toma",       "deja de"};
    const prose::PhraseSearch search(sentence);
    return claims::classify_sentence(sentence) ||
           std::ranges::any_of(ADVICE, [&](auto phrase) { return !search.find(phrase).empty(); });
}

bool tells_difference(std::string_view sentence)
{
    return std::ranges::any_of(read_amounts(sentence),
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
            for (const prose::Sentence& sentence : prose::sentences(block.text))
                if (!is_claim(sentence.text)) {
                    continue;
                } else if (prepared.asked_claims == MOST_CLAIMS) {
                    ++prepared.other_claims;
                } else {
                    ask_about(questions, about(block, sentence.text, claims, sources));
                    ++prepared.asked_claims;
                }
        }

    const auto ask = [&](QuestionPersona persona, std::string question, std::string guidance) {
        questions.push_back({.persona = persona,
                             .question = std::move(question),
                             .about_sentence = {},
                             .block_id = {},
                             .answer_guidance = std::move(guidance)});
    };
    using enum QuestionPersona;
    ask(PATIENT, "¿Esto significa que tengo que cambiar mi tratamiento?",
        "No valores casos personales. Explica que la información es general y que cualquier cambio se decide "
        "con "
        "su médico.");
    ask(PATIENT,
        fmt::format("He leído lo contrario en redes sobre «{}». ¿A quién creo?", text::trim(script.title)),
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
