/*
 * Puts the user's corrections into the stored transcript of a session and brings earlier versions
 * back. Each change he makes is a function handed to `change_transcript`, which lets it work on a
 * copy, drops it when the copy comes out equal, and otherwise sets up the writing of the version,
 * the transcript and the clip names in one transaction. Two editors are reconciled by
 * `updated_at`: it tells which state somebody had before him, and `merge` compares that state, his
 * text and the stored one. `recall_what_was_heard` goes around this path, as it must leave
 * `updated_at` alone.
 */
#include "analysis/speech/transcripts.h"

#include "analysis/clips/clip_titles.h"
#include "analysis/clips/session_clips.h"
#include "analysis/speech/corrections.h"
#include "core/id.h"
#include "core/json.h"
#include "core/settings.h"
#include "core/store/history.h"
#include "core/store/store.h"
#include "core/text.h"
#include "domain/records/kinds.h"

namespace vellamor::analysis
{

namespace
{

using Segments = std::vector<TranscriptSegment>;

// Null when there is none. The pointer leads into `segments`, so it holds only until that vector
// is changed.
const TranscriptSegment* find(const Segments& segments, const std::string& id)
{
    const auto found = std::ranges::find(segments, id, &TranscriptSegment::id);
    return found == segments.end() ? nullptr : &*found;
}

void require_valid_times(const TranscriptSegment& segment)
{
    // A sentence without length, with equal start and end, is let through.
    if (segment.start_ns < 0 || segment.end_ns < segment.start_ns)
        throw AppError::invalid_input("Una frase tiene tiempos no válidos.");
}

TranscriptSegment rewrite(TranscriptSegment segment, std::string text,
                          const std::optional<std::string>& speaker)
{
    require_valid_times(segment);
    segment = with_text(std::move(segment), std::move(text));
    // Without a speaker the one that the sentence already has stays.
    if (speaker)
        segment.speaker = speaker;
    return segment;
}

// What the user had before him when he made his corrections.
Segments seen_by_user(Queries& database, const TimecodedTranscript& stored, const TimecodedTranscript& edited)
{
    // Equal times mean that nobody has saved in between.
    if (edited.updated_at == stored.updated_at)
        return stored.segments;
    // If that state is no longer found, the stored one counts as seen, and whatever differs from
    // it is taken for the user's own change.
    return store::replaced_state<TimecodedTranscript>(database, stored.id, edited.updated_at)
        .value_or(stored)
        .segments;
}

std::string cleaned(std::string_view text)
{
    // Runs of white space become one space, so " y   más " gives "y más". A text of white space
    // alone becomes empty, which the callers test for.
    return text::join(text::split_white_space(text), " ");
}

// Merges three states by sentence id: what the user saw, what he sent and what is stored now. A
// sentence that he saw and left out, or sent empty, is gone afterwards, since only what is pushed
// to `merged` remains.
void merge(TimecodedTranscript& stored, const Segments& seen, const Segments& edited)
{
    Segments merged;
    std::vector<SentenceCorrection> homeless;
    for (const TranscriptSegment& wanted : edited) {
        std::string text = cleaned(wanted.text);
        if (text.empty())
            continue;
        const TranscriptSegment* const before = find(seen, wanted.id);
        const TranscriptSegment* const now = find(stored.segments, wanted.id);
        // Compared with what he saw, not with what is stored: if he saw "uno" and sends "uno"
        // while another has saved "UNO", he has changed nothing and "UNO" stays.
        const bool is_untouched = before && before->text == text;
        if (now) {
            merged.push_back(
                is_untouched || now->text == text ? *now : rewrite(*now, std::move(text), wanted.speaker));
        } else if (before) {
            // It was transcribed anew, or taken out. What is there now stays.
            if (!is_untouched)
                homeless.push_back({*before, std::move(text)});
        } else {
            // Neither seen nor stored, so it is the user's own sentence. It is the one case in
            // which times are taken from him, and `rewrite` checks them. Words and heard text that
            // came along are dropped, because no recognition stands behind them.
            TranscriptSegment added = wanted;
            added.words.clear();
            added.heard.reset();
            added = rewrite(std::move(added), std::move(text), wanted.speaker);
            if (added.id.empty())
                added.id = new_id();
            merged.push_back(std::move(added));
        }
    }
    // What others have added meanwhile.
    for (const TranscriptSegment& segment : stored.segments)
        if (!find(seen, segment.id) && !find(edited, segment.id))
            merged.push_back(segment);
    // Sentences come in the order in which the user sent them, with those of others at the end.
    // Sentences with the same start keep that order.
    std::ranges::stable_sort(merged, {}, &TranscriptSegment::start_ns);
    stored.segments = std::move(merged);
    // Only after the assignment above: `keep_correction` works on `stored`, and a place it found
    // among the old sentences would be overwritten.
    for (SentenceCorrection& correction : homeless)
        keep_correction(correction.sentence, std::move(correction.text), stored);
}

// Judges the clips anew, and keeps what was there as a version: now and then, or always under a name of its
// own. Gives what is stored in the end.
TimecodedTranscript change_transcript(AppContext& context, const std::string& session_id,
                                      const std::function<void(TimecodedTranscript&)>& change,
                                      const std::optional<std::string>& name_of_replaced = std::nullopt)
{
    // Declared out here because `write_too` refers to it and is run after the inner function has
    // returned.
    TimecodedTranscript saved;
    change_session_clips(context, session_id, [&](SessionClips& session) {
        if (!session.transcript)
            throw AppError::not_found(store::kind_of<TimecodedTranscript>().called);
        // A copy, so that the state before the change is still there to compare with and to hand
        // to `follow_corrections`.
        saved = *session.transcript;
        change(saved);
        // Has to come before the new `updated_at`, which would make every comparison fail. Without
        // a difference no version is made and the time stays.
        if (to_json(saved) == to_json(*session.transcript))
            return;
        saved.updated_at = now_rfc3339();
        // Needs the old and the new transcript side by side, so it comes before the session gets
        // the new one.
        follow_corrections(session.clips, *session.transcript, saved);
        session.transcript = saved;
        session.judge_all_again();
        session.write_too = [&](Transaction& transaction) {
            const auto& kind = store::kind_of<TimecodedTranscript>();
            // This and `keep_replaced` are given only the id and deal with what is stored under
            // it, so both must run before `save` puts the new state there. What is remembered here
            // is what `seen_by_user` later looks up by its `updated_at`.
            store::remember_replaced(transaction, kind, saved.id);
            if (name_of_replaced || store::is_version_due(transaction, kind, saved.id))
                store::keep_replaced(transaction, kind, saved.id,
                                     name_of_replaced.value_or("Edición manual"));
            store::save(context, transaction, saved);
            rename_pieces(context, transaction, session_id, session.clips);
        };
    });
    return saved;
}

bool lacks_what_was_heard(const TranscriptSegment& segment)
{
    return segment.edited && !segment.heard;
}

// The last version from before each correction.
void recall_what_was_heard(Queries& database, TimecodedTranscript& transcript)
{
    const std::string kind(to_text(EntityKind::TRANSCRIPT));
    // Versions come newest first, so each sentence takes the latest one in which it was not yet
    // edited and still had words. The loop ends as soon as no sentence lacks anything, which
    // spares loading the older versions.
    for (const store::HistoryEntry& entry : store::history(database, kind, transcript.id)) {
        if (std::ranges::none_of(transcript.segments, lacks_what_was_heard))
            return;
        const auto old =
            store::history_version<TimecodedTranscript>(database, kind, transcript.id, entry.version);
        // The old sentence gives the words with their times, the present one only its text.
        for (TranscriptSegment& segment : transcript.segments)
            if (const TranscriptSegment* const before = find(old.segments, segment.id);
                before && lacks_what_was_heard(segment) && !before->edited && !before->words.empty())
                segment = with_text(*before, segment.text);
    }
}

}

TimecodedTranscript save_transcript(AppContext& context, const TimecodedTranscript& edited)
{
    // Asked of the store, since the session in `edited` is only what the caller says, and it
    // decides below which session is changed.
    if (store::get<TimecodedTranscript>(context, edited.id).session_id != edited.session_id)
        throw AppError::invalid_input("La transcripción no pertenece a esa sesión.");
    return change_transcript(context, edited.session_id, [&](TimecodedTranscript& stored) {
        // The session may hold another transcript than the one that was edited.
        if (stored.id != edited.id)
            throw AppError::not_found(store::kind_of<TimecodedTranscript>().called);
        // Only the sentences of `edited` are used. Other fields, such as the language, stay as
        // stored.
        merge(stored, seen_by_user(context, stored, edited), edited.segments);
    });
}

TimecodedTranscript correct_sentences(AppContext& context, const SentencesCorrectArgs& args)
{
    return change_transcript(context, args.session_id, [&](TimecodedTranscript& stored) {
        for (const SentenceCorrection& correction : args.corrections) {
            std::string text = cleaned(correction.text);
            // Looked up anew for each correction, because `keep_correction` is given the whole
            // transcript and may change its sentences.
            const auto now =
                std::ranges::find(stored.segments, correction.sentence.id, &TranscriptSegment::id);
            // Unlike in `save_transcript`, an empty text does not remove the sentence but is
            // passed over.
            if (text.empty())
                continue;
            if (now == stored.segments.end())
                keep_correction(correction.sentence, std::move(text), stored);
            else if (now->text != text)
                *now = rewrite(*now, std::move(text), {});
        }
    });
}

TimecodedTranscript forget_corrections(AppContext& context, const CorrectionsSeenArgs& args)
{
    return change_transcript(context, args.session_id, [&](TimecodedTranscript& stored) {
        if (!stored.lost)
            return;
        std::erase_if(*stored.lost, [&](const LostCorrection& correction) {
            return std::ranges::find(args.ids, correction.id) != args.ids.end();
        });
        // An empty list becomes none at all, so that "nothing lost" has one form.
        if (stored.lost->empty())
            stored.lost.reset();
    });
}

TimecodedTranscript restore_transcript(AppContext& context, const TranscriptRestoreArgs& args)
{
    const auto bring_back = [&](TimecodedTranscript& stored) {
        auto old = store::history_version<TimecodedTranscript>(context, to_text(EntityKind::TRANSCRIPT),
                                                               stored.id, args.version);
        // Sentences get new ids when they are transcribed, so a version without a single id in
        // common comes from another transcription.
        bool is_another = true;
        for (TranscriptSegment& segment : old.segments)
            if (const TranscriptSegment* const now = find(stored.segments, segment.id)) {
                is_another = false;
                // Within the same transcription the present sentence is kept and only takes the
                // old text back, so what is known about it now is not lost.
                if (now->text != segment.text)
                    segment = with_text(*now, segment.text);
            }
        // What was corrected since in another transcription is right in this one too.
        if (is_another) {
            // Emptied first, so that the list holds only what `keep_corrections` finds no place
            // for in this version.
            old.lost.reset();
            keep_corrections(stored, old);
        }
        stored = std::move(old);
    };
    // The name makes `change_transcript` keep a version each time, due or not, so that a
    // restoration can itself be taken back.
    return change_transcript(context, args.session_id, bring_back, "Antes de recuperar otra versión");
}

void recall_what_was_heard(AppContext& context)
{
    // Marks that this has been done, so later calls return at once.
    const std::string DONE = "analysis.heard_recalled";
    if (settings::get_or_default(context, DONE, false))
        return;
    // It stays as old as it was: the user has changed nothing.
    context.database.write([&](Transaction& transaction) {
        // A cheap choice by the raw JSON: only transcripts with an edited sentence are read and
        // parsed.
        for (TimecodedTranscript& transcript :
             store::list_where<TimecodedTranscript>(transaction, "instr(data, '\"edited\":true') > 0")) {
            const std::string before = to_json(transcript);
            recall_what_was_heard(transaction, transcript);
            // Written straight to the row, with the old `updated_at` inside. Whoever has the
            // transcript open therefore still counts as having seen the latest state.
            if (to_json(transcript) != before)
                transaction.execute("UPDATE transcripts SET data = ? WHERE id = ?", transcript,
                                    transcript.id);
        }
        // In the same transaction as the rows, so that a pass that fails is not marked as done.
        settings::set(transaction, DONE, true);
    });
}

}
