#include "capture/capture_process.h"

#include "capture/capture_arguments.h"
#include "core/error.h"
#include "core/process/ffmpeg.h"
#include "core/text.h"
#include "domain/sessions/session_folder.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <ctime>

namespace vellamor::capture
{

namespace
{

constexpr std::size_t MOST_LINES = 4000;
constexpr std::size_t LARGEST_PICTURE = 8 << 20;
constexpr std::string_view LAST_WORDS = "q";

ChildProcess::Options options(const std::filesystem::path& folder, std::vector<std::string> arguments,
                              bool gives_pictures, std::function<void(std::string_view)> on_error_line)
{
    return {.program = ffmpeg_path(),
            .arguments = std::move(arguments),
            .folder = folder,
            .takes_input = true,
            .gives_output = gives_pictures,
            .closes_files = true,
            .on_error_line = std::move(on_error_line)};
}

}

std::optional<std::string> preview_id(const std::string& session_id, TrackKind kind)
{
    return is_picture(kind)
               ? std::optional(fmt::format("captura-{}-{}", session_id, sessions::track_folder(kind)))
               : std::nullopt;
}

CaptureProcess::CaptureProcess(AppContext& context, const std::filesystem::path& folder,
                               std::vector<std::string> arguments,
                               const std::optional<std::string>& preview_id)
    : process(options(folder, std::move(arguments), preview_id.has_value(), [this](std::string_view line) {
          const std::lock_guard lock(mutex);
          if (const auto told = start_reader.read(line); told && !known_input_start) {
              const Clocks now = Clocks::now();
              known_input_start = capture::input_start(*told, start, now);
              known_input_opening = now.since_boot;
          }
          if (lines.size() < MOST_LINES)
              lines.emplace_back(line);
      }))
{
    if (preview_id)
        picture_reader =
            std::jthread([this, &previews = context.previews, id = *preview_id](const std::stop_token& stop) {
                read_pictures(previews, id, stop);
            });
}

bool CaptureProcess::has_ended()
{
    return process.wait({}, std::chrono::steady_clock::now()).has_value();
}

bool CaptureProcess::was_killed()
{
    return process.wait({}, std::chrono::steady_clock::now()).value_or(0) < 0;
}

std::vector<std::string> CaptureProcess::take_lines()
{
    const std::lock_guard lock(mutex);
    return std::exchange(lines, {});
}

std::optional<Deadline> CaptureProcess::input_start()
{
    const std::lock_guard lock(mutex);
    return known_input_start;
}

std::optional<Deadline> CaptureProcess::input_opened()
{
    const std::lock_guard lock(mutex);
    return known_input_opening;
}

void CaptureProcess::ask_to_end()
{
    try {
        process.write(LAST_WORDS, {}, std::chrono::steady_clock::now());
    } catch (const std::exception&) {
        // It has gone already.
    }
    process.close_input();
}

bool CaptureProcess::finish(std::chrono::milliseconds patience)
{
    return process.finish(patience, LAST_WORDS);
}

void CaptureProcess::read_pictures(PreviewFrames& previews, const std::string& preview_id,
                                   const std::stop_token& stop)
{
    PictureStream stream;
    try {
        while (!process.output_has_ended()) {
            stream.add(process.read(stop));
            while (auto picture = stream.next()) {
                previews.put(preview_id, *std::move(picture));
                ++picture_count;
            }
        }
    } catch (const std::exception&) {
        // Stopped: nobody wants the pictures any more.
    }
}

std::optional<std::string> PictureStream::next()
{
    using namespace std::string_view_literals;
    const std::size_t start = unread.find("\xff\xd8"sv);
    const std::size_t end = start == std::string::npos ? start : unread.find("\xff\xd9"sv, start + 2);
    if (end == std::string::npos) {
        if (unread.size() > LARGEST_PICTURE)
            unread.clear();
        return std::nullopt;
    }
    std::string picture = unread.substr(start, end + 2 - start);
    unread.erase(0, end + 2);
    return picture;
}

std::optional<double> InputStartReader::read(std::string_view line)
{
    constexpr std::string_view START = "start:";
    line = text::trim(line);
    if (line.starts_with("Input #")) {
        is_input = true;
    } else if (line.starts_with("Output #")) {
        is_input = false;
    } else if (is_input && line.starts_with("Duration:")) {
        const std::size_t start = line.find(START);
        line.remove_prefix(start == std::string_view::npos ? line.size() : start + START.size());
        return text::to_number<double>(text::trim(line.substr(0, line.find(',')))).value_or(0);
    }
    return std::nullopt;
}

Deadline input_start(double told_s, const Clocks& process_start, const Clocks& now)
{
    const auto seconds = [](auto duration) { return std::chrono::duration<double>(duration).count(); };
    const double longest = seconds(now.since_boot - process_start.since_boot);
    for (const double clock : {seconds(process_start.since_boot.time_since_epoch()),
                               seconds(process_start.time_of_day.time_since_epoch())})
        if (const double delay = told_s - clock; delay >= 0 && delay < longest)
            return process_start.since_boot + std::chrono::nanoseconds(std::llround(delay * 1e9));
    return now.since_boot;
}

std::optional<CaptureFailure> classify_failure(const std::vector<std::string>& lines)
{
    struct Sign {
        std::vector<std::string_view> phrases;
        CaptureFailure failure;
    };

    constexpr std::string_view NO_SPACE = "no space left on device";
    static const std::array signs = {
        // What is recorded lies where no screen is any more. ffmpeg takes that for a denied access.
        Sign{{"cannot get the image data"},
             {IncidentKind::DISPLAY_CHANGED, std::string(SCREEN_RESIZED),
              "Vuelve a comprobar los dispositivos."}},
        Sign{{NO_SPACE},
             {IncidentKind::DISK_FULL, "El disco de destino se ha llenado.",
              "Libera espacio o elige otro destino. Lo grabado hasta ese momento se conserva."}},
        Sign{{"device or resource busy", "could not be opened for capture", "resource busy"},
             {IncidentKind::DEVICE_BUSY, "Otro programa está usando la cámara o el micrófono.",
              "Cierra la otra aplicación (videollamada, navegador) y vuelve a comprobar."}},
        Sign{{"permission denied", "not permitted", "not authorized", "access denied"},
             {IncidentKind::PERMISSION_REVOKED, "El sistema ha denegado el acceso al dispositivo.",
              "Concede a Vellamor el permiso de cámara, micrófono o grabación de pantalla en los ajustes del "
              "sistema."}},
        Sign{{"no such device", "no such file or directory", "input/output error", "cannot open",
              "connection refused"},
             {IncidentKind::DEVICE_DISCONNECTED, "El dispositivo no está disponible o se ha desconectado.",
              "Comprueba el cable o el puerto USB y vuelve a elegir el dispositivo."}},
        Sign{{"unknown encoder", "encoder not found"},
             {IncidentKind::OTHER,
              "La instalación de FFmpeg no incluye el codificador H.264 necesario (libx264).",
              "Instala una versión completa de FFmpeg."}},
    };
    std::vector<std::string> said;
    for (const std::string& line : lines) {
        std::string text = text::lower(line);
        // With these words a camera tells that its USB bus is full.
        if (text.find("video4linux") != std::string::npos || text.starts_with("/dev/video"))
            if (const std::size_t found = text.find(NO_SPACE); found != std::string::npos)
                text.replace(found, NO_SPACE.size(), "resource busy");
        said.push_back(std::move(text));
    }
    for (const Sign& sign : signs)
        for (const std::string_view phrase : sign.phrases)
            for (const std::string& text : said)
                if (text.find(phrase) != std::string::npos)
                    return sign.failure;
    return std::nullopt;
}

}
