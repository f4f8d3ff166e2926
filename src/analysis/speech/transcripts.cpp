#include "analysis/speech/transcripts.h"

#include "analysis/clips/session_clips.h"
#include "analysis/speech/words.h"
#include "core/id.h"
#include "core/json.h"
#include "core/store/history.h"
#include "core/store/store.h"
#include "core/text.h"
#include "domain/records/kinds.h"

namespace vellamor::analysis
{

namespace
{

using Segments = std::vector<TranscriptSegment>;

const TranscriptSegment* find(const Segments& segments, const std::string& id)
{
    const auto found = std::ranges::find(segments, id, &TranscriptSegment::id);
    return found == segments.end() ? nullptr : &*found;
}

void require_valid_times(const TranscriptSegment& segment)
{
    if (segment.start_ns < 0 || segment.end_ns < segment.start_ns)
        throw AppError::invalid_input("Una frase tiene tiempos no válidos.");
}

// As many words as before keep their times.
std::vector<Word> reword(const TranscriptSegment& segment, std::string_view text)
{
    const auto texts = text::split_white_space(text);
    if (texts.size() != segment.words.size())
        return spread_words(text, {segment.start_ns, segment.end_ns});
    std::vector<Word> words = segment.words;
    for (std::size_t index = 0; index < words.size(); ++index)
        if (words[index].text != texts[index]) {
            words[index].text = texts[index];
            words[index].confidence.reset();
        }
    return words;
}

TranscriptSegment rewrite(TranscriptSegment segment, std::string text,
                          const std::optional<std::string>& speaker)
{
    require_valid_times(segment);
    segment.words = reword(segment, text);
    segment.text = std::move(text);
    segment.edited = true;
    if (speaker)
        segment.speaker = speaker;
    return segment;
}

// What the user had before him when he made his corrections.
Segments seen_by_user(Queries& database, const TimecodedTranscript& stored, const TimecodedTranscript& edited)
{
    if (edited.updated_at == stored.updated_at)
        return stored.segments;
    return store::replaced_state<TimecodedTranscript>(database, stored.id, edited.updated_at)
        .value_or(stored)
        .segments;
}

Segments merge(const Segments& stored, const Segments& seen, const Segments& edited)
{
    Segments merged;
    for (const TranscriptSegment& wanted : edited) {
        std::string text = text::join(text::split_white_space(wanted.text), " ");
        if (text.empty())
            continue;
        const TranscriptSegment* const before = find(seen, wanted.id);
        const TranscriptSegment* const now = find(stored, wanted.id);
        const bool is_untouched = before && before->text == text;
        if (now) {
            merged.push_back(
                is_untouched || now->text == text ? *now : rewrite(*now, std::move(text), wanted.speaker));
        } else if (before) {
            // It was transcribed anew, or taken out. What is there now stays.
            if (!is_untouched)
                throw AppError::conflict("Esa frase ya no está en la transcripción.")
                    .with_recovery(
                        "Se ha transcrito de nuevo mientras la corregías. Corrige la frase nueva.");
        } else {
            TranscriptSegment added = wanted;
            added.words.clear();
            added = rewrite(std::move(added), std::move(text), wanted.speaker);
            if (added.id.empty())
                added.id = new_id();
            merged.push_back(std::move(added));
        }
    }
    // What others have added meanwhile.
    for (const TranscriptSegment& segment : stored)
        if (!find(seen, segment.id) && !find(edited, segment.id))
            merged.push_back(segment);
    std::ranges::stable_sort(merged, {}, &TranscriptSegment::start_ns);
    return merged;
}

}

TimecodedTranscript save_transcript(AppContext& context, const TimecodedTranscript& edited)
{
    if (store::get<TimecodedTranscript>(context, edited.id).session_id != edited.session_id)
        throw AppError::invalid_input("La transcripción no pertenece a esa sesión.");
    TimecodedTranscript saved;
    change_session_clips(context, edited.session_id, [&](SessionClips& session) {
        if (!session.transcript || session.transcript->id != edited.id)
            throw AppError::not_found(store::kind_of<TimecodedTranscript>().called);
        const TimecodedTranscript stored = *session.transcript;
        saved = stored;
        saved.segments = merge(stored.segments, seen_by_user(context, stored, edited), edited.segments);
        if (to_json(saved.segments) == to_json(stored.segments))
            return;
        saved.updated_at = now_rfc3339();
        session.transcript = saved;
        session.judge_all_again();
        session.write_too = [&context, &saved](Transaction& transaction) {
            const auto& kind = store::kind_of<TimecodedTranscript>();
            store::remember_replaced(transaction, kind, saved.id);
            if (store::is_version_due(transaction, kind, saved.id))
                store::keep_replaced(transaction, kind, saved.id, "Edición manual");
            store::save(context, transaction, saved);
        };
    });
    return saved;
}

}
