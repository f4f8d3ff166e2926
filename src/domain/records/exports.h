#pragma once

#include "domain/records/edls.h"
#include "domain/records/pieces.h"

namespace vellamor
{

struct ExportSettings {
    AspectPreset aspect{};
    std::uint32_t width = 0;
    std::uint32_t height = 0;
    double fps = 0;
    std::uint8_t crf = 0;
    std::uint32_t audio_kbps = 0;
    std::uint32_t audio_sample_rate = 0;
    bool burn_subtitles = false;
    bool write_srt = false;
    bool write_vtt = false;
    bool write_cover = false;
    bool write_companion_text = false;
};
RECORD(ExportSettings, aspect, width, height, fps, crf, audio_kbps, audio_sample_rate, burn_subtitles,
       write_srt, write_vtt, write_cover, write_companion_text)

// What the rendered file really holds; it passed when there are no failures.
struct ExportValidation {
    bool passed = false;
    std::string video_codec;
    std::string pixel_format;
    std::string audio_codec;
    std::uint32_t audio_sample_rate = 0;
    std::uint32_t width = 0;
    std::uint32_t height = 0;
    double fps = 0;
    double duration_ms = 0;
    double expected_duration_ms = 0;
    double av_duration_delta_ms = 0;
    bool faststart = false;
    std::vector<TimeRange> black_frame_ranges;
    std::optional<double> max_true_peak_db;
    std::string sha256;
    std::int64_t size_bytes = 0;
    std::vector<std::string> failures;
    std::vector<std::string> warnings;
};
RECORD(ExportValidation, passed, video_codec, pixel_format, audio_codec, audio_sample_rate, width, height,
       fps, duration_ms, expected_duration_ms, av_duration_delta_ms, faststart, black_frame_ranges,
       max_true_peak_db, sha256, size_bytes, failures, warnings)

struct ExportJob {
    std::string id;
    std::string job_id;
    std::string piece_id;
    std::string edl_id;
    std::uint32_t edl_revision = 0;
    std::optional<std::string> batch_id;
    ExportSettings settings;
    std::string output_dir;
    std::optional<std::string> output_file;
    ReviewStatus review_status_at_export{};
    std::optional<ExportValidation> validation;
    bool completed = false;
    std::string created_at;
    std::optional<std::string> finished_at;
};
RECORD(ExportJob, id, job_id, piece_id, edl_id, edl_revision, batch_id, settings, output_dir, output_file,
       review_status_at_export, validation, completed, created_at, finished_at)
DOCUMENT(ExportJob)

}
