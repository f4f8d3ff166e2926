#pragma once

#include "core/describe.h"
#include "editorial/language/topic.h"

namespace vellamor::editorial
{

struct TechnicalTermCount {
    std::string term;
    std::uint32_t count = 0;
};
RECORD(TechnicalTermCount, term, count)

struct LongSentence {
    std::string text;
    std::uint32_t words = 0;
    std::uint32_t char_start = 0;
    std::uint32_t char_end = 0;
};
RECORD(LongSentence, text, words, char_start, char_end)

// How demanding a text is to read. The indices go from 0 to 100, the higher the easier; without a sentence
// there are none.
struct ReadabilityMetrics {
    std::uint32_t words = 0;
    std::uint32_t sentences = 0;
    std::uint32_t syllables = 0;
    std::uint32_t characters = 0;
    double avg_sentence_words = 0;
    std::uint32_t max_sentence_words = 0;
    std::optional<double> fernandez_huerta;
    std::optional<double> szigriszt_pazos;
    std::optional<std::string> inflesz_level;
    double term_density = 0;
    std::vector<TechnicalTermCount> technical_terms;
    std::vector<LongSentence> long_sentences;
    double estimated_seconds = 0;
    std::uint16_t pace_wpm = 0;
    std::string disclaimer;
};
RECORD(ReadabilityMetrics, words, sentences, syllables, characters, avg_sentence_words, max_sentence_words,
       fernandez_huerta, szigriszt_pazos, inflesz_level, term_density, technical_terms, long_sentences,
       estimated_seconds, pace_wpm, disclaimer)

// How a text is said.
struct Speech {
    std::uint16_t pace_wpm = 0;
    std::uint64_t pauses_ms = 0;
    // With more words, a sentence is a long one.
    std::uint32_t longest_sentence = 25;
};

// The glossary holds what the author calls a term. That of which a text speaks is none that it could do
// without.
ReadabilityMetrics readability_metrics(std::string_view text, const Speech& speech,
                                       const std::vector<std::string>& glossary,
                                       const Topic& topic = Topic());

}
