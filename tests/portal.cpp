#include "capture/beat_fixture.h"
#include "core/json.h"
#include "core/process/tools.h"
#include "core/temporary_folder.h"
#include "screen/glib.h"

#include <fmt/format.h>
#include <gio/gunixfdlist.h>
#include <gst/gst.h>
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
//     stop                    what is shared is no longer
//     vanish                  the picture's source goes, without a word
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

// Gives a picture only when it changes, as desktops do.
class Screen
{
public:
    Screen()
    {
        pipeline = gst_parse_launch(
            "videotestsrc name=picture is-live=true pattern=solid-color ! "
            "video/x-raw,format=BGRx,width=640,height=360,framerate=1/1 ! pipewiresink mode=provide "
            "stream-properties=\"props,media.class=Video/Source,node.name=pantalla\"",
            nullptr);
        const Owned<GstElement> picture(gst_bin_get_by_name(GST_BIN(pipeline), "picture"));
        const Owned<GstPad> exit(gst_element_get_static_pad(picture.get(), "src"));
        gst_pad_add_probe(exit.get(), GST_PAD_PROBE_TYPE_BUFFER, &paint, nullptr, nullptr);
        gst_element_set_state(pipeline, GST_STATE_PLAYING);
    }

    void vanish() { gst_element_set_state(pipeline, GST_STATE_NULL); }

private:
    static GstPadProbeReturn paint(GstPad*, GstPadProbeInfo* info, gpointer)
    {
        GstBuffer* picture = GST_PAD_PROBE_INFO_BUFFER(info);
        const Deadline beat = capture::next_beat(std::chrono::steady_clock::now());
        std::this_thread::sleep_until(beat);
        gst_buffer_memset(picture, 0, capture::is_bright(beat) ? 200 : 40, gst_buffer_get_size(picture));
        return GST_PAD_PROBE_OK;
    }

    GstElement* pipeline = nullptr;
};

std::uint32_t node_of_screen()
{
    while (true) {
        const auto dump = run_tool({.program = find_tool("pw-dump").value()});
        const Json objects = dump.succeeded() ? parse_json(dump.output) : parse_json("[]");
        for (const Json& object : objects.as_array())
            if (const Json* name = member_at(object, "/info/props/node.name"); name && *name == "pantalla")
                return static_cast<std::uint32_t>(object.at("id").to_number<std::int64_t>());
        std::this_thread::sleep_for(50ms);
    }
}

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
    else if (order == "vanish")
        screen.vanish();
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

    gst_init(nullptr, nullptr);
    Screen screen;
    Portal portal = {.node = node_of_screen()};
    appear(portal);
    say(to_json(std::map<std::string, std::string>{{"DBUS_SESSION_BUS_ADDRESS", address},
                                                   {"XDG_RUNTIME_DIR", folder.path()},
                                                   {"XDG_SESSION_TYPE", "wayland"}}));
    std::thread([] { g_main_loop_run(g_main_loop_new(nullptr, FALSE)); }).detach();
    for (std::string order; std::getline(std::cin, order);)
        obey(order, portal, screen);
    // The folder and what was started go, but nobody waits for GStreamer.
    bus.kill();
    std::error_code ignored;
    std::filesystem::remove_all(folder.path(), ignored);
    std::_Exit(0);
}
