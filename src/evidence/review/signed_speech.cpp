/*
 * Compares what a film said when it was signed with what its transcript says now, to decide
 * whether the approval still holds. The constructor fills three strings of sentence keys: then and
 * now from transcripts, left from the sentences kept with the signature. The other two methods
 * only search in them. Without a later transcript they stay blank, holds_for is true and
 * is_mere_correction is false.
 */
#include "evidence/review/signed_speech.h"

#include "core/text.h"
#include "domain/pieces.h"
#include "domain/records/kinds.h"
#include "domain/records/transcripts.h"
#include "domain/sessions/transcripts.h"
#include "domain/spanish/prose.h"
#include "evidence/claims/readings.h"
#include "evidence/claims/sentences.h"

#include <fmt/format.h>

#include <algorithm>

namespace vellamor::evidence
{

namespace
{

// Sentences that are heard one after the other, however they are divided.
void add(std::string& speech, std::string_view sentence)
{
    // Each string starts with a space and each key ends with one. Segments with the keys "uno dos"
    // and "tres" give " uno dos tres ", where has finds "dos tres" across the border, but not
    // "tre".
    speech += sentence_key(sentence);
    speech += ' ';
}

bool has(std::string_view speech, std::string_view sentence)
{
    return speech.find(fmt::format(" {} ", sentence_key(sentence))) != speech.npos;
}

// The last state of a transcript from before the moment. What was heard then may since have been transcribed
// anew.
std::optional<TimecodedTranscript> transcript_of(Queries& database, const std::string& session_id,
                                                 const std::string& moment, bool may_be_later)
{
    // States up to the moment come first, the newest of them in front. For 10:00, states of 9:00,
    // 9:30 and 11:00 give 9:30. Only 11:00 and 12:00 give 11:00 if may_be_later is set, otherwise
    // nothing.
    const auto state = database.query_first<std::string>(
        "WITH own AS (SELECT id, data FROM transcripts WHERE session_id = ?1), states AS ("
        "SELECT data FROM own UNION ALL "
        "SELECT snapshot FROM entity_history WHERE entity_type = ?3 AND entity_id IN (SELECT id FROM own) "
        "UNION ALL SELECT snapshot FROM replaced_states WHERE entity_type = ?3 AND snapshot IS NOT NULL AND "
        "entity_id IN (SELECT id FROM own)) "
        "SELECT data FROM states WHERE ?4 OR data ->> 'updated_at' <= ?2 "
        "ORDER BY data ->> 'updated_at' <= ?2 DESC, "
        "iif(data ->> 'updated_at' <= ?2, data ->> 'updated_at', '') DESC, data ->> 'updated_at' LIMIT 1",
        session_id, moment, to_text(EntityKind::TRANSCRIPT), may_be_later);
    return state ? std::optional(from_json<TimecodedTranscript>(*state)) : std::nullopt;
}

}

std::optional<std::vector<std::string>> sentences_of_signature(Queries& database, const std::string& event_id)
{
    const auto kept = database.query_first<std::string>(
        "SELECT sentences FROM evidence_signed_texts WHERE review_event_id = ?", event_id);
    return kept ? std::optional(from_json<std::vector<std::string>>(*kept)) : std::nullopt;
}

SignedSpeech::SignedSpeech(Queries& database, const ReviewEvent& approval, const ContentPiece& piece)
{
    if (!piece.session_id || !pieces::is_video(piece.kind))
        return;
    const auto transcript = sessions::latest_transcript(database, *piece.session_id);
    if (!transcript || transcript->updated_at <= approval.signed_at)
        return;
    has_changed = true;
    for (const TranscriptSegment& segment : transcript->segments)
        add(now, segment.text);
    const auto sentences = sentences_of_signature(database, approval.id);
    for (const std::string& sentence : sentences.value_or(std::vector<std::string>()))
        add(left, sentence);
    // Only a signature without kept sentences may fall back on a later state. Where no state is
    // found, then takes over what left with the film.
    if (const auto before = transcript_of(database, *piece.session_id, approval.signed_at, !sentences))
        for (const TranscriptSegment& segment : before->segments)
            add(then, segment.text);
    else
        then = left;
}

bool SignedSpeech::holds_for(const std::vector<Leaving>& leaving, const std::vector<Claim>& claims) const
{
    if (!has_changed)
        return true;
    // A sentence counts as a new claim only if it was neither heard then nor part of what left,
    // and kind_of finds something in it.
    const auto claims_anew = [&](std::string_view sentence) {
        return !has(then, sentence) && !has(left, sentence) && kind_of(std::string(sentence));
    };
    for (const Leaving& part : leaving)
        for (const LeavingText& text : part.texts)
            if (text.part == LeavingPart::SPEECH &&
                std::ranges::any_of(prose::statements(text.text), claims_anew))
                return false;
    // The other direction: a claim with a time in the video must not have vanished from the speech
    // since.
    return std::ranges::none_of(claims, [&](const Claim& claim) {
        return claim.media_time_range && has(then, claim.text) && !has(now, claim.text);
    });
}

bool SignedSpeech::is_mere_correction(std::string_view sentence, bool is_heard_now) const
{
    // What is in both transcripts was cut, or is no longer, unless only its accents are others.
    return has_changed && (has(then, sentence) == has(now, sentence) ? is_heard_now && has(left, sentence)
                                                                     : !kind_of(std::string(sentence)));
}

}
