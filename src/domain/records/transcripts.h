#pragma once

#include "domain/records/frame.h"

namespace vellamor
{

struct Word {
    std::string text;
    std::int64_t start_ns = 0;
    std::int64_t end_ns = 0;
    // As wide as what the speech program tells, so that its 0.93 is stored as 0.93.
    std::optional<float> confidence;
};
RECORD(Word, text, start_ns, end_ns, confidence)

// Who corrects a segment changes its text and its words; its times stay.
struct TranscriptSegment {
    std::string id;
    std::int64_t start_ns = 0;
    std::int64_t end_ns = 0;
    std::string text;
    std::vector<Word> words;
    bool edited = false;
    std::optional<std::string> speaker;
    // What was recognised, of a segment that was corrected since.
    std::optional<std::vector<Word>> heard;
    // When the words are said that somebody has decided on and that were heard just so: a correction was
    // taken back there, or a later transcription has understood it.
    std::optional<std::vector<TimeRange>> settled;
};
RECORD(TranscriptSegment, id, start_ns, end_ns, text, words, DEFAULTED(edited), speaker, LEFT_OUT(heard),
       LEFT_OUT(settled))

// Words that somebody has corrected, and that a new transcription doesn't have: to be looked at.
struct LostCorrection {
    std::string id;
    std::int64_t start_ns = 0;
    std::int64_t end_ns = 0;
    // Empty where only the corrected text is known.
    std::string heard;
    std::string corrected;
};
RECORD(LostCorrection, id, start_ns, end_ns, heard, corrected)

struct TimecodedTranscript {
    std::uint32_t schema_version = 1;
    std::string id;
    std::string session_id;
    std::string language;
    std::string engine;
    std::optional<std::string> model;
    std::vector<TranscriptSegment> segments;
    std::string created_at;
    std::string updated_at;
    std::optional<std::vector<LostCorrection>> lost;
};
RECORD(TimecodedTranscript, schema_version, id, session_id, language, engine, model, segments, created_at,
       updated_at, LEFT_OUT(lost))
DOCUMENT(TimecodedTranscript)

}
