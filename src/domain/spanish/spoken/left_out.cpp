/*
 * Gathers what stands around a clip and around each cut in it, as three lists of sentences:
 * before, stretch and after. For a clip, stretch is what is shown and the other two are left out;
 * for a cut, stretch is what goes and the other two stay. find_omissions builds the ShownClip,
 * then asks left_around once and taken_by for each removed range. taken_by has CutTalk sort the
 * words by time, then shortens the lists to what lies near the cut.
 */
#include "domain/spanish/spoken/left_out.h"

#include "core/text.h"
#include "domain/time_ranges.h"

#include <algorithm>

namespace vellamor::spoken
{

namespace
{

// So many sentences before and behind a stretch are read.
constexpr std::size_t NEAREST = 2;

// What of a sentence the clip shows is in time before, in and behind a cut, without what other cuts take.
class CutTalk
{
public:
    // Both are kept by reference, so they must outlive the object.
    CutTalk(const TimeRange& cut, const std::vector<TimeRange>& removed) : cut(cut), removed(removed) {}

    void add(const TranscriptSegment& segment, const TimeRange& clip)
    {
        std::vector<std::string_view> parts[3];
        for (const Word& word : segment.words) {
            if (!lies_in(word, clip))
                continue;
            // The cut is asked first because removed may hold it too: its own words belong to the
            // stretch, and only those that other ranges take are dropped.
            const bool goes = lies_in(word, cut);
            if (!goes &&
                std::ranges::any_of(removed, [&](const auto& range) { return lies_in(word, range); }))
                continue;
            parts[goes ? 1 : word.start_ns < cut.start_ns ? 0 : 2].push_back(word.text);
        }
        if (!parts[1].empty()) {
            // Only the first sentence the cut touches decides begins_sentence, which is why this
            // runs before stretch is filled below. ends_sentence is overwritten each time, so the
            // last one decides.
            omission.begins_sentence = omission.stretch.empty() ? parts[0].empty() : omission.begins_sentence;
            omission.ends_sentence = parts[2].empty();
        }
        for (const auto& [part, sentences] :
             {std::pair(&parts[0], &omission.before), std::pair(&parts[1], &omission.stretch),
              std::pair(&parts[2], &omission.after)})
            if (!part->empty())
                sentences->push_back(text::join(*part, " "));
    }

    Omission omission;

private:
    const TimeRange& cut;
    const std::vector<TimeRange>& removed;
};

// What is far from both ends has little to do with what stands around.
void keep_ends(std::vector<std::string>& sentences)
{
    constexpr std::ptrdiff_t EACH = 2;
    // Of five sentences the third goes; four stay as they are.
    if (std::ssize(sentences) > 2 * EACH)
        sentences.erase(sentences.begin() + EACH, sentences.end() - EACH);
}

// Of a talk without full stops, a sentence is as long as the speaker's breath. What of it is far from the
// cut has as little to do with it as another sentence.
void keep_nearest(Omission& omission)
{
    constexpr std::ptrdiff_t LONG = 20;
    constexpr std::ptrdiff_t NEAR_WORDS = 12;
    const auto shorten = [](std::vector<std::string>& sentences, bool is_end) {
        if (sentences.empty())
            return;
        const std::string& text = is_end ? sentences.back() : sentences.front();
        const auto words = text::split_white_space(text);
        // Of 25 words without a mark, the 12 next to the cut stay, and the sentences further off
        // go with the rest. The new text is built before the assignment frees the old one, into
        // which words points. LONG must not fall below NEAR_WORDS, or the iterators would leave
        // the list.
        if (text.find_first_of(".,;:?!") == text.npos && std::ssize(words) > LONG)
            sentences = {is_end ? text::join({words.end() - NEAR_WORDS, words.end()}, " ")
                                : text::join({words.begin(), words.begin() + NEAR_WORDS}, " ")};
    };
    shorten(omission.before, true);
    shorten(omission.after, false);
}

}

Omission left_around(const ShownClip& clip)
{
    const auto& [sentences, range, removed, touched] = clip;
    Omission omission = {.kind = Omission::Kind::CLIP};
    // Needs at least one touched segment; find_omissions makes sure of it.
    std::int64_t start = touched.front().segment->start_ns;
    for (std::size_t at = touched.front().index; at-- > 0 && omission.before.size() < NEAREST;)
        if (!sentences[at].words.empty()) {
            // The gap is measured from sentence to sentence, as start moves back with each one
            // taken. A pause of NEAR or more ends the walk, even if something closer follows
            // beyond it.
            if (start - sentences[at].end_ns >= NEAR)
                break;
            start = sentences[at].start_ns;
            omission.before.insert(omission.before.begin(), sentences[at].text);
        }
    for (const TouchedSegment& shown : touched)
        omission.stretch.push_back(shown.segment->text);
    keep_ends(omission.stretch);
    std::int64_t end = touched.back().segment->end_ns;
    for (std::size_t at = touched.back().index + 1; at < sentences.size() && omission.after.size() < NEAREST;
         ++at)
        if (!sentences[at].words.empty()) {
            if (sentences[at].start_ns - end >= NEAR)
                break;
            end = sentences[at].end_ns;
            omission.after.push_back(sentences[at].text);
        }
    return omission;
}

Omission taken_by(const TimeRange& cut, const ShownClip& clip)
{
    CutTalk talk(cut, clip.removed);
    if (!ranges::overlap(cut, clip.range))
        return talk.omission;
    const auto is_behind = [&](const TouchedSegment& shown) { return shown.segment->end_ns > cut.start_ns; };
    const auto first = std::ranges::find_if(clip.touched, is_behind);
    // Goes back up to two sentences from the first that ends behind the start of the cut, without
    // leaving the list. This relies on touched being in the order of time.
    auto start = first - std::min<std::ptrdiff_t>(NEAREST, first - clip.touched.begin());
    // Stops once two sentences have words behind the cut, so a long cut is read to its end.
    for (; start != clip.touched.end() && talk.omission.after.size() < NEAREST; ++start)
        talk.add(*start->segment, clip.range);
    keep_ends(talk.omission.stretch);
    keep_nearest(talk.omission);
    return talk.omission;
}

std::vector<Omission> find_omissions(const std::vector<TranscriptSegment>& segments, const TimeRange& range,
                                     const std::vector<TimeRange>& removed)
{
    const ShownClip clip(segments, range, removed);
    std::vector<Omission> found;
    if (clip.touched.empty())
        return found;
    if (Omission around = left_around(clip); !around.before.empty() || !around.after.empty())
        found.push_back(std::move(around));
    for (const TimeRange& cut : removed)
        if (Omission omission = taken_by(cut, clip); !omission.stretch.empty())
            found.push_back(std::move(omission));
    return found;
}

}
