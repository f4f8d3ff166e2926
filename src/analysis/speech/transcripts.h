#pragma once

#include "core/context.h"
#include "domain/records/transcripts.h"

namespace vellamor::analysis
{

// The user's corrections, put into the stored transcript. Only texts and speakers can be changed; times are
// those of the recognition. What was replaced stays as a version.
//
// Whoever corrected an older version than the stored one changes what he has changed there, and nothing else.
TimecodedTranscript save_transcript(AppContext& context, const TimecodedTranscript& edited);

// A sentence as the user saw it, and what he wrote for it.
struct SentenceCorrection {
    TranscriptSegment sentence;
    std::string text;
};
RECORD(SentenceCorrection, sentence, text)

struct SentencesCorrectArgs {
    std::string session_id;
    std::vector<SentenceCorrection> corrections;
};
RECORD(SentencesCorrectArgs, session_id, corrections)

// Also those of a transcript that was replaced meanwhile.
TimecodedTranscript correct_sentences(AppContext& context, const SentencesCorrectArgs& args);

struct CorrectionsSeenArgs {
    std::string session_id;
    std::vector<std::string> ids;
};
RECORD(CorrectionsSeenArgs, session_id, ids)

// Somebody has looked at what a new transcription had no place for.
TimecodedTranscript forget_corrections(AppContext& context, const CorrectionsSeenArgs& args);

struct TranscriptRestoreArgs {
    std::string session_id;
    std::uint32_t version = 0;
};
RECORD(TranscriptRestoreArgs, session_id, version)

// Brings an earlier version back, such as that from before another transcription. What it replaces is one
// then.
TimecodedTranscript restore_transcript(AppContext& context, const TranscriptRestoreArgs& args);

// Transcripts that were corrected before it was kept what was heard find it in their versions, where there is
// one from before the correction.
void recall_what_was_heard(AppContext& context);

}
