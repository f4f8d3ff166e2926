#include "capture/beat_fixture.h"
#include "core/json.h"
#include "core/process/tools.h"
#include "core/temporary_folder.h"
#include "screen/glib.h"

#include <fmt/format.h>
#include <gio/gunixfdlist.h>
#include <pipewire/pipewire.h>
#include <spa/param/video/format-utils.h>
#include <sys/socket.h>
#include <sys/un.h>

#include <iostream>

using namespace vellamor;
using screen::Owned;

// A desktop whose screen and windows can be shared, for tests on computers that have none. Brings a session
// bus and a PipeWire of its own. Says first by which variables programs find it, and then does what it is
// told line by line:
//
//     refuse, ignore, allow   how it answers from now on when it should share something
//     hang                    answers nothing any more
//     stop                    what is shared is no longer
//     vanish                  the picture's source goes, without a word
//     shrink                  what is shown gets half as wide
//
// Tells each time it asks its user, which it does unless he has allowed the same before. Ends with its input.
namespace
{

using namespace std::chrono_literals;

constexpr auto DESKTOP = "/org/freedesktop/portal/desktop";
constexpr auto INTERFACES = R"(<node>
<interface name="org.freedesktop.portal.ScreenCast">
  <method name="CreateSession"><arg type="a{sv}" direction="in"/><arg type="o" direction="out"/></method>
  <method name="SelectSources"><arg type="o" direction="in"/><arg type="a{sv}" direction="in"/>
    <arg type="o" direction="out"/></method>
  <method name="Start"><arg type="o" direction="in"/><arg type="s" direction="in"/>
    <arg type="a{sv}" direction="in"/><arg type="o" direction="out"/></method>
  <method name="OpenPipeWireRemote"><arg type="o" direction="in"/><arg type="a{sv}" direction="in"/>
    <arg type="h" direction="out"/></method>
  <property name="AvailableSourceTypes" type="u" access="read"/>
  <property name="AvailableCursorModes" type="u" access="read"/>
</interface></node>)";

void say(const std::string& line)
{
    std::cout << line << std::endl;
}

// Gives a picture only when it changes or somebody begins to look, as desktops do.
class Screen
{
public:
    Screen()
    {
        pw_init(nullptr, nullptr);
        loop = pw_thread_loop_new(nullptr, nullptr);
        stream = pw_stream_new_simple(pw_thread_loop_get_loop(loop), "pantalla",
                                      pw_properties_new(PW_KEY_MEDIA_CLASS, "Video/Source", nullptr), &EVENTS,
                                      this);
        offer(&pw_stream_connect);
        pw_thread_loop_start(loop);
        painter = std::jthread([this](const std::stop_token& stop) {
            constexpr auto STEP = 40ms;
            while (!stop.stop_requested()) {
                const auto now = std::chrono::steady_clock::now().time_since_epoch();
                // Several times, since one may get lost on its way.
                if (now % capture::BEAT < 3 * STEP)
                    pictures_due = std::max(pictures_due.load(), 1);
                if (pictures_due > 0) {
                    --pictures_due;
                    const Lock lock(loop);
                    if (stream)
                        pw_stream_trigger_process(stream);
                }
                std::this_thread::sleep_until(Deadline((now / STEP + 1) * STEP));
            }
        });
    }

    // Known once the session's manager has seen it.
    std::uint32_t node()
    {
        while (true) {
            {
                const Lock lock(loop);
                if (const std::uint32_t id = pw_stream_get_node_id(stream); id != SPA_ID_INVALID)
                    return id;
            }
            std::this_thread::sleep_for(20ms);
        }
    }

    void shrink()
    {
        const Lock lock(loop);
        size.width /= 2;
        offer([](pw_stream* stream, auto, auto, auto, const spa_pod** forms, std::uint32_t count) {
            return pw_stream_update_params(stream, forms, count);
        });
    }

    void vanish()
    {
        const Lock lock(loop);
        pw_stream_destroy(std::exchange(stream, nullptr));
    }

private:
    struct Lock {
        explicit Lock(pw_thread_loop* loop) : loop(loop) { pw_thread_loop_lock(loop); }

        ~Lock() { pw_thread_loop_unlock(loop); }

        pw_thread_loop* loop;
    };

    template <class Function>
    void offer(Function function)
    {
        std::array<std::uint8_t, 1024> memory;
        spa_pod_builder builder = {.data = memory.data(), .size = memory.size()};
        const spa_fraction rate = {30, 1};
        const void* form = spa_pod_builder_add_object(
            &builder, SPA_TYPE_OBJECT_Format, SPA_PARAM_EnumFormat, SPA_FORMAT_mediaType,
            SPA_POD_Id(SPA_MEDIA_TYPE_video), SPA_FORMAT_mediaSubtype, SPA_POD_Id(SPA_MEDIA_SUBTYPE_raw),
            SPA_FORMAT_VIDEO_format, SPA_POD_Id(SPA_VIDEO_FORMAT_BGRx), SPA_FORMAT_VIDEO_size,
            SPA_POD_Rectangle(&size), SPA_FORMAT_VIDEO_framerate, SPA_POD_Fraction(&rate));
        const auto* pod = static_cast<const spa_pod*>(form);
        constexpr auto FLAGS =
            static_cast<pw_stream_flags>(PW_STREAM_FLAG_DRIVER | PW_STREAM_FLAG_MAP_BUFFERS);
        function(stream, PW_DIRECTION_OUTPUT, PW_ID_ANY, FLAGS, &pod, 1);
    }

    static void note_viewer(void* data, pw_stream_state, pw_stream_state state, const char*)
    {
        if (state == PW_STREAM_STATE_STREAMING)
            static_cast<Screen*>(data)->pictures_due = 5;
    }

    static void take_form(void* data, std::uint32_t id, const spa_pod* form)
    {
        if (!form || id != SPA_PARAM_Format)
            return;
        Screen& screen = *static_cast<Screen*>(data);
        spa_video_info_raw chosen = {};
        spa_format_video_raw_parse(form, &chosen);
        screen.chosen = chosen.size;
        const int line = static_cast<int>(chosen.size.width) * 4;
        std::array<std::uint8_t, 1024> memory;
        spa_pod_builder builder = {.data = memory.data(), .size = memory.size()};
        const void* buffers = spa_pod_builder_add_object(
            &builder, SPA_TYPE_OBJECT_ParamBuffers, SPA_PARAM_Buffers, SPA_PARAM_BUFFERS_buffers,
            SPA_POD_Int(8), SPA_PARAM_BUFFERS_blocks, SPA_POD_Int(1), SPA_PARAM_BUFFERS_size,
            SPA_POD_Int(line * static_cast<int>(chosen.size.height)), SPA_PARAM_BUFFERS_stride,
            SPA_POD_Int(line));
        const auto* pod = static_cast<const spa_pod*>(buffers);
        pw_stream_update_params(screen.stream, &pod, 1);
    }

    static void paint(void* data)
    {
        const Screen& screen = *static_cast<Screen*>(data);
        pw_buffer* picture = pw_stream_dequeue_buffer(screen.stream);
        if (!picture)
            return;
        spa_data& pixels = picture->buffer->datas[0];
        const std::uint32_t line = screen.chosen.width * 4;
        const std::uint32_t size = line * screen.chosen.height;
        std::memset(pixels.data, capture::is_bright(std::chrono::steady_clock::now()) ? 200 : 40, size);
        pixels.chunk->offset = 0;
        pixels.chunk->size = size;
        pixels.chunk->stride = static_cast<std::int32_t>(line);
        pw_stream_queue_buffer(screen.stream, picture);
    }

    static constexpr pw_stream_events EVENTS = {.version = PW_VERSION_STREAM_EVENTS,
                                                .state_changed = &note_viewer,
                                                .param_changed = &take_form,
                                                .process = &paint};

    spa_rectangle size = {640, 360};
    spa_rectangle chosen = size;
    pw_thread_loop* loop = nullptr;
    pw_stream* stream = nullptr;
    std::atomic<int> pictures_due = 0;
    std::jthread painter;
};

struct Portal {
    GDBusConnection* bus = nullptr;
    std::uint32_t node = 0;
    std::string mood = "allow";
    std::string user;
    std::string session;
    std::string token;
};

void answer(Portal& portal, const std::string& request, std::uint32_t code, GVariant* results)
{
    g_dbus_connection_emit_signal(portal.bus, portal.user.c_str(), request.c_str(),
                                  "org.freedesktop.portal.Request", "Response",
                                  g_variant_new("(u@a{sv})", code, results), nullptr);
}

void open_remote(GDBusMethodInvocation* invocation)
{
    const std::string path = std::string(std::getenv("XDG_RUNTIME_DIR")) + "/pipewire-0";
    sockaddr_un address = {.sun_family = AF_UNIX};
    path.copy(address.sun_path, sizeof(address.sun_path) - 1);
    const int remote = socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
    if (connect(remote, reinterpret_cast<const sockaddr*>(&address), sizeof(address)) != 0)
        std::abort();
    const Owned<GUnixFDList> files(g_unix_fd_list_new_from_array(&remote, 1));
    g_dbus_method_invocation_return_value_with_unix_fd_list(invocation, g_variant_new("(h)", 0), files.get());
}

void start(Portal& portal, const std::string& request)
{
    constexpr auto KEPT = "permiso";
    GVariantBuilder results;
    g_variant_builder_init(&results, G_VARIANT_TYPE_VARDICT);
    if (portal.token != KEPT)
        say("asks");
    if (portal.mood == "ignore")
        return;
    if (portal.mood == "refuse")
        return answer(portal, request, 1, g_variant_builder_end(&results));
    GVariantBuilder streams;
    g_variant_builder_init(&streams, G_VARIANT_TYPE("a(ua{sv})"));
    g_variant_builder_add(&streams, "(ua{sv})", portal.node, nullptr);
    g_variant_builder_add(&results, "{sv}", "streams", g_variant_builder_end(&streams));
    g_variant_builder_add(&results, "{sv}", "restore_token", g_variant_new_string(KEPT));
    answer(portal, request, 0, g_variant_builder_end(&results));
}

void take_call(GDBusConnection*, const char* sender, const char*, const char*, const char* name,
               GVariant* parameters, GDBusMethodInvocation* invocation, gpointer data)
{
    Portal& portal = *static_cast<Portal*>(data);
    const std::string_view method = name;
    if (method == "OpenPipeWireRemote")
        return open_remote(invocation);
    portal.user = sender;
    const Owned<GVariant> options(
        g_variant_get_child_value(parameters, g_variant_n_children(parameters) - 1));
    const std::string request = fmt::format("{}/request/{}", DESKTOP, method);
    g_dbus_method_invocation_return_value(invocation, g_variant_new("(o)", request.c_str()));
    if (method == "Start")
        return start(portal, request);
    GVariantBuilder results;
    g_variant_builder_init(&results, G_VARIANT_TYPE_VARDICT);
    if (method == "CreateSession") {
        portal.session = fmt::format("{}/session/{}", DESKTOP, "vellamor");
        g_variant_builder_add(&results, "{sv}", "session_handle",
                              g_variant_new_string(portal.session.c_str()));
    } else {
        const char* token = "";
        g_variant_lookup(options.get(), "restore_token", "&s", &token);
        portal.token = token;
    }
    answer(portal, request, 0, g_variant_builder_end(&results));
}

GVariant* tell_property(GDBusConnection*, const char*, const char*, const char*, const char*, GError**,
                        gpointer)
{
    return g_variant_new_uint32(3);
}

void appear(Portal& portal)
{
    static constexpr GDBusInterfaceVTable TABLE = {&take_call, &tell_property, nullptr, {}};
    constexpr auto FLAGS = static_cast<GDBusConnectionFlags>(G_DBUS_CONNECTION_FLAGS_AUTHENTICATION_CLIENT |
                                                             G_DBUS_CONNECTION_FLAGS_MESSAGE_BUS_CONNECTION);
    portal.bus = g_dbus_connection_new_for_address_sync(std::getenv("DBUS_SESSION_BUS_ADDRESS"), FLAGS,
                                                        nullptr, nullptr, nullptr);
    static GDBusNodeInfo* const interfaces = g_dbus_node_info_new_for_xml(INTERFACES, nullptr);
    g_dbus_connection_register_object(portal.bus, DESKTOP, interfaces->interfaces[0], &TABLE, &portal,
                                      nullptr, nullptr);
    g_variant_unref(g_dbus_connection_call_sync(portal.bus, "org.freedesktop.DBus", "/org/freedesktop/DBus",
                                                "org.freedesktop.DBus", "RequestName",
                                                g_variant_new("(su)", "org.freedesktop.portal.Desktop", 0),
                                                nullptr, G_DBUS_CALL_FLAGS_NONE, -1, nullptr, nullptr));
}

void obey(const std::string& order, Portal& portal, Screen& screen)
{
    if (order == "stop")
        g_dbus_connection_emit_signal(portal.bus, portal.user.c_str(), portal.session.c_str(),
                                      "org.freedesktop.portal.Session", "Closed",
                                      g_variant_new("(a{sv})", nullptr), nullptr);
    else if (order == "hang")
        g_main_context_invoke(
            nullptr,
            [](gpointer) -> gboolean {
                while (true)
                    pause();
            },
            nullptr);
    else if (order == "vanish")
        screen.vanish();
    else if (order == "shrink")
        screen.shrink();
    else
        portal.mood = order;
}

}

int main()
{
    const TemporaryFolder folder;
    for (const char* name : {"XDG_RUNTIME_DIR", "XDG_STATE_HOME", "XDG_CONFIG_HOME"})
        setenv(name, folder.path().c_str(), 1);
    ChildProcess bus({.program = find_tool("dbus-daemon").value(),
                      .arguments = {"--session", "--nofork", "--print-address"},
                      .gives_output = true});
    const std::string address = bus.read_line().value();
    setenv("DBUS_SESSION_BUS_ADDRESS", address.c_str(), 1);
    const ChildProcess pipewire({.program = find_tool("pipewire").value()});
    while (!std::filesystem::exists(folder.path() / "pipewire-0"))
        std::this_thread::sleep_for(20ms);
    const ChildProcess links({.program = find_tool("wireplumber").value()});

    Screen screen;
    Portal portal = {.node = screen.node()};
    appear(portal);
    say(to_json(std::map<std::string, std::string>{{"DBUS_SESSION_BUS_ADDRESS", address},
                                                   {"XDG_RUNTIME_DIR", folder.path()},
                                                   {"XDG_SESSION_TYPE", "wayland"}}));
    std::thread([] { g_main_loop_run(g_main_loop_new(nullptr, FALSE)); }).detach();
    for (std::string order; std::getline(std::cin, order);)
        obey(order, portal, screen);
    // The folder and what was started go, but nobody waits for threads.
    bus.kill();
    std::error_code ignored;
    std::filesystem::remove_all(folder.path(), ignored);
    std::_Exit(0);
}
