#include "capture/synthetic_devices.h"

#include "core/text.h"

#include <fmt/format.h>

#include <cmath>
#include <cstdlib>
#include <filesystem>

namespace vellamor::capture
{

namespace
{

constexpr double LARGEST_DRIFT_PPM = 20'000;
constexpr std::uint32_t SAMPLE_RATE = 48'000;
constexpr std::string_view TONE =
    "aevalsrc=exprs='0.03*sin(2*PI*220*t)+0.7*sin(2*PI*1000*t)*lt(mod(t\\,5)\\,0.1)':s=";

// By how much the clock of the drifting microphone runs fast.
std::optional<double> drift_ppm()
{
    const char* wanted = std::getenv("VELLAMOR_SYNTHETIC_MIC_DRIFT_PPM");
    if (!wanted)
        return std::nullopt;
    std::string_view text = text::trim(wanted);
    if (text.starts_with('+'))
        text.remove_prefix(1);
    const auto drift = text::to_number<double>(text);
    const bool is_valid =
        drift && std::isfinite(*drift) && *drift != 0 && std::abs(*drift) <= LARGEST_DRIFT_PPM;
    return is_valid ? drift : std::nullopt;
}

// What the speaking microphone plays.
std::optional<std::filesystem::path> voice_file()
{
    const char* wanted = std::getenv("VELLAMOR_SYNTHETIC_VOICE_WAV");
    std::error_code ignored;
    if (!wanted || *wanted != '/' || !std::filesystem::exists(wanted, ignored) ||
        std::filesystem::is_directory(wanted, ignored))
        return std::nullopt;
    return wanted;
}

std::string picture(std::string_view source, const VideoMode& mode)
{
    return fmt::format(
        R"({}=size={}x{}:rate={},drawbox=x=0:y=0:w=iw:h=ih:color=white:t=fill:enable='lt(mod(t\,5)\,0.1)')",
        source, mode.width, mode.height, frame_rate_text(mode.fps));
}

// Gives more or fewer samples in a second than it says.
std::string drifting_tone(double ppm)
{
    const auto rate = std::llround((1 + ppm * 1e-6) * SAMPLE_RATE);
    return fmt::format("{}{},asetrate={},asetpts=N/{}/TB", TONE, rate, SAMPLE_RATE, rate);
}

CaptureDevice device(std::string id, DeviceKind kind, std::string label)
{
    CaptureDevice device = {.id = std::move(id),
                            .kind = kind,
                            .backend = CaptureBackend::SYNTHETIC,
                            .label = std::move(label),
                            .synthetic = true};
    if (kind != DeviceKind::MICROPHONE)
        for (const auto& [width, height] : {std::pair(1920U, 1080U), {1280U, 720U}, {640U, 360U}})
            device.video_modes.push_back(
                {.width = width, .height = height, .fps = 30, .pixel_format = "lavfi"});
    return device;
}

}

std::vector<Capability> SyntheticDevices::capabilities() const
{
    return {{.id = "capture.synthetic",
             .label = "Fuentes sintéticas de pruebas",
             .availability = Availability::AVAILABLE,
             .note = "Patrones de vídeo y audio generados por FFmpeg para probar el recorrido sin cámara ni "
                     "micrófono. No son una grabación real y quedan etiquetadas como sintéticas.",
             .implementation = "ffmpeg lavfi"}};
}

std::vector<CaptureDevice> SyntheticDevices::devices(DeviceKind kind) const
{
    std::vector<CaptureDevice> devices;
    if (kind == DeviceKind::CAMERA)
        devices.push_back(device("synthetic:camera", kind, "Cámara sintética (patrón de prueba)"));
    if (kind == DeviceKind::SCREEN)
        devices.push_back(device("synthetic:screen", kind, "Pantalla sintética (carta de ajuste)"));
    if (kind == DeviceKind::MICROPHONE) {
        devices.push_back(device("synthetic:mic", kind, "Micrófono sintético (tono de prueba)"));
        if (const auto drift = drift_ppm())
            devices.push_back(
                device("synthetic:mic-drift", kind,
                       fmt::format("Micrófono sintético con deriva de reloj ({:+} ppm)", *drift)));
        if (voice_file())
            devices.push_back(
                device("synthetic:voice", kind, "Micrófono sintético (voz sintetizada de prueba)"));
    }
    return devices;
}

std::vector<PreflightCheck> SyntheticDevices::checks() const
{
    return {{.id = "synthetic",
             .label = "Fuentes sintéticas",
             .outcome = CheckOutcome::WARNING,
             .message = "Estás usando fuentes sintéticas de prueba: lo que se grabe no es una toma real.",
             .recovery = "Elige una cámara y un micrófono reales para grabar una pieza."}};
}

DeviceInput SyntheticDevices::input(const TrackRequest& track) const
{
    const auto generated = [](std::string source) {
        return DeviceInput{.arguments = {"-re", "-f", "lavfi", "-i", std::move(source)},
                           .clock_source = "ffmpeg-realtime",
                           .synthetic = true};
    };
    const VideoMode mode = track.video_mode.value_or(VideoMode());
    const bool is_sound = track.kind == TrackKind::MICROPHONE || track.kind == TrackKind::SYSTEM_AUDIO;
    if (track.kind == TrackKind::CAMERA && track.device_id == "synthetic:camera")
        return generated(picture("testsrc2", mode));
    if (track.kind == TrackKind::SCREEN && track.device_id == "synthetic:screen")
        return generated(picture("testsrc", mode));
    if (is_sound && track.device_id == "synthetic:mic")
        return generated(fmt::format("{}{}", TONE, SAMPLE_RATE));
    if (const auto drift = drift_ppm(); drift && is_sound && track.device_id == "synthetic:mic-drift")
        return generated(drifting_tone(*drift));
    if (const auto voice = voice_file();
        voice && track.kind == TrackKind::MICROPHONE && track.device_id == "synthetic:voice")
        return {.arguments = {"-re", "-stream_loop", "-1", "-protocol_whitelist", "file,pipe", "-i", *voice},
                .clock_source = "ffmpeg-realtime",
                .synthetic = true};
    throw wrong_device(track.device_id);
}

}
