#pragma once

#include "core/jobs/job_kind.h"
#include "domain/records/arguments.h"

// What is asked of the analysis of a recording.
namespace vellamor
{

CHOICE(TranscriptionMode, (CLOUD, "cloud"), (LOCAL, "local"))

struct TranscribeArgs {
    std::string session_id;
    // Spanish when absent.
    std::optional<std::string> language;
    std::optional<std::string> model_id;
    // As the user has chosen for all recordings when absent, or on this computer when a model is named.
    std::optional<TranscriptionMode> mode;
    // For the cloud: leaves out what no good take marks.
    std::optional<bool> only_good_takes;
};
RECORD(TranscribeArgs, session_id, language, model_id, mode, only_good_takes)

// What a transcription has sent to the cloud.
struct CloudRunStats {
    std::int64_t total_ms = 0;
    std::int64_t speech_ms = 0;
    // Of the chunks, with the silences that were left out when they were sent.
    std::int64_t planned_ms = 0;
    std::int64_t sent_ms = 0;
    std::uint32_t chunks = 0;
    std::uint32_t requests = 0;
    std::int64_t uploaded_seconds = 0;
    // What was known from an earlier run.
    std::uint32_t cache_hits = 0;
    std::int64_t cached_seconds = 0;
    bool good_takes_only = false;
    std::uint32_t good_takes = 0;
    std::int64_t skipped_takes_ms = 0;
};
RECORD(CloudRunStats, total_ms, speech_ms, planned_ms, sent_ms, chunks, requests, uploaded_seconds,
       cache_hits, cached_seconds, good_takes_only, good_takes, skipped_takes_ms)

// Whether the times of words were heard or worked out from those of sentences.
CHOICE(WordTiming, (ENGINE, "engine"), (ESTIMATED, "estimated"))

struct TranscriptionReport {
    std::string transcript_id;
    std::string engine;
    std::uint32_t segments = 0;
    WordTiming word_timing{};
    std::optional<std::string> note;
    std::optional<CloudRunStats> cloud;
};
RECORD(TranscriptionReport, transcript_id, engine, segments, word_timing, note, cloud)

struct CutReport {
    std::uint32_t count = 0;
};
RECORD(CutReport, count)

// How many clips were proposed, and how many of them would change what was said.
struct ClipReport {
    std::uint32_t count = 0;
    std::uint32_t blocked = 0;
};
RECORD(ClipReport, count, blocked)

inline constexpr JobKind<TranscribeArgs, TranscriptionReport> TRANSCRIBE = {"analysis.transcribe",
                                                                            JobClass::HEAVY};
inline constexpr JobKind<SessionArg, CutReport> DETECT_CUTS = {"analysis.detect_cuts", JobClass::HEAVY};
inline constexpr JobKind<SessionArg, ClipReport> PROPOSE_CLIPS = {"analysis.propose_clips", JobClass::LIGHT};

}
