#pragma once

#include "domain/records/frame.h"

namespace vellamor
{

CHOICE(CutReason, SILENCE, FILLER, REPETITION, BAD_TAKE, MANUAL, OFF_TOPIC)
CHOICE(CandidateStatus, PROPOSED, ACCEPTED, REJECTED, EDITED, MERGED)

// A stretch of a recording that a piece may leave out; only accepted ones are.
struct CutSuggestion {
    std::string id;
    TimeRange range;
    CutReason reason{};
    std::optional<std::string> text;
    std::string detector;
    double confidence = 0;
    bool accepted = false;
};
RECORD(CutSuggestion, id, range, reason, text, detector, confidence, accepted)

// Each from 0 to 100; they are never added up.
struct ClipScores {
    double hook = 0;
    double educational_value = 0;
    double rigor = 0;
    double narrative_autonomy = 0;
};
RECORD(ClipScores, hook, educational_value, rigor, narrative_autonomy)

struct SafetyIssue {
    std::string rule;
    std::string message;
    std::optional<TimeRange> range;
    bool blocking = false;
};
RECORD(SafetyIssue, rule, message, range, blocking)

// Whether a cut leaves the speaker's meaning whole. A clip that did not pass is blocked whatever its scores.
struct EditorialSafety {
    bool passed = false;
    std::vector<SafetyIssue> issues;
};
RECORD(EditorialSafety, passed, issues)

// A stretch of a recording proposed as a clip, with some media to spare before and after it.
struct ClipCandidate {
    std::string id;
    std::string session_id;
    std::string title;
    TimeRange range;
    std::int64_t handle_before_ns = 0;
    std::int64_t handle_after_ns = 0;
    std::vector<std::string> transcript_segment_ids;
    std::string source_text;
    std::string topic;
    ClipScores scores;
    EditorialSafety editorial_safety;
    std::string rationale;
    double confidence = 0;
    std::string proposed_by;
    CandidateStatus status{};
    std::vector<std::string> claim_ids;
    std::string created_at;
    // All that the program has called it, the last one at the end. One that somebody typed isn't among them.
    std::optional<std::vector<std::string>> given_titles;
};
RECORD(ClipCandidate, id, session_id, title, range, handle_before_ns, handle_after_ns, transcript_segment_ids,
       source_text, topic, scores, editorial_safety, rationale, confidence, proposed_by, status, claim_ids,
       created_at, LEFT_OUT(given_titles))
DOCUMENT(ClipCandidate)

}
