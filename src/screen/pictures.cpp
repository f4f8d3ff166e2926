#include "screen/pictures.h"

#include "screen/glib.h"
#include "screen/sharing_failure.h"

#include <fmt/format.h>
#include <gst/app/gstappsink.h>
#include <gst/video/video.h>

#include <cmath>

namespace vellamor::screen
{

namespace
{

constexpr std::string_view FORM = "video/x-raw,format={BGRx,BGRA}";
constexpr std::size_t BYTES_PER_PIXEL = 4;
constexpr std::size_t MOST_BYTES = 100 << 20;

struct Unref {
    void operator()(GstSample* sample) const { gst_sample_unref(sample); }

    void operator()(GstCaps* form) const { gst_caps_unref(form); }

    void operator()(GstBuffer* buffer) const { gst_buffer_unref(buffer); }
};

Size size_of(const GstVideoInfo& info)
{
    return {static_cast<std::uint32_t>(info.width), static_cast<std::uint32_t>(info.height)};
}

// The form of a picture whose lines follow each other without gaps.
GstVideoInfo packed_form(const SharedPart& part)
{
    GstVideoInfo info;
    gst_video_info_set_format(&info, GST_VIDEO_FORMAT_I420, part.width, part.height);
    // What ffmpeg makes of a screen that it records itself.
    gst_video_colorimetry_from_string(&info.colorimetry, GST_VIDEO_COLORIMETRY_BT601);
    const auto width = static_cast<int>(part.width);
    const gsize pixels = gsize(part.width) * part.height;
    info.stride[0] = width;
    info.stride[1] = info.stride[2] = width / 2;
    info.offset[1] = pixels;
    info.offset[2] = pixels + pixels / 4;
    info.size = pixels + pixels / 2;
    return info;
}

// Which stretch of the given side is seen, and where in the part.
struct Stretch {
    int from = 0;
    int length = 0;
    int to = 0;
    int to_length = 0;
};

Stretch seen(int given, double scale, std::uint32_t first_side, std::uint32_t part_start,
             std::uint32_t part_side)
{
    const double margin = (first_side - given * scale) / 2;
    const double start = std::max<double>(margin, part_start);
    const double end = std::min<double>(margin + given * scale, part_start + part_side);
    return {.from = static_cast<int>((start - margin) / scale),
            .length = static_cast<int>(std::lround((end - start) / scale)),
            .to = static_cast<int>(start - part_start),
            .to_length = static_cast<int>(std::lround(end - start))};
}

Owned<GstElement> part_named(GstElement* pipeline, const char* name)
{
    return Owned<GstElement>(gst_bin_get_by_name(GST_BIN(pipeline), name));
}

// The source stops silently when PipeWire takes its stream away.
bool has_stopped(GstElement* source)
{
    const Owned<GstPad> pad(gst_element_get_static_pad(source, "src"));
    return gst_pad_get_task_state(pad.get()) != GST_TASK_STARTED;
}

std::string reason(GstMessage* message)
{
    if (GST_MESSAGE_TYPE(message) != GST_MESSAGE_ERROR)
        return "the stream has ended";
    GError* error = nullptr;
    char* details = nullptr;
    gst_message_parse_error(message, &error, &details);
    const Owned<char> owned(details);
    return fmt::format("{} ({})", Owned<GError>(error)->message, details ? details : "");
}

}

bool has_reader()
{
    const Owned<GstElementFactory> factory(gst_element_factory_find("pipewiresrc"));
    return factory != nullptr;
}

Picture::Picture(GstSample* sample, const Size& size, const SharedPart& part)
    : sample(gst_sample_ref(sample)), size(size), part(part)
{
}

Picture::~Picture()
{
    gst_sample_unref(sample);
}

const std::string& Picture::bytes() const
{
    std::call_once(is_converted, [this] { converted = convert(); });
    return converted;
}

std::string Picture::convert() const
{
    GstVideoInfo wanted = packed_form(part);
    // Black, should nothing be seen.
    std::string pixels(wanted.size, '\x80');
    std::fill_n(pixels.begin(), wanted.offset[1], '\x10');
    GstVideoInfo given;
    if (!gst_video_info_from_caps(&given, gst_sample_get_caps(sample)))
        return pixels;
    // Only the pixels are converted.
    wanted.fps_n = given.fps_n;
    wanted.fps_d = given.fps_d;
    wanted.interlace_mode = given.interlace_mode;
    const double scale = std::min(double(size.width) / given.width, double(size.height) / given.height);
    const Stretch across = seen(given.width, scale, size.width, part.x, part.width);
    const Stretch down = seen(given.height, scale, size.height, part.y, part.height);
    GstVideoFrame from;
    if (across.length <= 0 || down.length <= 0 || across.to_length <= 0 || down.to_length <= 0 ||
        !gst_video_frame_map(&from, &given, gst_sample_get_buffer(sample), GST_MAP_READ))
        return pixels;
    GstVideoFrame to;
    const std::unique_ptr<GstBuffer, Unref> target(gst_buffer_new_wrapped_full(
        GstMemoryFlags(0), pixels.data(), pixels.size(), 0, pixels.size(), nullptr, nullptr));
    if (gst_video_frame_map(&to, &wanted, target.get(), GST_MAP_WRITE)) {
        GstVideoConverter* converter = gst_video_converter_new(
            &given, &wanted,
            gst_structure_new(
                "part", GST_VIDEO_CONVERTER_OPT_SRC_X, G_TYPE_INT, across.from,
                GST_VIDEO_CONVERTER_OPT_SRC_WIDTH, G_TYPE_INT, across.length, GST_VIDEO_CONVERTER_OPT_SRC_Y,
                G_TYPE_INT, down.from, GST_VIDEO_CONVERTER_OPT_SRC_HEIGHT, G_TYPE_INT, down.length,
                GST_VIDEO_CONVERTER_OPT_DEST_X, G_TYPE_INT, across.to, GST_VIDEO_CONVERTER_OPT_DEST_WIDTH,
                G_TYPE_INT, across.to_length, GST_VIDEO_CONVERTER_OPT_DEST_Y, G_TYPE_INT, down.to,
                GST_VIDEO_CONVERTER_OPT_DEST_HEIGHT, G_TYPE_INT, down.to_length, nullptr));
        gst_video_converter_frame(converter, &from, &to);
        gst_video_converter_free(converter);
        gst_video_frame_unmap(&to);
    }
    gst_video_frame_unmap(&from);
    return pixels;
}

Pictures::Pictures(const FileHandle& remote, std::uint32_t node)
{
    // When what is shared has gone, PipeWire would go on with another source, such as the camera. A picture
    // that was not copied would lose its memory when the size changes.
    const std::string description =
        fmt::format("pipewiresrc name=start fd={} path={} always-copy=true "
                    "stream-properties=\"props,node.dont-reconnect=true\" ! "
                    "videoconvert ! {} ! appsink name=end sync=false max-buffers=1 drop=true",
                    remote.get(), node, FORM);
    GError* failure = nullptr;
    pipeline = gst_parse_launch(description.c_str(), &failure);
    if (failure)
        throw SharingFailure(SharingEnd::LOST, Owned<GError>(failure)->message);
    const Owned<GstBus> messages(gst_element_get_bus(pipeline));
    watch = gst_bus_add_watch(
        messages.get(),
        [](GstBus*, GstMessage* message, gpointer end) -> gboolean {
            if (GST_MESSAGE_TYPE(message) == GST_MESSAGE_ERROR ||
                GST_MESSAGE_TYPE(message) == GST_MESSAGE_EOS)
                static_cast<std::optional<std::string>*>(end)->emplace(reason(message));
            return G_SOURCE_CONTINUE;
        },
        &end);
    const Owned<GstPad> exit(gst_element_get_static_pad(part_named(pipeline, "start").get(), "src"));
    gst_pad_add_probe(exit.get(), GST_PAD_PROBE_TYPE_BUFFER, &look_at_size, &strange_size, nullptr);
    gst_element_set_state(pipeline, GST_STATE_PLAYING);
    reader = std::jthread([this](const std::stop_token& stop) { read(stop); });
}

Pictures::~Pictures()
{
    reader = {};
    g_source_remove(watch);
    gst_element_set_state(pipeline, GST_STATE_NULL);
    gst_object_unref(pipeline);
}

std::optional<Size> Pictures::size() const
{
    const std::lock_guard lock(mutex);
    return first_size;
}

void Pictures::choose(const SharedPart& wanted)
{
    const std::lock_guard lock(mutex);
    part = wanted;
}

std::shared_ptr<const Picture> Pictures::at(Deadline moment) const
{
    const std::lock_guard lock(mutex);
    for (auto shown = last.rbegin(); shown != last.rend(); ++shown)
        if (shown->since <= moment)
            return shown->picture;
    return last.empty() ? nullptr : last.front().picture;
}

void Pictures::add(std::shared_ptr<const Picture> picture)
{
    const Deadline now = std::chrono::steady_clock::now();
    const std::size_t bytes = std::size_t(first_size->width) * first_size->height * BYTES_PER_PIXEL;
    const std::size_t most = std::max<std::size_t>(MOST_BYTES / bytes, 1);
    last.push_back({now, std::move(picture)});
    while (last.size() > most || (last.size() > 1 && last[1].since < now - KEPT))
        last.pop_front();
}

// Some versions of the source don't tell when the pictures get another size. Asked to begin anew, they do.
GstPadProbeReturn Pictures::look_at_size(GstPad* pad, GstPadProbeInfo* probe, gpointer data)
{
    gsize& strange_size = *static_cast<gsize*>(data);
    GstBuffer* buffer = GST_PAD_PROBE_INFO_BUFFER(probe);
    const std::unique_ptr<GstCaps, Unref> form(gst_pad_get_current_caps(pad));
    GstVideoInfo info;
    const gsize size = gst_buffer_get_size(buffer);
    const bool is_as_told = gst_buffer_get_video_meta(buffer) || !form ||
                            !gst_video_info_from_caps(&info, form.get()) || info.size == size;
    // One that stays strange is taken as it is.
    if (std::exchange(strange_size, is_as_told ? 0 : size) == size || is_as_told)
        return GST_PAD_PROBE_OK;
    gst_pad_mark_reconfigure(pad);
    return GST_PAD_PROBE_DROP;
}

void Pictures::read(const std::stop_token& stop)
{
    constexpr GstClockTime PATIENCE = 50 * GST_MSECOND;
    const auto source = part_named(pipeline, "start");
    const auto sink = part_named(pipeline, "end");
    // There may never be another, so it is kept until it is known which part is wanted.
    std::unique_ptr<GstSample, Unref> newest;
    while (!stop.stop_requested()) {
        if (GstSample* sample = gst_app_sink_try_pull_sample(GST_APP_SINK(sink.get()), PATIENCE))
            newest.reset(sample);
        else if (size() && has_stopped(source.get())) {
            const Owned<GstBus> messages(gst_element_get_bus(pipeline));
            gst_bus_post(messages.get(), gst_message_new_eos(nullptr));
            return;
        }
        GstVideoInfo info;
        // Smaller than it says are those that were on their way when the size changed.
        if (!newest || !gst_video_info_from_caps(&info, gst_sample_get_caps(newest.get())) ||
            gst_buffer_get_size(gst_sample_get_buffer(newest.get())) < info.size) {
            newest.reset();
            continue;
        }
        const std::lock_guard lock(mutex);
        if (!first_size)
            first_size = size_of(info);
        if (part)
            add(std::make_shared<const Picture>(std::exchange(newest, nullptr).get(), *first_size, *part));
    }
}

}
