#pragma once

#include "domain/records/claims.h"
#include "domain/records/scripts.h"
#include "domain/records/sources.h"

namespace vellamor::editorial
{

// Who asks.
CHOICE(QuestionPersona, PATIENT, CRITIC, COLLEAGUE, JOURNALIST, SCIENTIFIC_COMMITTEE)
// What the script has to answer with. A source backs a sentence once somebody has confirmed that it says so,
// and is only cited until then. General questions are hypothetical.
CHOICE(QuestionSupport, BACKED, CITED, HYPOTHETICAL, UNSUPPORTED)

// What a piece may be asked once it is public, and how to answer: never the answer itself.
struct HardQuestion {
    QuestionPersona persona{};
    std::string question;
    QuestionSupport support = QuestionSupport::HYPOTHETICAL;
    std::optional<std::string> about_sentence;
    std::optional<std::string> block_id;
    std::vector<std::string> source_ids;
    std::vector<std::string> references;
    std::string answer_guidance;
    // "template", or the model that asked.
    std::string origin = "template";
};
RECORD(HardQuestion, persona, question, support, about_sentence, block_id, source_ids, references,
       answer_guidance, origin)

// About the script's own claims first, then what everybody is asked. Nobody prepares for a question to each
// sentence: those are chosen that most want a study.
struct PreparedQuestions {
    std::vector<HardQuestion> questions;
    // How many the script has, and about how many of them there is a question.
    std::uint32_t claims = 0;
    std::uint32_t asked_claims = 0;
};
RECORD(PreparedQuestions, questions, claims, asked_claims)

// The sources are those that it cites.
PreparedQuestions hard_questions(const Script& script, const std::vector<Claim>& claims,
                                 const std::vector<SourceRecord>& sources, bool has_declared_conflict);

}
