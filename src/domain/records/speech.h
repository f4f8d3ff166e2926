#pragma once

#include "core/describe.h"

// What the desktop program and the speech program vellamor-asr write to each other, one JSON object a line.
// Times are milliseconds from the start of the sound.
namespace vellamor
{

inline constexpr std::uint32_t ASR_PROTOCOL = 1;

struct AsrRequest {
    std::string id;
    std::string wav;
    // Empty or "auto" where the program is to find out.
    std::string language;
    std::string prompt;
    // For a few seconds of sound that must be answered soon.
    bool short_window = false;
};
RECORD(AsrRequest, id, wav, language, DEFAULTED(prompt), DEFAULTED(short_window))

struct AsrWord {
    std::string text;
    std::int64_t t0_ms = 0;
    std::int64_t t1_ms = 0;
    float p = 0;
};
RECORD(AsrWord, text, t0_ms, t1_ms, p)

struct AsrSegment {
    std::int64_t t0_ms = 0;
    std::int64_t t1_ms = 0;
    std::string text;
    float no_speech_prob = 0;
    std::vector<AsrWord> words;
};
RECORD(AsrSegment, t0_ms, t1_ms, text, no_speech_prob, words)

struct VadRegion {
    std::int64_t t0_ms = 0;
    std::int64_t t1_ms = 0;
};
RECORD(VadRegion, t0_ms, t1_ms)

struct AsrReady {
    std::uint32_t protocol = ASR_PROTOCOL;
    std::string model_type;
    bool multilingual = false;
};
RECORD(AsrReady, protocol, model_type, multilingual)

struct AsrProgress {
    std::string id;
    std::int32_t percent = 0;
};
RECORD(AsrProgress, id, percent)

struct AsrResult {
    std::string id;
    std::string language;
    std::int64_t duration_ms = 0;
    std::int64_t elapsed_ms = 0;
    std::vector<AsrSegment> segments;
};
RECORD(AsrResult, id, language, duration_ms, elapsed_ms, segments)

struct AsrVad {
    std::string id;
    std::int64_t duration_ms = 0;
    std::vector<VadRegion> regions;
};
RECORD(AsrVad, id, duration_ms, regions)

// Without an id it ends the program, or answers a line that is no request.
struct AsrError {
    std::string id;
    std::string message;
};
RECORD(AsrError, id, message)

VARIANT(AsrMessage, "type", (ready, AsrReady), (progress, AsrProgress), (result, AsrResult), (vad, AsrVad),
        (error, AsrError))

}
