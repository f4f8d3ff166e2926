#pragma once

#include "domain/records/clips.h"
#include "domain/records/transcripts.h"

namespace vellamor::analysis
{

struct ClipEvaluation {
    EditorialSafety editorial_safety;
    ClipScores scores;
    std::vector<std::string> reasons;
    std::string source_text;
    std::vector<std::string> transcript_segment_ids;
    bool has_transcript = false;
};
RECORD(ClipEvaluation, editorial_safety, scores, reasons, source_text, transcript_segment_ids, has_transcript)

struct ClipJudgement {
    ClipEvaluation evaluation;
    std::string topic;
    double confidence = 0;
};

// How a stretch would work as a clip of its own, without the removed ones.
ClipJudgement judge_clip(const std::vector<TranscriptSegment>& segments, const TimeRange& range,
                         const std::vector<TimeRange>& removed);

void write_judgement(ClipCandidate& clip, ClipJudgement judgement);

// Whether a sentence depends on one before it. "¿Y la resonancia?" doesn't.
bool opens_with_marker(const std::string& text, std::string_view normalized);

}
