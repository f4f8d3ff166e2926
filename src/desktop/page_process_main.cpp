// Runs within the process that shows the page, into which the engine loads it, and lets films play there.
//
// Without a graphics card the engine paints films itself: each picture of a film waits until the page's main
// thread has drawn it. When that thread stops a film, jumps in it or changes its speed in just that moment,
// both wait for each other, and the window stands still for good. Here somebody notices and lets the picture
// go.
//
// The engine takes each film for one that comes from afar. When its supply is low for a moment, it stops the
// film until there is more; and if there is more before the film has come to a stop, it never goes on. Films
// of this machine are always there, so no supply is ever called low, and whatever has stopped hears that it
// is full.
#include <gst/audio/audio.h>
#include <gst/gst.h>
#include <webkit2/webkit-web-extension.h>

#include <algorithm>
#include <unistd.h>

#include <atomic>
#include <chrono>
#include <mutex>
#include <string_view>
#include <thread>
#include <utility>
#include <vector>

namespace
{

using Clock = std::chrono::steady_clock;

constexpr std::chrono::milliseconds BETWEEN_LOOKS(50);
// A thread that is only busy loses a picture of a film, which nobody would have seen in time.
constexpr std::chrono::milliseconds LONGEST_WAIT(250);

// What gives the engine the pictures of each film.
class Films
{
public:
    // Their kind is known once the first film was opened.
    void find()
    {
        const GType kind = g_type_from_name("WebKitVideoSink");
        const guint signal = kind ? g_signal_lookup("repaint-requested", kind) : 0;
        if (signal && !std::exchange(is_found, true))
            g_signal_add_emission_hook(signal, 0, note, this, nullptr);
    }

    void let_pictures_go()
    {
        std::vector<GObject*> waiting;
        {
            const std::lock_guard lock(mutex);
            for (GObject* film : films)
                waiting.push_back(G_OBJECT(g_object_ref(film)));
        }
        for (GObject* film : waiting) {
            g_signal_emit_by_name(film, "repaint-cancelled");
            g_object_unref(film);
        }
    }

private:
    static gboolean note(GSignalInvocationHint*, guint, const GValue* values, gpointer data)
    {
        auto* self = static_cast<Films*>(data);
        auto* film = static_cast<GObject*>(g_value_get_object(values));
        const std::lock_guard lock(self->mutex);
        if (std::ranges::find(self->films, film) == self->films.end()) {
            self->films.push_back(film);
            g_object_weak_ref(film, forget, self);
        }
        return TRUE;
    }

    static void forget(gpointer data, GObject* film)
    {
        auto* self = static_cast<Films*>(data);
        const std::lock_guard lock(self->mutex);
        std::erase(self->films, film);
    }

    std::mutex mutex;
    std::vector<GObject*> films;
    bool is_found = false;
};

// Films go by how much of their sound was played. The sound system's library counts the time, too, for which
// a film was open before it began, and sometimes tells nonsense when a sound begins again. As it never goes
// back from there, the film would stand still as long, or for good. Here the time is believed only when it
// can be true.
class SoundClock
{
public:
    static void mend(GstAudioBaseSink* sound)
    {
        GstAudioClock* clock = GST_AUDIO_CLOCK_CAST(sound->provided_clock);
        if (!clock || clock->destroy_notify)
            return;
        clock->user_data = new SoundClock(sound, clock->func, clock->user_data);
        clock->destroy_notify = [](gpointer mended) { delete static_cast<SoundClock*>(mended); };
        clock->func = [](GstClock* clock, gpointer mended) {
            return static_cast<SoundClock*>(mended)->time(clock);
        };
    }

private:
    SoundClock(GstAudioBaseSink* sound, GstAudioClockGetTimeFunc ask, gpointer asked)
        : sound(sound), ask(ask), asked(asked)
    {
    }

    GstClockTime time(GstClock* clock)
    {
        // Further away, it is nonsense. Nearer, it is met slowly, so that nothing stands still or jumps.
        constexpr std::chrono::milliseconds CREDIBLE(400);
        constexpr int SLOWLY = 10;
        const std::chrono::nanoseconds heard(ask(clock, asked));
        const std::lock_guard lock(mutex);
        const auto now = Clock::now();
        const GstAudioRingBuffer* sounds = sound->ringbuffer;
        const bool does_play =
            sounds && g_atomic_int_get(&sounds->state) == GST_AUDIO_RING_BUFFER_STATE_STARTED;
        if (does_play && did_play) {
            const std::chrono::nanoseconds passed = now - told;
            played += passed;
            if (const auto error = heard - played; std::chrono::abs(error) < CREDIBLE)
                played += std::clamp(error, -passed / SLOWLY, passed / SLOWLY);
        }
        did_play = does_play;
        told = now;
        return static_cast<GstClockTime>(played.count());
    }

    GstAudioBaseSink* const sound;
    const GstAudioClockGetTimeFunc ask;
    const gpointer asked;
    std::mutex mutex;
    std::chrono::nanoseconds played{0};
    bool did_play = false;
    Clock::time_point told = Clock::now();
};

// The engine sets the level itself once it knows of the supply. At zero, GStreamer would divide by it.
void call_full(GObject* supply)
{
    constexpr double NEARLY_NOTHING = 0.0001;
    double level = 0;
    g_object_get(supply, "high-watermark", &level, nullptr);
    if (level > NEARLY_NOTHING)
        g_object_set(supply, "low-watermark", 0.0, "high-watermark", NEARLY_NOTHING, nullptr);
}

void tell_full(GstBus*, GstMessage* stopped)
{
    GstObject* film = GST_MESSAGE_SRC(stopped);
    gst_element_post_message(GST_ELEMENT(film), gst_message_new_buffering(film, 100));
}

gboolean note_part(GSignalInvocationHint*, guint, const GValue* values, gpointer)
{
    auto* part = static_cast<GstObject*>(g_value_get_object(values + 1));
    if (GST_IS_AUDIO_BASE_SINK(part))
        SoundClock::mend(GST_AUDIO_BASE_SINK(part));
    if (std::string_view(G_OBJECT_TYPE_NAME(part)) != "GstQueue2")
        return TRUE;
    call_full(G_OBJECT(part));
    g_signal_connect(part, "notify::high-watermark", G_CALLBACK(call_full), nullptr);
    GstObject* film = part;
    while (GST_OBJECT_PARENT(film))
        film = GST_OBJECT_PARENT(film);
    if (GST_IS_PIPELINE(film)) {
        g_autoptr(GstBus) bus = gst_pipeline_get_bus(GST_PIPELINE(film));
        g_signal_connect(bus, "message::async-done", G_CALLBACK(tell_full), nullptr);
    }
    return TRUE;
}

void keep_supplied()
{
    gst_init(nullptr, nullptr);
    // Only a kind that is in use has its signals.
    g_type_class_ref(GST_TYPE_BIN);
    g_signal_add_emission_hook(g_signal_lookup("element-added", GST_TYPE_BIN), 0, note_part, nullptr,
                               nullptr);
}

std::atomic<bool> has_answered = true;

[[noreturn]] void watch()
{
    keep_supplied();
    Films films;
    Clock::time_point asked;
    const pid_t program = getppid();
    while (true) {
        std::this_thread::sleep_for(BETWEEN_LOOKS);
        // A page that is busy hears of no end.
        if (getppid() != program)
            _exit(0);
        films.find();
        if (has_answered.exchange(false)) {
            asked = Clock::now();
            const auto answer = [](gpointer) -> gboolean {
                has_answered = true;
                return G_SOURCE_REMOVE;
            };
            g_idle_add_full(G_PRIORITY_HIGH, answer, nullptr, nullptr);
        } else if (Clock::now() - asked > LONGEST_WAIT) {
            films.let_pictures_go();
        }
    }
}

}

extern "C" G_MODULE_EXPORT void webkit_web_extension_initialize(WebKitWebExtension*)
{
    std::thread(watch).detach();
}
