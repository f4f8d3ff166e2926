#pragma once

#include "core/files.h"
#include "core/time.h"
#include "domain/records/shared_screen.h"

#include <gst/gst.h>

#include <deque>
#include <memory>
#include <mutex>
#include <thread>

namespace vellamor::screen
{

// GStreamer's own way into PipeWire, a package of its own, which not everybody has.
bool has_reader();

struct Size {
    std::uint32_t width = 0;
    std::uint32_t height = 0;

    bool operator==(const Size&) const = default;
};

// A part of what is shared. Once that has another size than in the beginning, as a window may, it is fitted
// into the first one.
class Picture
{
public:
    Picture(GstSample* sample, const Size& size, const SharedPart& part);
    ~Picture();
    Picture(const Picture&) = delete;
    Picture& operator=(const Picture&) = delete;

    // As encoders want it: the brightness of each pixel, then both colours of every four. It is made when
    // somebody first asks for it, since many pictures are followed by the next before that.
    const std::string& bytes() const;

private:
    std::string convert() const;

    GstSample* const sample;
    const Size size;
    const SharedPart part;
    mutable std::once_flag is_converted;
    mutable std::string converted;
};

// For so long a picture is kept that was followed by others, unless they are very large.
inline constexpr std::chrono::milliseconds KEPT{400};

// The last pictures of a stream.
class Pictures
{
public:
    Pictures(const FileHandle& remote, std::uint32_t node);
    ~Pictures();
    Pictures(const Pictures&) = delete;
    Pictures& operator=(const Pictures&) = delete;

    // Nothing before the first picture.
    std::optional<Size> size() const;
    void choose(const SharedPart& wanted);
    // What was shown at that moment. Null before the part was chosen.
    std::shared_ptr<const Picture> at(Deadline moment) const;

    // Why no more pictures come, if so. Known once the main context has run.
    const std::optional<std::string>& failure() const { return end; }

private:
    static GstPadProbeReturn look_at_size(GstPad* pad, GstPadProbeInfo* info, gpointer strange_size);
    void read(const std::stop_token& stop);
    void add(std::shared_ptr<const Picture> picture);

    GstElement* pipeline = nullptr;
    guint watch = 0;
    gsize strange_size = 0;
    std::optional<std::string> end;

    mutable std::mutex mutex;
    std::optional<Size> first_size;
    std::optional<SharedPart> part;

    struct Shown {
        Deadline since;
        std::shared_ptr<const Picture> picture;
    };

    std::deque<Shown> last;
    std::jthread reader;
};

}
