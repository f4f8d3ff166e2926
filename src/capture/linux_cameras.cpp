#include "capture/linux_cameras.h"

#include "core/files.h"
#include "core/text.h"

#include <fcntl.h>
#include <fmt/format.h>
#include <sys/ioctl.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <linux/videodev2.h>
#include <tuple>

namespace vellamor::capture
{

namespace
{

constexpr std::string_view PREFIX = "v4l2:";

struct PixelFormat {
    std::uint32_t code;
    // As ffmpeg calls it.
    std::string_view name;
};

// The cheapest to read first. Others, such as the pictures of infrared cameras, are of no use here.
constexpr PixelFormat FORMATS[] = {
    {V4L2_PIX_FMT_NV12, "nv12"},    {V4L2_PIX_FMT_YUV420, "yuv420p"}, {V4L2_PIX_FMT_YUYV, "yuyv422"},
    {V4L2_PIX_FMT_UYVY, "uyvy422"}, {V4L2_PIX_FMT_MJPEG, "mjpeg"},    {V4L2_PIX_FMT_JPEG, "mjpeg"},
    {V4L2_PIX_FMT_RGB24, "rgb24"},  {V4L2_PIX_FMT_H264, "h264"},
};

constexpr std::pair<std::uint32_t, std::uint32_t> USUAL_SIZES[] = {{1920, 1080}, {1280, 720}, {640, 480}};

bool ask(const FileHandle& camera, unsigned long question, void* answer)
{
    int result = 0;
    do
        result = ioctl(camera.get(), question, answer);
    while (result != 0 && errno == EINTR);
    return result == 0;
}

std::vector<double> frame_rates(const FileHandle& camera, std::uint32_t format, std::uint32_t width,
                                std::uint32_t height)
{
    std::vector<double> rates;
    v4l2_frmivalenum interval = {.index = 0, .pixel_format = format, .width = width, .height = height};
    for (; ask(camera, VIDIOC_ENUM_FRAMEINTERVALS, &interval); ++interval.index) {
        if (interval.type != V4L2_FRMIVAL_TYPE_DISCRETE)
            return {30};
        if (interval.discrete.numerator != 0)
            rates.push_back(static_cast<double>(interval.discrete.denominator) / interval.discrete.numerator);
    }
    return rates;
}

std::vector<std::pair<std::uint32_t, std::uint32_t>> sizes(const FileHandle& camera, std::uint32_t format)
{
    std::vector<std::pair<std::uint32_t, std::uint32_t>> sizes;
    v4l2_frmsizeenum size = {.index = 0, .pixel_format = format};
    for (; ask(camera, VIDIOC_ENUM_FRAMESIZES, &size); ++size.index) {
        if (size.type == V4L2_FRMSIZE_TYPE_DISCRETE) {
            sizes.emplace_back(size.discrete.width, size.discrete.height);
            continue;
        }
        for (const auto& [width, height] : USUAL_SIZES)
            if (width >= size.stepwise.min_width && width <= size.stepwise.max_width &&
                height >= size.stepwise.min_height && height <= size.stepwise.max_height)
                sizes.emplace_back(width, height);
        break;
    }
    return sizes;
}

std::vector<VideoMode> modes(const FileHandle& camera)
{
    std::vector<VideoMode> modes;
    v4l2_fmtdesc format = {.index = 0, .type = V4L2_BUF_TYPE_VIDEO_CAPTURE};
    for (; ask(camera, VIDIOC_ENUM_FMT, &format); ++format.index) {
        const auto known = std::ranges::find(FORMATS, format.pixelformat, &PixelFormat::code);
        if (known == std::end(FORMATS))
            continue;
        for (const auto& [width, height] : sizes(camera, format.pixelformat))
            for (const double fps : frame_rates(camera, format.pixelformat, width, height))
                modes.push_back({width, height, fps, std::string(known->name)});
    }
    return modes;
}

// Nothing for what gives no pictures: a camera has several such nodes.
std::optional<CaptureDevice> camera_at(const std::string& node)
{
    const FileHandle file(node, O_RDWR | O_NONBLOCK);
    v4l2_capability about = {};
    if (!ask(file, VIDIOC_QUERYCAP, &about))
        return std::nullopt;
    const std::uint32_t can =
        about.capabilities & V4L2_CAP_DEVICE_CAPS ? about.device_caps : about.capabilities;
    if (!(can & V4L2_CAP_VIDEO_CAPTURE) || !(can & V4L2_CAP_STREAMING))
        return std::nullopt;
    CaptureDevice camera = {.id = std::string(PREFIX) + node,
                            .kind = DeviceKind::CAMERA,
                            .backend = CaptureBackend::LINUX_V4L2,
                            .video_modes = offered_modes(modes(file))};
    const auto* name = reinterpret_cast<const char*>(about.card);
    camera.label = text::valid_utf8({name, strnlen(name, sizeof about.card)});
    return camera.video_modes.empty() ? std::nullopt : std::optional(std::move(camera));
}

}

std::vector<VideoMode> offered_modes(std::vector<VideoMode> modes)
{
    const auto order = [](const VideoMode& mode) {
        const bool is_usual = mode.width == 1920 && mode.height == 1080 && std::abs(mode.fps - 30) < 0.01;
        const auto format = std::ranges::find(FORMATS, mode.pixel_format.value_or(""), &PixelFormat::name);
        return std::tuple(!is_usual, -std::int64_t(mode.width) * mode.height, mode.width, -mode.fps,
                          format - std::begin(FORMATS));
    };
    std::ranges::sort(modes, {}, order);
    const auto repeated = std::ranges::unique(modes, [](const VideoMode& one, const VideoMode& other) {
        return one.width == other.width && one.height == other.height && one.fps == other.fps;
    });
    modes.erase(repeated.begin(), repeated.end());
    return modes;
}

std::vector<std::string> camera_arguments(const CaptureDevice& camera, const std::optional<VideoMode>& wanted)
{
    // The camera says in which form it gives the size and rate, not whoever asks for them.
    const auto mode = std::ranges::find_if(camera.video_modes, [&](const VideoMode& offered) {
        return !wanted || (offered.width == wanted->width && offered.height == wanted->height &&
                           std::abs(offered.fps - wanted->fps) < 0.01);
    });
    if (mode == camera.video_modes.end())
        throw AppError::invalid_input("La cámara no ofrece ese tamaño de imagen.")
            .with_detail(fmt::format("{}: {}x{} a {}", camera.id, wanted->width, wanted->height, wanted->fps))
            .with_recovery("Vuelve a elegir el modo de la cámara.");
    return {"-f",
            "v4l2",
            "-thread_queue_size",
            std::string(WAITING_PICTURES),
            "-ts",
            "abs",
            "-input_format",
            mode->pixel_format.value_or("yuyv422"),
            "-video_size",
            fmt::format("{}x{}", mode->width, mode->height),
            "-framerate",
            frame_rate_text(mode->fps),
            "-i",
            camera.id.substr(PREFIX.size())};
}

std::vector<Capability> LinuxCameras::capabilities() const
{
    return {{.id = "capture.camera",
             .label = "Cámara",
             .availability = Availability::UNTESTED,
             .note = "Graba con las cámaras que reconoce tu sistema. Esta versión no se ha probado con una "
                     "cámara real.",
             .implementation = "ffmpeg v4l2"}};
}

std::vector<CaptureDevice> LinuxCameras::devices(DeviceKind kind) const
{
    std::vector<CaptureDevice> cameras;
    std::error_code missing;
    if (kind != DeviceKind::CAMERA)
        return cameras;
    for (const auto& entry : std::filesystem::directory_iterator("/dev", missing)) {
        if (!entry.path().filename().string().starts_with("video"))
            continue;
        try {
            if (auto camera = camera_at(entry.path()))
                cameras.push_back(*std::move(camera));
        } catch (const std::system_error&) {
            // Just unplugged, or not for this user.
        }
    }
    std::ranges::sort(cameras, {},
                      [](const CaptureDevice& camera) { return std::pair(camera.id.size(), camera.id); });
    if (!cameras.empty())
        cameras.front().is_default = true;
    return cameras;
}

DeviceInput LinuxCameras::input(const TrackRequest& track) const
{
    const auto cameras = devices(DeviceKind::CAMERA);
    const auto camera = std::ranges::find(cameras, track.device_id, &CaptureDevice::id);
    if (track.kind != TrackKind::CAMERA)
        throw wrong_device(track.device_id);
    if (camera == cameras.end())
        throw unplugged_device(track);
    return {.arguments = camera_arguments(*camera, track.video_mode), .clock_source = "device-wallclock"};
}

}
