#include "media/exports/output_check.h"

#include "core/hash.h"
#include "core/process/probed_file.h"
#include "core/text.h"
#include "domain/sessions/timeline.h"
#include "domain/time_ranges.h"
#include "domain/timeline/reading.h"
#include "domain/wording.h"

#include <fcntl.h>
#include <fmt/format.h>

#include <algorithm>
#include <cmath>

namespace vellamor::media
{

namespace
{

constexpr std::int64_t SHORTEST_BLACK = 400'000'000;
constexpr std::int64_t AROUND_A_CARD = 120'000'000;
constexpr double LARGEST_AV_DELTA_MS = 100;

// The number behind "black_start:".
std::optional<std::int64_t> time_in(std::string_view line, std::string_view name)
{
    const std::size_t found = line.find(name);
    if (found == line.npos)
        return std::nullopt;
    const auto words = text::split_white_space(line.substr(found + name.size()));
    const auto seconds = words.empty() ? std::nullopt : text::to_number<double>(words.front());
    return seconds ? std::optional(std::llround(*seconds * 1e9)) : std::nullopt;
}

struct Decoded {
    bool is_whole = false;
    DecodeLog log;
};

Decoded decode(const std::filesystem::path& file, const std::stop_token& stop)
{
    Decoded decoded;
    std::vector<std::string> arguments = {"-hide_banner", "-nostdin", "-nostats", "-loglevel", "info"};
    std::ranges::move(file_input_args(file), std::back_inserter(arguments));
    arguments.insert(arguments.end(), {"-vf", "blackdetect=d=0.4:pix_th=0.10", "-af",
                                       "ebur128=peak=true:framelog=verbose", "-f", "null", "-"});
    // Each line as it comes: of a long error output only the end is kept.
    const ToolOutput run = run_tool({.program = ffmpeg_path(),
                                     .arguments = std::move(arguments),
                                     .on_error_line = [&](std::string_view line) { decoded.log.read(line); }},
                                    {.stop = stop});
    decoded.is_whole = run.succeeded();
    if (!decoded.is_whole)
        decoded.log = {};
    return decoded;
}

std::optional<double> milliseconds(std::string_view seconds)
{
    const auto number = text::to_number<double>(seconds);
    return number ? std::optional(*number * 1000) : std::nullopt;
}

ExportValidation measure(const std::filesystem::path& file, const std::stop_token& stop)
{
    ExportValidation measured;
    const ProbedFile probed = probe_file(file, stop);
    auto duration = milliseconds(probed.format.duration);
    std::optional<double> sound_duration;
    if (const ProbedStream* const sound = probed.stream("audio")) {
        measured.audio_codec = sound->codec_name;
        measured.audio_sample_rate = text::to_number<std::uint32_t>(sound->sample_rate).value_or(0);
        sound_duration = milliseconds(sound->duration);
    }
    if (const ProbedStream* const picture = probed.stream("video")) {
        measured.video_codec = picture->codec_name;
        measured.pixel_format = picture->pix_fmt;
        measured.width = picture->width.value_or(0);
        measured.height = picture->height.value_or(0);
        measured.fps = picture->fps().value_or(0);
        if (const auto picture_duration = milliseconds(picture->duration)) {
            duration = picture_duration;
            if (sound_duration)
                measured.av_duration_delta_ms = std::abs(*picture_duration - *sound_duration);
        }
    }
    measured.duration_ms = duration.value_or(0);
    measured.faststart = is_faststart(file);
    return measured;
}

// What makes the file unfit.
std::vector<std::string> failures_of(const ExportValidation& found, const ExportSettings& wanted,
                                     bool is_whole)
{
    std::vector<std::string> failures;
    const auto require = [&](bool holds, std::string failure) {
        if (!holds)
            failures.push_back(std::move(failure));
    };
    require(is_whole, "El vídeo no se puede reproducir hasta el final.");
    require(found.video_codec == "h264", fmt::format("El vídeo no es H.264 (es «{}»).", found.video_codec));
    require(found.pixel_format == "yuv420p",
            fmt::format("Muchos reproductores no sabrían mostrar sus colores (formato «{}»).",
                        found.pixel_format));
    require(found.audio_codec == "aac",
            fmt::format("El audio no es AAC (es «{}»).",
                        found.audio_codec.empty() ? "ausente" : found.audio_codec));
    require(found.audio_sample_rate == wanted.audio_sample_rate,
            fmt::format("La frecuencia de audio es {} Hz y se esperaban {} Hz.", found.audio_sample_rate,
                        wanted.audio_sample_rate));
    require(found.width == wanted.width && found.height == wanted.height,
            fmt::format("Las dimensiones son {}×{} y se esperaban {}×{}.", found.width, found.height,
                        wanted.width, wanted.height));
    require(std::abs(found.fps - wanted.fps) <= 0.02,
            fmt::format("La cadencia es {:.3f} fps y se esperaban {:.3f} fps.", found.fps, wanted.fps));
    const double tolerance = std::max(2 * 1000 / std::max(wanted.fps, 1.0), 100.0);
    require(std::abs(found.duration_ms - found.expected_duration_ms) <= tolerance,
            fmt::format("La duración es {:.2f} s y se esperaban {:.2f} s.", found.duration_ms / 1000,
                        found.expected_duration_ms / 1000));
    require(found.av_duration_delta_ms <= LARGEST_AV_DELTA_MS,
            fmt::format("Audio y vídeo difieren {:.0f} ms en duración.", found.av_duration_delta_ms));
    require(found.faststart, "En una web, el vídeo no empezaría a verse hasta descargarse entero.");
    return failures;
}

void judge_black(ExportValidation& found)
{
    if (found.black_frame_ranges.empty())
        return;
    double total_ms = 0;
    for (const TimeRange& range : found.black_frame_ranges)
        total_ms += static_cast<double>(ranges::length(range)) / 1e6;
    if (total_ms > 0.5 * found.duration_ms)
        found.failures.push_back("Más de la mitad del vídeo son fotogramas negros.");
    else
        found.warnings.push_back(
            fmt::format("El vídeo se queda en negro en {} ({} en total). Revísalo.",
                        wording::count(found.black_frame_ranges.size(), "momento", "momentos"),
                        sessions::length_text(total_ms / 1000)));
}

}

void DecodeLog::read(std::string_view line)
{
    const auto start = time_in(line, "black_start:");
    const auto end = time_in(line, "black_end:");
    if (start && end)
        black.push_back({*start, *end});
    const std::string_view text = text::trim(line);
    if (text.starts_with("True peak:")) {
        peak_follows = true;
    } else if (constexpr std::string_view PEAK = "Peak:"; peak_follows && text.starts_with(PEAK)) {
        const auto words = text::split_white_space(text.substr(PEAK.size()));
        true_peak = words.empty() ? std::nullopt : text::to_number<double>(words.front());
        peak_follows = false;
    }
}

std::vector<TimeRange> without_context_cards(const std::vector<TimeRange>& black, const EditDecisionList& edl)
{
    std::vector<TimeRange> cards;
    for (const auto& title : timeline::items<TitleItem>(edl))
        if (title.content.style == "CONTEXT_CARD")
            cards.push_back(
                {title.item.timeline.start_ns - AROUND_A_CARD, title.item.timeline.end_ns + AROUND_A_CARD});
    std::vector<TimeRange> left;
    for (const TimeRange& range : black) {
        std::vector<TimeRange> parts = {range};
        for (const TimeRange& card : cards)
            parts = ranges::subtract(parts, card);
        for (const TimeRange& part : parts)
            if (ranges::length(part) >= std::min(SHORTEST_BLACK, ranges::length(range)))
                left.push_back(part);
    }
    return left;
}

bool is_faststart(const std::filesystem::path& path)
{
    const FileHandle file(path, O_RDONLY);
    const std::uint64_t size = file.size().value_or(0);
    const auto read_number = [&](std::size_t bytes) {
        std::uint64_t number = 0;
        for (std::size_t index = 0; index < bytes; ++index) {
            unsigned char byte = 0;
            if (file.read(reinterpret_cast<char*>(&byte), 1) == 0)
                return std::uint64_t{0};
            number = number << 8 | byte;
        }
        return number;
    };
    // The boxes of an MP4: a length, which counts itself, and a name of four letters.
    for (std::uint64_t offset = 0; offset + 8 <= size;) {
        file.seek(offset);
        std::uint64_t length = read_number(4);
        const std::uint64_t name = read_number(4);
        if (name == 0x6D6F6F76) // "moov"
            return true;
        if (length == 1)
            length = read_number(8);
        if (name == 0x6D646174 || length < 8 || length > size - offset) // "mdat"
            return false;
        offset += length;
    }
    return false;
}

ExportValidation check_output(const std::filesystem::path& file, const ExportSettings& settings,
                              const EditDecisionList& edl, const std::stop_token& stop)
{
    std::error_code missing;
    const std::uintmax_t size = std::filesystem::file_size(file, missing);
    if (missing)
        throw AppError(ErrorCode::INTEGRITY, "El vídeo exportado no está en su carpeta.").with_detail(file);
    ExportValidation found = measure(file, stop);
    found.expected_duration_ms = static_cast<double>(edl.duration_ns) / 1e6;
    const auto [is_whole, log] = decode(file, stop);
    found.black_frame_ranges = without_context_cards(log.black, edl);
    found.max_true_peak_db = log.true_peak;
    found.failures = failures_of(found, settings, is_whole);
    judge_black(found);
    if (log.true_peak && *log.true_peak > -0.1)
        found.warnings.push_back(
            fmt::format("El sonido llega a {:.1f} dB: puede oírse distorsionado.", *log.true_peak));
    found.passed = found.failures.empty();
    found.sha256 = sha256_file(FileHandle(file, O_RDONLY), stop);
    found.size_bytes = static_cast<std::int64_t>(size);
    return found;
}

}
