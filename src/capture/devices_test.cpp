#include "capture/linux_cameras.h"
#include "capture/linux_screen.h"
#include "capture/linux_sound.h"
#include "capture/synthetic_devices.h"
#include "capture/windows_devices.h"
#include "core/text.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>

namespace vellamor::capture
{

namespace
{

std::string joined(const std::vector<std::string>& arguments)
{
    return text::join({arguments.begin(), arguments.end()}, " ");
}

std::string labels(const std::vector<CaptureDevice>& devices)
{
    std::string all;
    for (const CaptureDevice& device : devices)
        all += device.id + (device.is_default ? "*" : "") + (device.latency_uncalibrated ? "~" : "") + "|";
    return all;
}

// Empty when the adapter refuses the track.
std::string input_of(const DeviceAdapter& adapter, const TrackRequest& track)
{
    try {
        return joined(adapter.input(track).arguments);
    } catch (const AppError&) {
        return {};
    }
}

}

TEST(Devices, ReadsBothFormsOfTheDirectShowListing)
{
    constexpr std::string_view NEW_FORM = R"([dshow @ 01] "Integrated Camera" (video)
[dshow @ 01]   Alternative name "@device_pnp_1"
[dshow @ 01] "Micro: interno" (audio)
[dshow @ 01] "Auriculares BLUETOOTH" (audio)
[dshow @ 01] "-i" (audio)
)";
    constexpr std::string_view OLD_FORM = R"("nadie"
[dshow] DirectShow video devices
[dshow]  "Cam"
[dshow] DirectShow audio devices
[dshow]  "Mic")";
    EXPECT_EQ(labels(parse_directshow_devices(NEW_FORM, DeviceKind::CAMERA)),
              "dshow:video:Integrated Camera*|");
    EXPECT_EQ(labels(parse_directshow_devices(NEW_FORM, DeviceKind::MICROPHONE)),
              "dshow:audio:Auriculares BLUETOOTH*~|");
    EXPECT_EQ(labels(parse_directshow_devices(OLD_FORM, DeviceKind::CAMERA)), "dshow:video:Cam*|");
    EXPECT_EQ(labels(parse_directshow_devices(OLD_FORM, DeviceKind::MICROPHONE)), "dshow:audio:Mic*|");
}

TEST(Devices, OpensWindowsDevicesOnlyForWhatTheyGive)
{
    const WindowsDevices windows;
    EXPECT_EQ(input_of(windows, {.kind = TrackKind::SCREEN,
                                 .device_id = "gdigrab:desktop",
                                 .region = ScreenRegion{-10, 20, 1281, 721},
                                 .capture_cursor = true}),
              "-f gdigrab -thread_queue_size 4 -framerate 30 -draw_mouse 1 -offset_x 0 -offset_y 20 "
              "-video_size 1280x720 -i desktop");
    EXPECT_EQ(input_of(windows, {.kind = TrackKind::CAMERA,
                                 .device_id = "dshow:video:Cam",
                                 .video_mode = VideoMode{.width = 1280, .height = 720, .fps = 29.97}}),
              "-f dshow -thread_queue_size 4 -video_size 1280x720 -framerate 29.970 -i video=Cam");
    EXPECT_EQ(input_of(windows, {.kind = TrackKind::MICROPHONE, .device_id = "dshow:audio:Mic"}),
              "-f dshow -thread_queue_size 1024 -i audio=Mic");
    for (const auto& [kind, id] : {std::pair(TrackKind::CAMERA, "gdigrab:desktop"),
                                   {TrackKind::SCREEN, "dshow:video:Cam"},
                                   {TrackKind::MICROPHONE, "dshow:video:Cam"},
                                   {TrackKind::MICROPHONE, "dshow:audio:a:video=b"},
                                   {TrackKind::MICROPHONE, "dshow:"}})
        EXPECT_EQ(input_of(windows, {.kind = kind, .device_id = id}), "") << id;
}

TEST(Devices, ReadsSoundSources)
{
    const auto sources = parse_sound_sources("Auto-detected sources for pulse:\n"
                                             "* alsa_input.usb [Rode NT [2]] (none)\n"
                                             "  alsa_output.pci.monitor [Monitor of Altavoz] (none)\n"
                                             "  bluez_input.1 [Auriculares] (none)\n");
    EXPECT_EQ(labels(sources), "pulse:alsa_input.usb*|pulse:alsa_output.pci.monitor|pulse:bluez_input.1~|");
    EXPECT_EQ(sources[0].label, "Rode NT [2]");
    EXPECT_EQ(sources[1].kind, DeviceKind::AUDIO_OUTPUT);
}

TEST(Devices, OffersEachCameraModeOnceAndTheUsualOneFirst)
{
    const CaptureDevice camera = {.id = "v4l2:/dev/video0",
                                  .video_modes = offered_modes({{1280, 720, 30, "mjpeg"},
                                                                {3840, 2160, 15, "mjpeg"},
                                                                {1280, 720, 30, "yuyv422"},
                                                                {1920, 1080, 30, "mjpeg"},
                                                                {1920, 1080, 5, "yuyv422"}})};
    std::string offered;
    for (const VideoMode& mode : camera.video_modes)
        offered += fmt::format("{}/{}/{} ", mode.height, mode.fps, *mode.pixel_format);
    EXPECT_EQ(offered, "1080/30/mjpeg 2160/15/mjpeg 1080/5/yuyv422 720/30/yuyv422 ");
    EXPECT_NE(joined(camera_arguments(camera, {})).find("-input_format mjpeg -video_size 1920x1080"),
              std::string::npos);
    EXPECT_THROW(camera_arguments(camera, VideoMode{.width = 800, .height = 600}), AppError);
}

TEST(Devices, CutsTheRegionToTheScreenAndToEvenSides)
{
    const ScreenSize screen = {1281, 721};
    const auto visible = [&](const std::optional<ScreenRegion>& wanted) {
        const auto region = visible_region(screen, wanted);
        return region ? fmt::format("{}x{}+{}+{}", region->width, region->height, region->x, region->y) : "";
    };
    EXPECT_EQ(visible({}), "1280x720+0+0");
    EXPECT_EQ(visible(ScreenRegion{-10, 700, 101, 4'000'000'000}), "90x20+0+700");
    EXPECT_EQ(visible(ScreenRegion{1281, 0, 100, 100}), "");
}

TEST(Devices, MakesTestSourcesAsTheEnvironmentAsks)
{
    const SyntheticDevices synthetic;
    const TrackRequest drifting = {.kind = TrackKind::MICROPHONE, .device_id = "synthetic:mic-drift"};
    for (const auto& [wanted, rate] : {std::pair(" 120 ", "48006"),
                                       {"-35.5", "47998"},
                                       {"20000", "48960"},
                                       {"20000.5", ""},
                                       {"0", ""},
                                       {"nan", ""},
                                       {"mucho", ""}}) {
        setenv("VELLAMOR_SYNTHETIC_MIC_DRIFT_PPM", wanted, 1);
        const std::string input = input_of(synthetic, drifting);
        const std::string end = fmt::format(":s={0},asetrate=48000,asetpts=N/{0}/TB", rate);
        EXPECT_TRUE(*rate ? input.ends_with(end) : input.empty()) << wanted << ": " << input;
        EXPECT_EQ(synthetic.devices(DeviceKind::MICROPHONE).size(), *rate ? 2U : 1U) << wanted;
    }
    unsetenv("VELLAMOR_SYNTHETIC_MIC_DRIFT_PPM");
    EXPECT_EQ(input_of(synthetic, {.kind = TrackKind::CAMERA, .device_id = "synthetic:mic"}), "");
    EXPECT_NE(input_of(synthetic, {.kind = TrackKind::CAMERA,
                                   .device_id = "synthetic:camera",
                                   .video_mode = VideoMode{.width = 640, .height = 360, .fps = 29.97}})
                  .find("testsrc2=size=640x360:rate=29.970,"),
              std::string::npos);
}

TEST(Devices, BelongToOneAdapterOrNone)
{
    const Adapters adapters = make_adapters();
    EXPECT_EQ(adapter_for(adapters, "synthetic:mic").backend(), CaptureBackend::SYNTHETIC);
    EXPECT_EQ(adapter_for(adapters, "x11:otro:0").backend(), CaptureBackend::LINUX_X11);
    EXPECT_EQ(
        input_of(adapter_for(adapters, "x11:otro:0"), {.kind = TrackKind::SCREEN, .device_id = "x11:otro:0"}),
        "");
    for (const std::string id : {"", "dshow:video:Cam", "nada"})
        EXPECT_THROW(adapter_for(adapters, id), AppError) << id;
}

}
