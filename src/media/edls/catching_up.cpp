#include "media/edls/catching_up.h"

#include "core/store/store.h"
#include "core/text.h"
#include "domain/records/pieces.h"
#include "domain/sessions/transcripts.h"
#include "domain/spanish/spoken/rewording.h"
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

// "¿", "Cura" and "?".
struct MarkedWords {
    std::string_view before;
    std::string_view words;
    std::string_view after;
};

MarkedWords parted(std::string_view text)
{
    const auto words = text::words(text);
    if (words.empty())
        return {.before = text, .words = {}, .after = {}};
    const auto first = static_cast<std::size_t>(words.front().data() - text.data());
    const auto end = static_cast<std::size_t>(words.back().data() - text.data()) + words.back().size();
    return {text.substr(0, first), text.substr(first, end - first), text.substr(end)};
}

bool has_capital(std::string_view words)
{
    const std::string_view letter = text::first_characters(words, 1);
    return text::lower(letter) != letter;
}

// A cut gives the rest of a sentence a capital letter and its marks, as somebody may do by hand: what stands
// there instead of these words gets them too.
std::string with_marks_of(std::string_view written, std::string_view heard, std::string_view anew)
{
    const MarkedWords old = parted(heard);
    const MarkedWords there = parted(written);
    const MarkedWords now = parted(anew);
    const std::string_view letter = text::first_characters(now.words, 1);
    const bool is_raised = has_capital(there.words) && !has_capital(old.words);
    return fmt::format("{}{}{}{}", there.before == old.before ? now.before : there.before,
                       is_raised ? text::upper(letter) : std::string(letter), now.words.substr(letter.size()),
                       there.after == old.after ? now.after : there.after);
}

// One subtitle, what was heard when it was made, what the transcript says there now, and what somebody may
// have written in it.
class Correcting
{
public:
    Correcting(EdlItem& item, std::vector<Word> now, const std::vector<TimeRange>& corrected,
               const SubtitleStyle& style)
        : item(item), content(std::get<SubtitleItem>(item.kind)), before(*content.heard), now(std::move(now)),
          corrected(corrected), style(style), written(timeline::written_words(content.text)),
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
            const auto old = words_of(before, phrase->heard);
            auto anew = words_of(now, phrase->written);
            const bool is_beside = phrase->heard.size() == 0 && !is_same_hearing &&
                                   (phrase->heard.first == 0 || phrase->heard.end == before.size());
            if (text_of(old) == text_of(anew) || is_beside || !is_corrected(old.empty() ? anew : old)) {
                heard.insert(heard.begin(), old.begin(), old.end());
                continue;
            }
            replace(phrase->heard, anew);
            heard.insert(heard.begin(), anew.begin(), anew.end());
        }
        if (text_of(heard) != text_of(before))
            take(std::move(heard));
    }

    std::uint32_t corrections = 0;
    bool is_kept_by_hand = false;

private:
    bool is_corrected(const std::vector<Word>& words) const
    {
        const std::int64_t middle = ranges::midpoint({words.front().start_ns, words.back().end_ns});
        return std::ranges::any_of(
            corrected, [&](const TimeRange& sentence) { return ranges::contains(sentence, middle); });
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
            is_changed = is_changed || text::lower(parted(text_of(words_of(before, phrase.heard))).words) !=
                                           text::lower(parted(text_at(phrase.written)).words);
        }
        if (is_changed) {
            is_kept_by_hand = is_kept_by_hand || text_at(place) != text_of(anew);
            return;
        }
        const std::string text = with_marks_of(text_at(place), text_of(words_of(before, old)), text_of(anew));
        const std::size_t line = place.first < written.size() ? written[place.first].line
                                 : written.empty()            ? 0
                                                              : written.back().line;
        written.erase(written.begin() + at(place.first), written.begin() + at(place.end));
        auto next = written.begin() + at(place.first);
        for (const std::string_view word : text::split_white_space(text))
            next = std::next(written.insert(next, {std::string(word), line}));
        ++corrections;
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
        if (corrections > 0) {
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
    const std::vector<TimeRange>& corrected;
    const SubtitleStyle& style;
    std::vector<timeline::WrittenWord> written;
    const std::vector<spoken::Phrase> by_hand;
};

struct CorrectedTimes {
    std::vector<TimeRange> all;
    std::vector<TimeRange> just_now;
};

CorrectedTimes corrected_times(const TimecodedTranscript& transcript, const TextChanges& changes)
{
    CorrectedTimes times;
    for (const TranscriptSegment& segment : transcript.segments) {
        const TimeRange time = {segment.start_ns, segment.end_ns + 1};
        const bool is_new = std::ranges::find(changes.sentences, segment.id) != changes.sentences.end();
        if (is_new)
            times.just_now.push_back(time);
        if (is_new || segment.edited)
            times.all.push_back(time);
    }
    return times;
}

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
    const auto [corrected, just_now] = corrected_times(transcript, changes);
    if (corrected.empty())
        return;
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
            if (!overlaps_any(time, corrected))
                continue;
            std::vector<Word> now;
            std::ranges::copy_if(said, std::back_inserter(now), [&](const Word& word) {
                return ranges::contains(time, ranges::midpoint({word.start_ns, word.end_ns}));
            });
            Correcting correcting(item, std::move(now), corrected, style);
            correcting.correct();
            behind.corrections += correcting.corrections;
            if (correcting.corrections > 0 && track.locked)
                behind.locked_track = track.name;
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
        }
    places = ranges::merge(std::move(places));
    behind.has_removed = !places.empty();
    if (const EdlTrack* const speech = timeline::speech_track(edl);
        speech && speech->locked && behind.has_removed)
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

std::vector<PieceBehind> pieces_behind(AppContext& context, const PiecesBehindArgs& args)
{
    const auto transcript = sessions::latest_transcript(context, args.session_id);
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
        PieceBehind behind = bring_up_to(*edl, transcript, args.changes, style);
        behind.title = piece.title;
        behind.is_signed = piece.review_status == ReviewStatus::VERIFICADO;
        if (behind.corrections > 0 || behind.has_removed || !behind.by_hand.empty())
            found.push_back(std::move(behind));
    }
    return found;
}

EditDecisionList catch_up(AppContext& context, const CatchUpArgs& args)
{
    return change_list(context, args.edl_id, "Puesta al día con la transcripción",
                       [&](Transaction& transaction, EditDecisionList& edl) {
                           const PieceBehind behind = bring_up_to(
                               edl, sessions::latest_transcript(transaction, edl.session_id), args.changes,
                               subtitle_script::author_style(transaction).visual.subtitle_style);
                           if (behind.locked_track)
                               throw AppError::conflict(fmt::format("«{}» no se ha cambiado: su pista «{}» "
                                                                    "está bloqueada.",
                                                                    edl.title, *behind.locked_track))
                                   .with_recovery("Desbloquéala en el editor y vuelve a intentarlo.");
                       });
}

}
