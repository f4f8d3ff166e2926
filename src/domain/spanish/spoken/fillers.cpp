/*
 * Finds hesitations and phrases that fill a pause, and suggests a cut for each with a confidence.
 * find_fillers lays the words of all segments in one row, so that a phrase may span two segments,
 * and FillerSearch goes through it once from left to right. only_fills puts a similar question to
 * bare text, with the same table and is_hesitation, but without times it can't ask for pauses.
 * Words are compared in the folded form that plain_letters gives, so the tables must be written
 * that way.
 */
#include "domain/spanish/spoken/fillers.h"

#include "core/id.h"
#include "core/text.h"
#include "domain/spanish/spoken/phrases.h"
#include "domain/spanish/spoken/spoken_text.h"

#include <algorithm>

namespace vellamor::spoken
{

namespace
{

constexpr std::string_view HESITATIONS[] = {"eh",  "em",  "mm",  "ah",  "uh",  "um",  "ehh", "ehm",
                                            "emm", "mmm", "hmm", "aah", "umm", "eeh", "eee", "aaa"};

struct Filler {
    std::vector<std::string_view> words;
    double confidence = 0;
    // Counts only between pauses.
    bool apart = false;
    // Counts only as a question.
    bool asked = false;
};

const std::vector<Filler>& fillers()
{
    // filler_at takes the first entry that fits, so "pues nada" has to stand before "pues". The
    // table is static because pointers to its entries are handed out.
    static const std::vector<Filler> table = {
        {{"o", "sea"}, 0.55},    {{"en", "plan"}, 0.6},         {{"a", "ver"}, 0.45, true},
        {{"digamos"}, 0.5},      {{"basicamente"}, 0.4},        {{"la", "verdad"}, 0.35, true},
        {{"como", "que"}, 0.4},  {{"es", "como"}, 0.3},         {{"pues", "nada"}, 0.6},
        {{"y", "nada"}, 0.5},    {{"sabes"}, 0.45, true, true}, {{"vale"}, 0.4, true, true},
        {{"bueno"}, 0.35, true}, {{"pues"}, 0.3, true},         {{"este"}, 0.25, true},
        {{"tipo"}, 0.25, true},
    };
    return table;
}

bool ends_with_one_of(std::string_view text, std::string_view marks)
{
    return !text.empty() && marks.find(text.back()) != std::string_view::npos;
}

// Keeps pointers to the words of the transcript, which must outlive the search. folded runs
// parallel to words: the same index means the same word in both.
class FillerSearch
{
public:
    explicit FillerSearch(const TimecodedTranscript& transcript) : words(all_words(transcript))
    {
        for (const Word* word : words)
            folded.push_back(plain_letters(word->text));
    }

    std::vector<CutSuggestion> search() const
    {
        std::vector<CutSuggestion> found;
        // Each branch moves index itself. A filler moves it by its whole length, so no two
        // suggestions overlap.
        for (std::size_t index = 0; index < words.size();) {
            if (is_hesitation(words[index]->text, index > 0 ? words[index - 1]->text : "")) {
                found.push_back(suggestion(index, 1, 0.9));
                ++index;
            } else if (const Filler* filler = filler_at(index)) {
                const std::size_t count = filler->words.size();
                // Standing apart adds 0.15: "en plan" rises from 0.6 to 0.75, still below the 0.9
                // of a hesitation. Entries marked apart get here only when they stand apart, so
                // "la verdad" gets 0.5 and not 0.35.
                found.push_back(suggestion(index, count,
                                           stands_apart(index, count)
                                               ? std::min(filler->confidence + 0.15, 0.8)
                                               : filler->confidence));
                index += count;
            } else {
                ++index;
            }
        }
        return found;
    }

private:
    const Filler* filler_at(std::size_t index) const
    {
        for (const Filler& filler : fillers()) {
            const std::size_t count = filler.words.size();
            // The length is tested first, as std::equal would otherwise read past the end of
            // folded. is_question_word gets the last word as written, not folded.
            if (index + count > words.size() ||
                !std::equal(filler.words.begin(), filler.words.end(),
                            folded.begin() + static_cast<std::ptrdiff_t>(index)) ||
                is_question_word(words[index + count - 1]->text))
                continue;
            const bool is_asked = words[index + count - 1]->text.find('?') != std::string::npos;
            if ((!filler.asked || is_asked) && (!filler.apart || stands_apart(index, count)))
                return &filler;
        }
        return nullptr;
    }

    bool stands_apart(std::size_t index, std::size_t count) const
    {
        // In nanoseconds, a quarter of a second; a gap of exactly that length is no pause yet.
        constexpr std::int64_t PAUSE = 250'000'000;
        const auto pause_before = [&](std::size_t word) {
            return words[word]->start_ns - words[word - 1]->end_ns > PAUSE;
        };
        const std::size_t next = index + count;
        // Each side needs the end of the talk, a pause or a mark. The tests for the ends come
        // first, since pause_before reads the word before its own. A colon counts before the
        // phrase but not behind it.
        return (index == 0 || pause_before(index) || ends_with_one_of(words[index - 1]->text, "?,.!:;")) &&
               (next == words.size() || pause_before(next) ||
                ends_with_one_of(words[next - 1]->text, "?,.!;"));
    }

    CutSuggestion suggestion(std::size_t index, std::size_t count, double confidence) const
    {
        std::vector<std::string_view> texts;
        for (std::size_t word = index; word < index + count; ++word)
            texts.push_back(words[word]->text);
        // The range runs from the start of the first word to the end of the last, so pauses inside
        // the phrase go too and those around it stay. This CutReason isn't the struct of
        // cut_reasons.h, which has no FILLER.
        return suggest_cut(CutReason::FILLER, {words[index]->start_ns, words[index + count - 1]->end_ns},
                           text::join(texts, " "), confidence);
    }

    const std::vector<const Word*> words;
    std::vector<std::string> folded;
};

}

bool is_hesitation(std::string_view word, std::string_view previous)
{
    const std::string folded = plain_letters(word);
    std::size_t repeated = 0;
    for (std::size_t index = 1; index < folded.size(); ++index)
        repeated += folded[index] == folded[index - 1];
    // Catches the lengths that the list lacks: "mmmmm" repeats four times and "ahhh" twice, while
    // "ehem" has no letter twice in a row and fails.
    const bool is_drawn_out =
        folded.size() >= 3 && repeated >= 2 && folded.find_first_not_of("aehmu") == std::string::npos;
    if (!is_drawn_out && !is_one_of(folded, HESITATIONS))
        return false;
    const auto letters = text::to_characters(text::join(text::words(word), ""));
    const bool is_abbreviation = std::ranges::all_of(letters, text::is_upper_case);
    const bool is_unit =
        folded == "mm" && (has_digit(previous) || is_one_of(plain_letters(previous), NUMBER_WORDS));
    return !is_abbreviation && !is_unit;
}

bool only_fills(std::string_view text)
{
    constexpr std::string_view MORE[] = {"perdon", "digo", "venga", "eso", "si", "ya", "claro", "y", "pero"};
    const auto words = plain_words(text);
    for (std::size_t index = 0; index < words.size();) {
        // The bool becomes a length of 0 or 1. The longest match then wins: in "y nada" the "y"
        // alone would leave "nada", which nothing here matches, and the text would count as saying
        // something. Empty text only fills.
        std::size_t length = is_hesitation(words[index], "") || is_one_of(words[index], MORE);
        for (const Filler& filler : fillers())
            if (index + filler.words.size() <= words.size() &&
                std::equal(filler.words.begin(), filler.words.end(),
                           words.begin() + static_cast<std::ptrdiff_t>(index)))
                length = std::max(length, filler.words.size());
        if (length == 0)
            return false;
        index += length;
    }
    return true;
}

// The pointers hold as long as the segments and their words aren't moved or changed.
std::vector<const Word*> all_words(const TimecodedTranscript& transcript)
{
    std::vector<const Word*> words;
    for (const TranscriptSegment& segment : transcript.segments)
        for (const Word& word : segment.words)
            words.push_back(&word);
    return words;
}

CutSuggestion suggest_cut(CutReason reason, const TimeRange& range, std::string text, double confidence)
{
    return {.id = new_id(),
            .range = range,
            .reason = reason,
            .text = std::move(text),
            .detector = "rules",
            .confidence = confidence};
}

std::vector<CutSuggestion> find_fillers(const TimecodedTranscript& transcript)
{
    return FillerSearch(transcript).search();
}

}
