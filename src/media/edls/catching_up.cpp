#include "media/edls/catching_up.h"

#include "core/store/store.h"
#include "core/text.h"
#include "domain/clip_titles.h"
#include "domain/records/pieces.h"
#include "domain/sessions/transcripts.h"
#include "domain/spanish/spoken/corrections.h"
#include "domain/spanish/spoken/spoken_text.h"
#include "domain/subtitle_script/line_layout.h"
#include "domain/subtitle_script/visual_style.h"
#include "domain/time_ranges.h"
#include "domain/timeline/edits.h"
#include "domain/timeline/reading.h"
#include "domain/timeline/subtitles.h"
#include "media/edls/storage.h"
#include "media/edls/subtitles.h"

#include <fmt/format.h>

#include <algorithm>

namespace vellamor::media
{

namespace
{

// A word that was written for several may lie in the pause between two subtitles.
constexpr std::int64_t LONGEST_GAP = 700'000'000;
constexpr std::int64_t SAME_MOMENT = 2'000'000;

template <class T>
std::ptrdiff_t at(T value)
{
    return static_cast<std::ptrdiff_t>(value);
}

std::vector<Word> words_of(const std::vector<Word>& words, const spoken::WordSpan& span)
{
    return {words.begin() + at(span.first), words.begin() + at(span.end)};
}

std::string text_of(const std::vector<Word>& words)
{
    return text::join(spoken::texts_of(words), " ");
}

// One subtitle, what was heard when it was made, what the transcript says there now, and what somebody may
// have written in it.
class Correcting
{
public:
    Correcting(EdlItem& item, std::vector<Word> now, const std::vector<spoken::Settled>& settled,
               const SubtitleStyle& style)
        : item(item), content(std::get<SubtitleItem>(item.kind)), before(*content.heard), now(std::move(now)),
          settled(settled), style(style), written(timeline::written_words(content.text)),
          by_hand(spoken::align(spoken::texts_of(before), timeline::texts_of(written)))
    {
    }

    void correct()
    {
        const auto phrases = spoken::align(spoken::texts_of(before), spoken::texts_of(now));
        const bool is_same_hearing = std::ranges::any_of(phrases, [&](const spoken::Phrase& phrase) {
            return phrase.heard.size() == 1 && phrase.written.size() == 1 &&
                   std::abs(before[phrase.heard.first].start_ns - now[phrase.written.first].start_ns) <
                       SAME_MOMENT;
        });
        std::vector<Word> heard;
        // From the end, so that the places before it stay right.
        for (auto phrase = phrases.rbegin(); phrase != phrases.rend(); ++phrase) {
            const bool is_beside = phrase->heard.size() == 0 && !is_same_hearing &&
                                   (phrase->heard.first == 0 || phrase->heard.end == before.size());
            auto parts = is_beside ? std::vector<Replaced>() : replaced_in(*phrase);
            std::size_t end = phrase->heard.end;
            for (auto part = parts.rbegin(); part != parts.rend(); ++part) {
                heard.insert(heard.begin(), before.begin() + at(part->old.end), before.begin() + at(end));
                end = part->old.first;
                replace(part->old, part->anew);
                heard.insert(heard.begin(), part->anew.begin(), part->anew.end());
            }
            heard.insert(heard.begin(), before.begin() + at(phrase->heard.first), before.begin() + at(end));
        }
        if (text_of(heard) != text_of(before))
            take(std::move(heard));
    }

    std::vector<ChangedWords> corrections;
    bool is_kept_by_hand = false;

private:
    struct Replaced {
        spoken::WordSpan old;
        std::vector<Word> anew;
    };

    // Which of those words on which somebody has decided it is, or was.
    std::optional<std::size_t> settled_at(const Word& word) const
    {
        const std::int64_t middle = ranges::midpoint({word.start_ns, word.end_ns});
        const auto found = std::ranges::find_if(
            settled, [&](const spoken::Settled& words) { return ranges::contains(words.time, middle); });
        return found == settled.end() ? std::nullopt
                                      : std::optional(static_cast<std::size_t>(found - settled.begin()));
    }

    // Marks and capitals are the model's own where nobody has written anything.
    bool is_corrected(const Word& old, const Word& anew) const
    {
        const auto place = settled_at(anew);
        return place && !(settled[*place].is_as_heard && spoken::are_same_words(old.text, anew.text));
    }

    // What has to change of a phrase that says something else now: what somebody has decided on, and nothing
    // that another transcription has only understood otherwise.
    std::vector<Replaced> replaced_in(const spoken::Phrase& phrase) const
    {
        const auto old = words_of(before, phrase.heard);
        const auto anew = words_of(now, phrase.written);
        if (text_of(old) == text_of(anew))
            return {};
        if (old.size() == 1 && anew.size() == 1)
            return is_corrected(old.front(), anew.front()) ? std::vector<Replaced>{{phrase.heard, anew}}
                                                           : std::vector<Replaced>();
        std::vector<Replaced> found;
        for (std::size_t place = 0; place < settled.size(); ++place) {
            Replaced part;
            std::ranges::copy_if(anew, std::back_inserter(part.anew),
                                 [&](const Word& word) { return settled_at(word) == place; });
            std::size_t first = phrase.heard.first;
            while (first < phrase.heard.end && settled_at(before[first]) != place)
                ++first;
            part.old = {first, first};
            while (part.old.end < phrase.heard.end && settled_at(before[part.old.end]) == place)
                ++part.old.end;
            if (part.old.size() == 0 && part.anew.empty())
                continue;
            if (part.old.size() == 0 && !old.empty())
                part.old = nearest(phrase.heard, part.anew, settled[place].is_added);
            if (!settled[place].is_added && !part.anew.empty())
                part.old = fitting(part.old, phrase.heard, part.anew);
            const bool is_taken = !found.empty() && part.old.first < found.back().old.end;
            if (is_taken)
                std::ranges::move(part.anew, std::back_inserter(found.back().anew));
            else if (text_of(words_of(before, part.old)) != text_of(part.anew))
                found.push_back(std::move(part));
        }
        return found;
    }

    static std::size_t difference(std::string_view one, std::string_view other)
    {
        std::size_t letters = 0;
        while (!spoken::within_edit_distance(one, other, letters))
            ++letters;
        return letters;
    }

    // With the words beside it that were a part of it: "a cenocumarol".
    spoken::WordSpan fitting(spoken::WordSpan old, const spoken::WordSpan& among,
                             const std::vector<Word>& anew) const
    {
        const std::string wanted = spoken::plain_letters(text_of(anew));
        const auto off = [&](const spoken::WordSpan& span) {
            return difference(spoken::plain_letters(text_of(words_of(before, span))), wanted);
        };
        for (;;) {
            const spoken::WordSpan longer[] = {{old.first > among.first ? old.first - 1 : old.first, old.end},
                                               {old.first, old.end < among.end ? old.end + 1 : old.end}};
            const auto best = std::ranges::min_element(longer, {}, off);
            if (off(*best) >= off(old))
                return old;
            old = *best;
        }
    }

    // Another transcription has placed it beside. What was added takes no word's place.
    spoken::WordSpan nearest(const spoken::WordSpan& among, const std::vector<Word>& words,
                             bool is_added) const
    {
        const std::int64_t middle = ranges::midpoint({words.front().start_ns, words.back().end_ns});
        if (is_added) {
            std::size_t next = among.first;
            while (next < among.end && before[next].start_ns < middle)
                ++next;
            return {next, next};
        }
        std::size_t best = among.first;
        const auto distance = [&](std::size_t word) {
            return std::abs(ranges::midpoint({before[word].start_ns, before[word].end_ns}) - middle);
        };
        for (std::size_t word = among.first; word < among.end; ++word)
            if (distance(word) < distance(best))
                best = word;
        return {best, best + 1};
    }

    void replace(const spoken::WordSpan& old, const std::vector<Word>& anew)
    {
        spoken::WordSpan place = {0, 0};
        std::optional<std::size_t> first;
        bool is_changed = false;
        for (const spoken::Phrase& phrase : by_hand) {
            if (phrase.heard.end <= old.first && phrase.heard.size() > 0)
                place = {phrase.written.end, phrase.written.end};
            if (phrase.heard.first >= old.end || phrase.heard.end <= old.first)
                continue;
            first = first.value_or(phrase.written.first);
            place = {*first, phrase.written.end};
            is_changed = is_changed || !spoken::are_same_words(text_of(words_of(before, phrase.heard)),
                                                               text_at(phrase.written));
        }
        if (is_changed) {
            is_kept_by_hand = is_kept_by_hand || text_at(place) != text_of(anew);
            return;
        }
        const std::string text =
            spoken::in_place_of(text_at(place), text_of(words_of(before, old)), text_of(anew));
        const std::size_t line = place.first < written.size() ? written[place.first].line
                                 : written.empty()            ? 0
                                                              : written.back().line;
        written.erase(written.begin() + at(place.first), written.begin() + at(place.end));
        auto next = written.begin() + at(place.first);
        for (const std::string_view word : text::split_white_space(text))
            next = std::next(written.insert(next, {std::string(word), line}));
        corrections.insert(corrections.begin(), {text_of(words_of(before, old)), text_of(anew)});
    }

    std::string text_at(const spoken::WordSpan& span) const
    {
        std::vector<std::string_view> texts;
        for (std::size_t word = span.first; word < span.end; ++word)
            texts.emplace_back(written[word].text);
        return text::join(texts, " ");
    }

    void take(std::vector<Word> heard)
    {
        if (!corrections.empty()) {
            const std::size_t longest = style.max_chars_per_line;
            content.text = timeline::in_lines(written);
            if (timeline::longest_line(content.text) > longest)
                if (const auto lines =
                        subtitle_script::layout_lines(timeline::texts_of(written), longest, style.max_lines))
                    content.text = text::join({lines->begin(), lines->end()}, "\n");
        }
        if (!heard.empty()) {
            const TimeRange moved = {item.timeline.start_ns + heard.front().start_ns -
                                         before.front().start_ns,
                                     item.timeline.end_ns + heard.back().end_ns - before.back().end_ns};
            if (moved.start_ns < moved.end_ns)
                item.timeline = moved;
        }
        content.heard = std::move(heard);
    }

    EdlItem& item;
    SubtitleItem& content;
    const std::vector<Word> before;
    const std::vector<Word> now;
    const std::vector<spoken::Settled>& settled;
    const SubtitleStyle& style;
    std::vector<timeline::WrittenWord> written;
    const std::vector<spoken::Phrase> by_hand;
};

bool overlaps_any(const TimeRange& time, const std::vector<TimeRange>& others)
{
    return std::ranges::any_of(others, [&](const TimeRange& other) { return ranges::overlap(time, other); });
}

// The time of a subtitle's words, with half of the pause before and after them.
TimeRange time_around(const std::vector<Word>& heard, const std::vector<TimeRange>& all)
{
    const TimeRange own = {heard.front().start_ns, heard.back().end_ns};
    std::int64_t before = LONGEST_GAP;
    std::int64_t after = LONGEST_GAP;
    for (const TimeRange& other : all) {
        if (other.end_ns <= own.start_ns)
            before = std::min(before, own.start_ns - other.end_ns);
        if (other.start_ns >= own.end_ns)
            after = std::min(after, other.start_ns - own.end_ns);
    }
    return {own.start_ns - before / 2, own.end_ns + after / 2};
}

void correct_subtitles(EditDecisionList& edl, const TimecodedTranscript& transcript,
                       const TextChanges& changes, const SubtitleStyle& style, PieceBehind& behind)
{
    std::vector<spoken::Settled> settled;
    std::vector<TimeRange> just_now;
    for (const TranscriptSegment& sentence : transcript.segments) {
        std::ranges::move(spoken::settled_words(sentence), std::back_inserter(settled));
        if (std::ranges::find(changes.sentences, sentence.id) != changes.sentences.end())
            just_now.push_back({sentence.start_ns, sentence.end_ns + 1});
    }
    if (settled.empty())
        return;
    std::ranges::stable_sort(settled, {}, [](const spoken::Settled& words) { return words.time.start_ns; });
    std::vector<TimeRange> times;
    std::ranges::transform(settled, std::back_inserter(times), &spoken::Settled::time);
    // What was cut out stays out.
    auto said = recorded_words(transcript);
    std::erase_if(said, [stretches = timeline::stretches(edl)](const Word& word) {
        return !timeline::piece_time(stretches, ranges::midpoint({word.start_ns, word.end_ns}));
    });
    std::vector<TimeRange> all;
    for (const auto& subtitle : timeline::items<SubtitleItem>(edl, timeline::Hidden::INCLUDED))
        if (const auto& heard = subtitle.content.heard; heard && !heard->empty())
            all.push_back({heard->front().start_ns, heard->back().end_ns});
    for (EdlTrack& track : edl.tracks) {
        for (EdlItem& item : track.items) {
            auto* const subtitle = std::get_if<SubtitleItem>(&item.kind);
            if (!subtitle || !subtitle->heard || subtitle->heard->empty())
                continue;
            const TimeRange time = time_around(*subtitle->heard, all);
            if (!overlaps_any(time, times))
                continue;
            std::vector<Word> now;
            std::ranges::copy_if(said, std::back_inserter(now), [&](const Word& word) {
                return ranges::contains(time, ranges::midpoint({word.start_ns, word.end_ns}));
            });
            Correcting correcting(item, std::move(now), settled, style);
            correcting.correct();
            if (!correcting.corrections.empty() && track.locked)
                behind.locked_track = track.name;
            std::ranges::move(correcting.corrections, std::back_inserter(behind.corrections));
            // Of older ones he was told.
            if (correcting.is_kept_by_hand && overlaps_any(time, just_now))
                behind.by_hand.push_back(subtitle->text);
        }
        std::erase_if(track.items, [](const EdlItem& item) {
            const auto* const subtitle = std::get_if<SubtitleItem>(&item.kind);
            return subtitle && subtitle->heard && text::trim(subtitle->text).empty();
        });
    }
}

// Wherever the piece plays it. What comes later goes first: it would move.
void cut_recorded(EditDecisionList& edl, const std::vector<TimeRange>& removed, PieceBehind& behind)
{
    std::vector<TimeRange> places;
    for (const timeline::Stretch& stretch : timeline::stretches(edl))
        for (const TimeRange& part : ranges::clip(ranges::merge(removed), stretch.source)) {
            const std::int64_t shift = stretch.timeline.start_ns - stretch.source.start_ns;
            places.push_back({part.start_ns + shift, part.end_ns + shift});
            behind.removed.push_back(part);
        }
    places = ranges::merge(std::move(places));
    behind.removed = ranges::merge(std::move(behind.removed));
    if (const EdlTrack* const speech = timeline::speech_track(edl);
        speech && speech->locked && !places.empty())
        behind.locked_track = speech->name;
    for (auto place = places.rbegin(); place != places.rend(); ++place)
        timeline::cut(edl, *place);
}

}

PieceBehind bring_up_to(EditDecisionList& edl, const std::optional<TimecodedTranscript>& transcript,
                        const TextChanges& changes, const SubtitleStyle& style)
{
    PieceBehind behind = {.piece_id = edl.piece_id, .edl_id = edl.id, .title = edl.title};
    if (transcript)
        correct_subtitles(edl, *transcript, changes, style, behind);
    cut_recorded(edl, changes.removed, behind);
    return behind;
}

// What was given back since isn't cut any more.
static TextChanges still_true(Queries& database, const std::string& session_id, TextChanges changes)
{
    if (changes.removed.empty())
        return changes;
    std::vector<TimeRange> removed;
    for (const TimeRange& cut : sessions::accepted_cuts(database, session_id))
        std::ranges::move(ranges::clip(changes.removed, cut), std::back_inserter(removed));
    changes.removed = ranges::merge(std::move(removed));
    return changes;
}

// What the program calls its clip now, if the piece has an earlier title of it.
static std::optional<std::string> title_behind(Queries& database, const EditDecisionList& edl,
                                               const ContentPiece& piece)
{
    const auto clip =
        edl.clip_candidate_id ? store::find<ClipCandidate>(database, *edl.clip_candidate_id) : std::nullopt;
    return clip ? clips::newer_title(*clip, piece.title) : std::nullopt;
}

std::vector<PieceBehind> pieces_behind(AppContext& context, const PiecesBehindArgs& args)
{
    const auto transcript = sessions::latest_transcript(context, args.session_id);
    const TextChanges changes = still_true(context, args.session_id, args.changes);
    const SubtitleStyle style = context.database.write([](Transaction& transaction) {
        return subtitle_script::author_style(transaction).visual.subtitle_style;
    });
    std::vector<PieceBehind> found;
    auto pieces = store::list_by<ContentPiece>(context, "session_id", args.session_id);
    std::ranges::stable_sort(pieces, {}, &ContentPiece::created_at);
    for (const ContentPiece& piece : pieces) {
        auto edl = piece.edl_id ? find_list(context, *piece.edl_id) : std::nullopt;
        if (!edl)
            continue;
        PieceBehind behind = bring_up_to(*edl, transcript, changes, style);
        behind.title = piece.title;
        if (auto title = title_behind(context, *edl, piece))
            behind.corrections.insert(behind.corrections.begin(), {piece.title, *std::move(title)});
        behind.is_signed = piece.review_status == ReviewStatus::VERIFICADO;
        if (!behind.corrections.empty() || !behind.removed.empty() || !behind.by_hand.empty())
            found.push_back(std::move(behind));
    }
    return found;
}

EditDecisionList catch_up(AppContext& context, const CatchUpArgs& args)
{
    return change_list(context, args.edl_id, "Puesta al día con la transcripción",
                       [&](Transaction& transaction, EditDecisionList& edl) {
                           const PieceBehind behind =
                               bring_up_to(edl, sessions::latest_transcript(transaction, edl.session_id),
                                           still_true(transaction, edl.session_id, args.changes),
                                           subtitle_script::author_style(transaction).visual.subtitle_style);
                           if (behind.locked_track)
                               throw AppError::conflict(fmt::format("«{}» no se ha cambiado: su pista «{}» "
                                                                    "está bloqueada.",
                                                                    edl.title, *behind.locked_track))
                                   .with_recovery("Desbloquéala en el editor y vuelve a intentarlo.");
                           auto piece = store::find<ContentPiece>(transaction, edl.piece_id);
                           if (auto title = piece ? title_behind(transaction, edl, *piece) : std::nullopt) {
                               piece->title = *std::move(title);
                               store::save(context, transaction, *piece);
                           }
                       });
}

}
