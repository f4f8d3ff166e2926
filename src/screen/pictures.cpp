#include "screen/pictures.h"

#include "screen/glib.h"
#include "screen/sharing_failure.h"

#include <fmt/format.h>
#include <gst/app/gstappsink.h>

namespace vellamor::screen
{

namespace
{

constexpr std::string_view FORM = "video/x-raw,format={BGRx,BGRA}";
constexpr std::size_t BYTES_PER_PIXEL = 4;

struct Unref {
    void operator()(GstSample* sample) const { gst_sample_unref(sample); }

    void operator()(GstCaps* form) const { gst_caps_unref(form); }

    void operator()(GstMessage* message) const { gst_message_unref(message); }
};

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

Picture::Picture(GstSample* sample, const SharedPart& part)
{
    GstVideoInfo info;
    if (!gst_video_info_from_caps(&info, gst_sample_get_caps(sample)) ||
        !gst_video_frame_map(&frame, &info, gst_sample_get_buffer(sample), GST_MAP_READ) ||
        part.x + part.width > static_cast<std::uint32_t>(info.width) ||
        part.y + part.height > static_cast<std::uint32_t>(info.height))
        return;
    const std::size_t stride = GST_VIDEO_FRAME_PLANE_STRIDE(&frame, 0);
    const std::size_t line = part.width * BYTES_PER_PIXEL;
    const auto* first = static_cast<const char*>(GST_VIDEO_FRAME_PLANE_DATA(&frame, 0)) + stride * part.y +
                        part.x * BYTES_PER_PIXEL;
    if (stride != line) {
        for (std::uint32_t row = 0; row < part.height; ++row)
            joined.append(first + stride * row, line);
        first = joined.data();
    }
    pixels = {first, line * part.height};
}

Picture::~Picture()
{
    if (frame.buffer)
        gst_video_frame_unmap(&frame);
}

Pictures::Pictures(const FileHandle& remote, std::uint32_t node)
{
    // Whoever shares gives a picture only when something has changed, so nothing here may wait for the next.
    // When what is shared has gone, PipeWire would go on with another source, such as the camera. A picture
    // that was not copied would lose its memory when the size changes.
    const std::string description =
        fmt::format("pipewiresrc name=start fd={} path={} always-copy=true "
                    "stream-properties=\"props,node.dont-reconnect=true\" ! "
                    "videoconvert ! videoscale add-borders=true ! "
                    "capsfilter name=form caps={} ! appsink name=end sync=false max-buffers=1 drop=true",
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

std::optional<Pictures::Size> Pictures::size() const
{
    const std::lock_guard lock(mutex);
    return first_size;
}

void Pictures::choose(const SharedPart& wanted)
{
    const std::lock_guard lock(mutex);
    part = wanted;
}

std::shared_ptr<const Picture> Pictures::newest() const
{
    const std::lock_guard lock(mutex);
    return picture;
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
        if (newest && !size()) {
            GstVideoInfo info;
            gst_video_info_from_caps(&info, gst_sample_get_caps(newest.get()));
            const Size size = {static_cast<std::uint32_t>(info.width),
                               static_cast<std::uint32_t>(info.height)};
            keep_size(size);
            const std::lock_guard lock(mutex);
            first_size = size;
        }
        const std::lock_guard lock(mutex);
        if (newest && part)
            if (auto next = std::make_shared<const Picture>(std::exchange(newest, nullptr).get(), *part);
                !next->bytes().empty())
                picture = std::move(next);
    }
}

void Pictures::keep_size(const Size& size) const
{
    const std::string form = fmt::format("{},width={},height={}", FORM, size.width, size.height);
    const std::unique_ptr<GstCaps, Unref> wanted(gst_caps_from_string(form.c_str()));
    g_object_set(part_named(pipeline, "form").get(), "caps", wanted.get(), nullptr);
}

}
