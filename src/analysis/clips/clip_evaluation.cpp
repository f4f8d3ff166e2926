#include "analysis/clips/clip_evaluation.h"

#include "core/text.h"
#include "domain/spanish/spoken/phrases.h"
#include "domain/spanish/spoken/safety.h"
#include "domain/spanish/spoken/sentences.h"
#include "domain/spanish/spoken/shown_clip.h"
#include "domain/spanish/spoken/spoken_text.h"
#include "domain/time_ranges.h"

#include <algorithm>
#include <cmath>
#include <set>
#include <unordered_map>

namespace vellamor::analysis
{

namespace
{

using spoken::TouchedSegment;

constexpr std::string_view HOOKS[] = {"sabias", "imagina",  "te has preguntado", "mito",   "error",
                                      "verdad", "nadie te", "lo que no",         "por que"};
constexpr std::string_view ADDRESSES[] = {"tu", "te", "tus", "ti", "usted", "tienes", "puedes", "sabes"};
constexpr std::string_view EXPLANATIONS[] = {
    "porque",     "es decir",    "significa", "por ejemplo", "esto quiere decir", "se debe a", "funciona",
    "sirve para", "consiste en", "la razon",  "como",        "para que"};
constexpr std::string_view ADVICE[] = {"conviene", "recomienda", "puedes", "debes", "hay que",
                                       "consulta", "evita",      "revisa", "mide",  "lee"};
constexpr std::string_view SOURCES[] = {"segun",        "estudio",  "estudios",  "ensayo",
                                        "ensayos",      "guia",     "guias",     "evidencia",
                                        "metaanalisis", "revision", "publicado", "datos"};
// Besides doubts.
constexpr std::string_view CAREFUL[] = {"intervalo de confianza", "depende", "limitaciones", "todavia"};
constexpr std::string_view ABSOLUTES[] = {
    "siempre",         "nunca",         "cura",          "curar",      "garantiza",
    "garantizado",     "milagro",       "milagroso",     "sin riesgo", "sin riesgos",
    "definitivamente", "cien por cien", "todo el mundo", "infalible",  "demostrado"};

double points(double each, std::string_view text, spoken::Phrases phrases, double most = 1000)
{
    return std::min(each * static_cast<double>(spoken::count_phrases(text, phrases)), most);
}

double to_score(double points)
{
    return std::round(std::clamp(points, 0.0, 100.0));
}

class ClipJudge
{
public:
    ClipJudge(const std::vector<TranscriptSegment>& segments, const TimeRange& range,
              const std::vector<TimeRange>& removed)
        : range(range), length_ns(ranges::length(range) -
                                  ranges::total_length(ranges::clip(ranges::merge(removed), range))),
          sentences(spoken::heard_around(segments, range)),
          touched(spoken::touched_segments(sentences, range))
    {
        result.has_transcript = true;
        for (const TouchedSegment& shown : spoken::touched_segments(segments, range))
            if (auto& ids = result.transcript_segment_ids; ids.empty() || ids.back() != shown.segment->id)
                ids.push_back(shown.segment->id);
        result.editorial_safety = spoken::check_safety(segments, range, removed);
        collect_words(removed);
        if (touched.empty())
            return;
        const TranscriptSegment& first = *touched.front().segment;
        opening = spoken::plain_sentence(first.text);
        const bool is_parted =
            std::ranges::any_of(result.editorial_safety.issues, [&](const SafetyIssue& issue) {
                return issue.rule == "CUT_MID_SENTENCE" && issue.range &&
                       issue.range->start_ns == first.start_ns && issue.range->end_ns == first.end_ns;
            });
        starts_clean = !is_parted && !(touched.front().index > 0 && opens_with_marker(first.text, opening));
        ends_clean = spoken::is_closed(sentences, touched.back().index) &&
                     std::ranges::none_of(result.editorial_safety.issues, [](const SafetyIssue& issue) {
                         return issue.rule == "UNFINISHED_ENDING";
                     });
    }

    ClipJudgement judge()
    {
        said = spoken::plain_sentence(result.source_text);
        result.scores = {.hook = hook(),
                         .educational_value = educational_value(),
                         .rigor = rigor(),
                         .narrative_autonomy = narrative_autonomy()};
        const double clean = starts_clean && ends_clean ? 1 : 0.85;
        const double safe = result.editorial_safety.passed ? 1 : 0.6;
        std::string found_topic = topic();
        return {std::move(result), std::move(found_topic), std::clamp(clean * heard * safe, 0.0, 1.0)};
    }

private:
    void collect_words(const std::vector<TimeRange>& removed)
    {
        std::vector<std::string> texts;
        double sum = 0;
        int count = 0;
        const auto is_left = [&](const Word& word) {
            return std::ranges::none_of(removed,
                                        [&](const TimeRange& cut) { return spoken::lies_in(word, cut); });
        };
        for (const TouchedSegment& shown : touched) {
            std::vector<Word> words = shown.segment->words;
            std::erase_if(words, [&](const Word& word) { return !spoken::lies_in(word, range); });
            std::string text = spoken::text_of_rest(words, is_left);
            if (shown.is_whole && !text.empty() && !spoken::ends_sentence(text) &&
                spoken::is_closed(sentences, shown.index)) {
                std::erase_if(words, std::not_fn(is_left));
                text = spoken::with_marks(words);
            }
            if (!text.empty())
                texts.push_back(std::move(text));
            for (const Word& word : words)
                if (word.confidence && is_left(word)) {
                    sum += *word.confidence;
                    ++count;
                }
        }
        result.source_text = text::join({texts.begin(), texts.end()}, " ");
        heard = count > 0 ? sum / count : 0.6;
    }

    void explain(bool applies, std::string_view reason)
    {
        if (applies)
            result.reasons.emplace_back(reason);
    }

    double hook()
    {
        const std::string_view text = touched.empty() ? std::string_view() : touched.front().segment->text;
        // "Hola, ¿qué tal?" makes nobody curious.
        const bool greets = spoken::find_small_talk({text}).front();
        const bool asks = text.find('?') != std::string_view::npos && !greets;
        const bool gives_data = spoken::has_digit(text) || spoken::tells_quantity(text, opening);
        const std::size_t length = spoken::plain_words(text).size();
        explain(asks, "abre con una pregunta");
        explain(gives_data, "abre con un dato concreto");
        explain(length > 28, "la primera frase es larga");
        return to_score((asks ? 60 : 35) + (spoken::contains_phrase(opening, HOOKS) ? 15 : 0) +
                        (gives_data ? 12 : 0) + (spoken::contains_phrase(opening, ADDRESSES) ? 8 : 0) +
                        (length >= 4 && length <= 16 ? 10 : 0) - (length > 28 ? 15 : 0) -
                        (starts_clean ? 0 : 25));
    }

    double educational_value()
    {
        const auto words = spoken::plain_words(result.source_text);
        std::set<std::string_view> different;
        for (const std::string& word : words)
            if (!spoken::is_stop_word(word))
                different.insert(word);
        const double variety = static_cast<double>(different.size()) /
                               static_cast<double>(std::max<std::size_t>(words.size(), 1));
        const double explained = points(9, said, EXPLANATIONS, 36);
        explain(explained > 0, "explica el porqué o da ejemplos");
        return to_score(30 + explained + points(6, said, ADVICE, 18) +
                        std::clamp((variety - 0.25) * 60, -10.0, 16.0));
    }

    double rigor()
    {
        const double sourced = points(8, said, SOURCES, 24);
        const double absolute = points(12, said, ABSOLUTES);
        const bool lacks_source = sourced == 0 && spoken::tells_quantity(result.source_text, said);
        explain(sourced > 0, "menciona de dónde sale el dato");
        explain(absolute > 0, "usa expresiones absolutas que conviene revisar");
        explain(lacks_source, "da cifras sin indicar la fuente");
        const double careful =
            points(5, said, CAREFUL) + points(5, said, reserves::doubts(reserves::Doubt::MOSTLY));
        return to_score(45 + sourced + std::min(careful, 15.0) - absolute - (lacks_source ? 8 : 0));
    }

    double narrative_autonomy()
    {
        const std::int64_t milliseconds = length_ns / 1'000'000;
        const bool lasts_well = milliseconds >= 15'000 && milliseconds <= 90'000;
        double issues = 0;
        for (const SafetyIssue& issue : result.editorial_safety.issues)
            issues += issue.blocking ? 20 : 6;
        explain(!starts_clean, "el inicio depende de algo anterior");
        explain(!ends_clean, "el final no cierra la idea");
        return to_score((starts_clean ? 65 : 30) + (ends_clean ? 15 : -15) +
                        (lasts_well              ? 12
                         : milliseconds < 10'000 ? -15
                                                 : 0) -
                        issues);
    }

    // The three words that are said most.
    std::string topic() const
    {
        struct Keyword {
            std::string word;
            std::size_t count = 0;
        };

        std::vector<Keyword> keywords;
        std::unordered_map<std::string, std::size_t> places;
        for (const std::string_view said : text::words(result.source_text)) {
            const std::string word = spoken::plain_letters(said);
            if (text::length(word) < 4 || spoken::is_stop_word(word))
                continue;
            const auto [place, is_new] = places.try_emplace(word, keywords.size());
            if (is_new)
                keywords.push_back({text::lower(said)});
            ++keywords[place->second].count;
        }
        std::ranges::stable_sort(keywords, std::greater(), &Keyword::count);
        keywords.resize(std::min<std::size_t>(keywords.size(), 3));
        std::vector<std::string_view> words;
        for (const Keyword& keyword : keywords)
            words.push_back(keyword.word);
        return words.empty() ? "sin palabras clave claras" : text::join(words, ", ");
    }

    const TimeRange range;
    // Of what is left of it.
    const std::int64_t length_ns;
    const std::vector<TranscriptSegment> sentences;
    const std::vector<TouchedSegment> touched;
    std::string opening;
    std::string said;
    bool starts_clean = true;
    bool ends_clean = false;
    double heard = 0;
    ClipEvaluation result;
};

}

bool opens_with_marker(const std::string& text, std::string_view normalized)
{
    return spoken::opening_phrase(normalized, spoken::CONCLUSION_OPENINGS) ||
           spoken::opening_phrase(normalized, spoken::NUANCE_OPENINGS) ||
           (spoken::opening_phrase(normalized, spoken::REFERENCE_OPENINGS) && !spoken::asks(text));
}

ClipJudgement judge_clip(const std::vector<TranscriptSegment>& segments, const TimeRange& range,
                         const std::vector<TimeRange>& removed)
{
    return ClipJudge(segments, range, removed).judge();
}

void write_judgement(ClipCandidate& clip, ClipJudgement judgement)
{
    clip.editorial_safety = std::move(judgement.evaluation.editorial_safety);
    clip.scores = judgement.evaluation.scores;
    clip.source_text = std::move(judgement.evaluation.source_text);
    clip.transcript_segment_ids = std::move(judgement.evaluation.transcript_segment_ids);
    clip.topic = std::move(judgement.topic);
    clip.confidence = judgement.confidence;
}

}
