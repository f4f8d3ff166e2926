#pragma once

#include "core/jobs/job_kind.h"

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

struct TranscriptionReport {
    std::string transcript_id;
    std::string engine;
    std::uint32_t segments = 0;
};
RECORD(TranscriptionReport, transcript_id, engine, segments)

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
