#include "analysis/clips/clip_proposals.h"

#include "analysis/clips/clip_evaluation.h"
#include "analysis/cuts/cuts.h"
#include "core/id.h"
#include "core/text.h"
#include "core/time.h"
#include "domain/clip_titles.h"
#include "domain/spanish/spoken/neighbours.h"
#include "domain/spanish/spoken/phrases.h"
#include "domain/spanish/spoken/safety.h"
#include "domain/spanish/spoken/sentences.h"
#include "domain/spanish/spoken/spoken_text.h"
#include "domain/spanish/spoken/topics.h"
#include "domain/time_ranges.h"

#include <fmt/format.h>

#include <algorithm>

namespace vellamor::analysis
{

namespace
{

constexpr std::int64_t MILLISECOND = 1'000'000;
constexpr std::int64_t SHORTEST_MS = 12'000;
constexpr std::int64_t SHORT_MS = 20'000;
constexpr std::int64_t USUAL_MS = 60'000;

constexpr std::int64_t LONGEST_MS = 95'000;
constexpr std::size_t MOST_PROPOSALS = 12;
constexpr int MOST_STEPS = 3;
// Odds at which a sentence is held to what follows it.
constexpr double CLEARLY = 1.5;

std::string title_of(std::string_view said)
{
    // What stood before it may have been cut out.
    const std::string_view first = text::first_characters(said, 1);
    const std::string sentence = text::upper(first) + std::string(said.substr(first.size()));
    if (text::length(sentence) <= 70)
        return sentence;
    const std::string_view start = text::first_characters(sentence, 67);
    return std::string(start.substr(0, start.find_last_of(' '))) + "…";
}

std::string rationale_of(const ClipJudgement& judgement)
{
    std::string rationale = fmt::format("Tema detectado: {}.", judgement.topic);
    if (!judgement.evaluation.reasons.empty())
        rationale += fmt::format(" Por qué: {}.", fmt::join(judgement.evaluation.reasons, ", "));
    if (!judgement.evaluation.editorial_safety.passed)
        rationale += " No puede aprobarse tal cual: hay un problema de seguridad editorial que resolver.";
    return rationale;
}

// A stretch of sentences, from the first to the last.
struct Window {
    std::size_t first = 0;
    std::size_t last = 0;
};

class Proposer
{
public:
    Proposer(const TimecodedTranscript& transcript, const std::vector<TimeRange>& removed)
        : transcript(transcript), removed(removed)
    {
        for (std::size_t index = 0; index < transcript.segments.size(); ++index)
            if (!transcript.segments[index].words.empty()) {
                places.push_back(index);
                segments.push_back(&transcript.segments[index]);
                folded.push_back(spoken::plain_sentence(transcript.segments[index].text));
            }
        for (std::size_t index = 0; index + 1 < segments.size(); ++index)
            is_taken_back.push_back(
                spoken::contains_phrase(folded[index], spoken::REPORTED_SPEECH) ||
                spoken::odds_of_misleading(
                    {spoken::Neighbour::NEXT, segments[index]->text, segments[index + 1]->text,
                     index + 2 < segments.size() ? std::string_view(segments[index + 2]->text) : ""}) >
                    CLEARLY);
    }

    std::vector<ClipCandidate> propose(const std::vector<SessionMarker>& markers)
    {
        if (segments.empty())
            return {};
        std::vector<std::string_view> texts;
        for (const TranscriptSegment* segment : segments)
            texts.push_back(segment->text);
        const auto small_talk = spoken::find_small_talk(texts);
        const auto begin =
            static_cast<std::size_t>(std::ranges::find(small_talk, false) - small_talk.begin());
        const auto end = static_cast<std::size_t>(
            std::find(small_talk.rbegin(), small_talk.rend(), false).base() - small_talk.begin());
        subject_end = end;
        if (begin >= end)
            return {};
        auto starts = spoken::topic_starts(segments, markers);
        std::erase_if(starts, [&](std::size_t start) { return start <= begin || start >= end; });
        starts.insert(starts.begin(), begin);
        starts.push_back(end);
        std::vector<ClipCandidate> clips;
        for (std::size_t block = 0; block + 1 < starts.size(); ++block)
            for (std::size_t first = starts[block]; first < starts[block + 1];) {
                const Window window = window_from(first, starts[block + 1] - 1);
                first = window.last + 1;
                const Window adjusted = adjust(window);
                if (span(adjusted) < SHORTEST_MS)
                    continue;
                ClipCandidate clip = clip_of(transcript, places[adjusted.first], places[adjusted.last]);
                if (std::ranges::none_of(clips, [&](const ClipCandidate& other) {
                        return are_nearly_same(clip.range, other.range);
                    }))
                    clips.push_back(std::move(clip));
            }
        std::ranges::stable_sort(clips, {}, [](const ClipCandidate& clip) {
            const ClipScores& scores = clip.scores;
            const double sum =
                scores.hook + scores.educational_value + scores.rigor + scores.narrative_autonomy;
            return std::tuple(!clip.editorial_safety.passed, -sum, clip.range.start_ns);
        });
        clips.resize(std::min(clips.size(), MOST_PROPOSALS));
        return clips;
    }

private:
    TimeRange range(const Window& window) const
    {
        return {segments[window.first]->start_ns, segments[window.last]->end_ns};
    }

    std::int64_t span(const Window& window) const
    {
        const TimeRange time = range(window);
        return (ranges::length(time) - ranges::total_length(ranges::clip(removed, time))) / MILLISECOND;
    }

    // Ends where the speaker pauses longest, after a full stop if there is one.
    Window window_from(std::size_t first, std::size_t end) const
    {
        std::size_t last = first;
        while (last < end && span({first, last}) < SHORT_MS)
            ++last;
        std::size_t best = last;
        for (; last < end && span({first, last}) <= USUAL_MS; ++last)
            if (closes(last) > closes(best))
                best = last;
        // What is left over would be too short for a clip of its own.
        if (best < end && (span({first, end}) <= USUAL_MS ||
                           (span({best + 1, end}) < SHORTEST_MS && span({first, end}) <= LONGEST_MS)))
            best = end;
        return {first, best};
    }

    std::tuple<bool, bool, std::int64_t> closes(std::size_t sentence) const
    {
        return {!needs_more(sentence), spoken::ends_sentence(segments[sentence]->text),
                segments[sentence + 1]->start_ns - segments[sentence]->end_ns};
    }

    // Whether the next sentence answers this one or rests on it.
    bool needs_more(std::size_t sentence) const
    {
        // "De cada cien, cinco." "Con ayuda son veinticinco."
        const bool compares =
            spoken::tells_quantity(segments[sentence]->text, folded[sentence]) &&
            std::ranges::any_of(spoken::plain_words(segments[sentence + 1]->text),
                                [](const std::string& word) { return spoken::is_number(word); });
        return spoken::asks(segments[sentence]->text) || is_heading(folded[sentence]) ||
               announces_list(sentence) || depends(sentence + 1) || compares || is_taken_back[sentence];
    }

    // "Y" after a long pause is a new thought.
    bool depends(std::size_t sentence) const
    {
        constexpr std::int64_t LONG_PAUSE = 900 * MILLISECOND;
        if (sentence == 0 || !opens_with_marker(segments[sentence]->text, folded[sentence]))
            return false;
        return segments[sentence]->start_ns - segments[sentence - 1]->end_ns < LONG_PAUSE ||
               !spoken::opening_phrase(folded[sentence], spoken::REFERENCE_OPENINGS);
    }

    // "La segunda." "Lo primero, el peso." Or what only says of whom the next ones speak.
    static bool is_heading(std::string_view text)
    {
        constexpr std::string_view ORDINALS[] = {"primero", "primera", "segundo",  "segunda",
                                                 "tercero", "tercera", "cuarto",   "cuarta",
                                                 "ultimo",  "ultima",  "siguiente"};
        return spoken::announces(text) ||
               (std::ranges::count(text, ' ') < 5 && spoken::contains_phrase(text, ORDINALS));
    }

    Window adjust(Window window) const
    {
        for (int step = 0; step < MOST_STEPS && depends(window.first); ++step) {
            if (span({window.first - 1, window.last}) > LONGEST_MS)
                break;
            --window.first;
        }
        for (int step = 0; needs_next(window); ++step) {
            if (step == MOST_STEPS || span({window.first, window.last + 1}) > LONGEST_MS ||
                announces_list(window.last))
                return shorten(window);
            ++window.last;
        }
        return window;
    }

    bool announces_list(std::size_t sentence) const
    {
        return sentence + 1 < segments.size() &&
               spoken::counts_what_follows(segments[sentence]->text, segments[sentence + 1]->text);
    }

    // Rather without a myth than without what takes it back.
    Window shorten(const Window& window) const
    {
        for (Window shorter = window; shorter.last > shorter.first;) {
            --shorter.last;
            if (span(shorter) < SHORTEST_MS)
                break;
            if (!needs_next(shorter))
                return shorter;
        }
        return window;
    }

    bool needs_next(const Window& window) const
    {
        const std::size_t next = window.last + 1;
        if (next == subject_end ||
            segments[next]->start_ns - segments[window.last]->end_ns >= 4'000 * MILLISECOND)
            return false;
        return spoken::opening_phrase(folded[next], spoken::NUANCE_OPENINGS) || is_taken_back[window.last] ||
               announces_list(window.last) ||
               !spoken::check_safety(transcript.segments, range(window)).passed;
    }

    const TimecodedTranscript& transcript;
    const std::vector<TimeRange>& removed;
    // Where thanks and good-byes begin.
    std::size_t subject_end = 0;
    // Of those with words, their places in the transcript.
    std::vector<std::size_t> places;
    std::vector<const TranscriptSegment*> segments;
    std::vector<std::string> folded;
    // Whether the next one may deny or limit it.
    std::vector<bool> is_taken_back;
};

}

ClipCandidate clip_of(const TimecodedTranscript& transcript, std::size_t first, std::size_t last)
{
    const auto& segments = transcript.segments;
    const TimeRange range = {segments[first].start_ns, segments[last].end_ns};
    const auto half = [](std::int64_t pause) {
        return std::clamp<std::int64_t>(pause / 2, 0, 400 * MILLISECOND);
    };
    ClipCandidate clip = {.id = new_id(),
                          .session_id = transcript.session_id,
                          .title = {},
                          .range = range,
                          .handle_before_ns = half(first > 0 ? range.start_ns - segments[first - 1].end_ns
                                                             : 2 * range.start_ns),
                          .handle_after_ns = last + 1 < segments.size()
                                                 ? half(segments[last + 1].start_ns - range.end_ns)
                                                 : 200 * MILLISECOND,
                          .proposed_by = "rules",
                          .status = CandidateStatus::PROPOSED,
                          .created_at = now_rfc3339()};
    clips::give_title(clip, title_of(segments[first].text));
    ClipJudgement judgement = judge_clip(segments, range, {});
    clip.rationale = rationale_of(judgement);
    write_judgement(clip, std::move(judgement));
    return clip;
}

std::vector<ClipCandidate> propose_clips(const TimecodedTranscript& transcript,
                                         const std::vector<SessionMarker>& markers,
                                         const std::vector<TimeRange>& removed)
{
    TimecodedTranscript left = sessions::without_cuts(transcript, removed);
    left.segments = spoken::heard_sentences(left.segments);
    return Proposer(left, removed).propose(markers);
}

bool are_nearly_same(const TimeRange& a, const TimeRange& b)
{
    const std::int64_t shorter = std::max<std::int64_t>(std::min(ranges::length(a), ranges::length(b)), 1);
    return ranges::length(ranges::shared(a, b)) * 10 >= shorter * 7;
}

}
