/*
 * Finds where a conversation turns to a new topic. topic_starts gathers places from session
 * markers, announcing phrases, long pauses and dips in shared vocabulary, in a set that sorts them
 * and drops repeated ones. Similarities works out its numbers once from the folded words, and
 * is_valley then reads them for one place. Segments are expected in order of time.
 */
#include "domain/spanish/spoken/topics.h"

#include "domain/spanish/spoken/spoken_text.h"

#include <algorithm>
#include <cmath>
#include <set>
#include <unordered_map>

namespace vellamor::spoken
{

namespace
{

// Compared with the beginning of a plain_sentence, so they are written small, without accents or
// punctuation.
constexpr std::string_view MARKERS[] = {
    "otro tema",    "cambiando de tema", "pasemos a",        "pasamos a",           "hablemos ahora",
    "hablemos de",  "ahora vamos con",   "vamos ahora con",  "por ultimo",          "segundo punto",
    "tercer punto", "por otro lado",     "en segundo lugar", "en tercer lugar",     "siguiente pregunta",
    "la siguiente", "otra cuestion",     "otra pregunta",    "ahora bien hablemos", "el segundo tema",
    "veamos ahora", "vamos con otro",    "para terminar"};

constexpr std::size_t AROUND = 3;

using Terms = std::unordered_map<std::string_view, double>;

double length(const Terms& terms)
{
    double sum = 0;
    for (const auto& [word, count] : terms)
        sum += count * count;
    return std::sqrt(sum);
}

// From 0 for no shared word to 1 for the same words in the same proportions. Two "dolor" and one
// "fiebre" against one "dolor" give 2 / (√5 · 1), about 0.89.
double cosine(const Terms& a, const Terms& b)
{
    // Segments of nothing but stop words have no terms, and would lead to a division by zero.
    if (a.empty() || b.empty())
        return 0;
    double sum = 0;
    for (const auto& [word, count] : a)
        if (const auto found = b.find(word); found != b.end())
            sum += count * found->second;
    return sum / (length(a) * length(b));
}

class Similarities
{
public:
    explicit Similarities(const std::vector<std::vector<std::string>>& words)
    {
        // The keys point into the strings of words, so the terms mustn't outlive them; the class
        // keeps just numbers.
        const auto terms = [&](std::size_t first, std::size_t last) {
            Terms found;
            for (std::size_t segment = first; segment < last; ++segment)
                for (const std::string& word : words[segment])
                    if (!is_stop_word(word))
                        ++found[word];
            return found;
        };
        // Nothing comes before the first segment. The 0 keeps the indices equal to those of the
        // segments, and mean and deviation leave it out.
        values.push_back(0);
        // Up to three segments on either side: for index 1 of ten, segment 0 is compared with 1 to
        // 3.
        for (std::size_t index = 1; index < words.size(); ++index)
            values.push_back(cosine(terms(index - std::min(index, AROUND), index),
                                    terms(index, std::min(index + AROUND, words.size()))));
        const auto count = static_cast<double>(values.size() - 1);
        for (std::size_t index = 1; index < values.size(); ++index)
            mean += values[index] / count;
        for (std::size_t index = 1; index < values.size(); ++index)
            deviation += (values[index] - mean) * (values[index] - mean) / count;
        deviation = std::sqrt(deviation);
    }

    // Whether what is said before has little to do with what follows, less than around it.
    bool is_valley(std::size_t index) const
    {
        const double value = values[index];
        double before = value;
        double after = value;
        for (std::size_t step = 1; step <= AROUND; ++step) {
            if (index > step)
                before = std::max(before, values[index - step]);
            if (index + step < values.size())
                after = std::max(after, values[index + step]);
        }
        // With 0.05 between peaks of 0.20 and 0.25 the depth is 0.45 - 0.10 = 0.35, which is
        // enough if 0.05 is also below the mean less half the deviation. Fewer than six segments
        // have no valley.
        return values.size() >= 6 && value < 0.12 && value < mean - 0.5 * deviation &&
               before + after - 2 * value > 0.25;
    }

private:
    std::vector<double> values;
    double mean = 0;
    double deviation = 0;
};

std::int64_t pause_before(const std::vector<const TranscriptSegment*>& segments, std::size_t index)
{
    return segments[index]->start_ns - segments[index - 1]->end_ns;
}

// Before the sentence or before those next to it: nobody changes the subject in one breath.
bool is_longest_pause(const std::vector<const TranscriptSegment*>& segments, std::size_t index)
{
    const std::int64_t pause = pause_before(segments, index);
    // The first and the last pause have a neighbour on one side at most. An equal pause still
    // counts as longest.
    return (index < 2 || pause >= pause_before(segments, index - 1)) &&
           (index + 1 == segments.size() || pause >= pause_before(segments, index + 1));
}

}

std::vector<std::size_t> topic_starts(const std::vector<const TranscriptSegment*>& segments,
                                      const std::vector<SessionMarker>& markers)
{
    std::set<std::size_t> starts = {0};
    // One segment or none leaves nothing to compare; the answer is place 0 even for an empty list.
    if (segments.size() < 2)
        return {0};
    for (const SessionMarker& marker : markers) {
        if (marker.kind != MarkerKind::SCRIPT_CHANGE && marker.kind != MarkerKind::SCENE_START)
            continue;
        // A marker set within a segment counts for the next one to start; after the last start it
        // is dropped.
        const auto next = std::ranges::find_if(
            segments, [&](const TranscriptSegment* segment) { return segment->start_ns >= marker.at_ns; });
        if (next != segments.end())
            starts.insert(static_cast<std::size_t>(next - segments.begin()));
    }
    std::vector<std::vector<std::string>> words;
    for (const TranscriptSegment* segment : segments)
        words.push_back(plain_words(segment->text));
    const Similarities similarities(words);
    for (std::size_t index = 1; index < segments.size(); ++index) {
        const std::string text = plain_sentence(segments[index]->text);
        const bool is_announced =
            std::ranges::any_of(MARKERS, [&](std::string_view marker) { return text.starts_with(marker); });
        // An announcement or a pause of more than three seconds is enough by itself; a dip in
        // vocabulary needs the pause to agree.
        if (is_announced || pause_before(segments, index) > 3'000'000'000 ||
            (similarities.is_valley(index) && is_longest_pause(segments, index)))
            starts.insert(index);
    }
    return {starts.begin(), starts.end()};
}

}
