#include "screen/portal.h"

#include "screen/sharing_failure.h"

#include <gio/gunixfdlist.h>

namespace vellamor::screen
{

namespace
{

using namespace std::chrono_literals;

constexpr auto SERVICE = "org.freedesktop.portal.Desktop";
constexpr auto DESKTOP = "/org/freedesktop/portal/desktop";
constexpr auto SCREEN_CAST = "org.freedesktop.portal.ScreenCast";
constexpr auto NO_FLAGS = G_DBUS_SIGNAL_FLAGS_NONE;

constexpr std::pair<SharedKind, std::uint32_t> KINDS[] = {{SharedKind::SCREEN, 1}, {SharedKind::WINDOW, 2}};
constexpr std::uint32_t HIDDEN_CURSOR = 1;
constexpr std::uint32_t VISIBLE_CURSOR = 2;
constexpr std::uint32_t UNTIL_REVOKED = 2;
constexpr std::uint32_t ALLOWED = 0;
constexpr std::uint32_t REFUSED = 1;

// The options of a call. What it takes is given away.
class Options
{
public:
    Options() { g_variant_builder_init(&builder, G_VARIANT_TYPE_VARDICT); }

    Options& add(const char* name, GVariant* value)
    {
        g_variant_builder_add(&builder, "{sv}", name, value);
        return *this;
    }

    GVariant* end() { return g_variant_builder_end(&builder); }

private:
    GVariantBuilder builder;
};

struct Answer {
    std::string request;
    bool is_due = false;
    std::uint32_t code = 0;
    Owned<GVariant> results;
};

void take_answer(GDBusConnection*, const char*, const char* path, const char*, const char*,
                 GVariant* parameters, gpointer target)
{
    Answer& answer = *static_cast<Answer*>(target);
    if (path != answer.request || !g_variant_is_of_type(parameters, G_VARIANT_TYPE("(ua{sv})")))
        return;
    GVariant* results = nullptr;
    g_variant_get(parameters, "(u@a{sv})", &answer.code, &results);
    answer.results.reset(results);
}

std::optional<std::string> text_of(GVariant* results, const char* name)
{
    const char* text = nullptr;
    return g_variant_lookup(results, name, "&s", &text) ? std::optional<std::string>(text) : std::nullopt;
}

}

Portal::Portal(std::chrono::milliseconds patience) : patience(patience)
{
    GError* failure = nullptr;
    bus.reset(g_bus_get_sync(G_BUS_TYPE_SESSION, nullptr, &failure));
    if (!bus)
        throw SharingFailure(SharingEnd::LOST, Owned<GError>(failure)->message);
    // Else this program would be killed with the bus. What is shared may outlive that.
    g_dbus_connection_set_exit_on_close(bus.get(), FALSE);
}

Owned<GVariant> Portal::call(const char* interface, const char* method, GVariant* arguments,
                             GUnixFDList** files) const
{
    GError* failure = nullptr;
    Owned<GVariant> answer(g_dbus_connection_call_with_unix_fd_list_sync(
        bus.get(), SERVICE, DESKTOP, interface, method, arguments, nullptr, G_DBUS_CALL_FLAGS_NONE,
        static_cast<int>(patience.count()), nullptr, files, nullptr, &failure));
    if (answer)
        return answer;
    const Owned<GError> error(failure);
    const bool is_silent = g_error_matches(failure, G_IO_ERROR, G_IO_ERROR_TIMED_OUT) ||
                           g_error_matches(failure, G_DBUS_ERROR, G_DBUS_ERROR_NO_REPLY);
    throw SharingFailure(is_silent ? SharingEnd::UNANSWERED : SharingEnd::LOST, error->message);
}

std::uint32_t Portal::property(const char* name) const
{
    const auto answer =
        call("org.freedesktop.DBus.Properties", "Get", g_variant_new("(ss)", SCREEN_CAST, name));
    GVariant* value = nullptr;
    g_variant_get(answer.get(), "(v)", &value);
    const Owned<GVariant> owned(value);
    return g_variant_is_of_type(value, G_VARIANT_TYPE_UINT32) ? g_variant_get_uint32(value) : 0;
}

std::vector<SharedKind> Portal::kinds() const
{
    const std::uint32_t available = property("AvailableSourceTypes");
    std::vector<SharedKind> kinds;
    for (const auto& [kind, bit] : KINDS)
        if (available & bit)
            kinds.push_back(kind);
    return kinds;
}

Owned<GVariant> Portal::ask(const char* method, GVariant* arguments, std::chrono::milliseconds patience) const
{
    Answer answer;
    const guint subscription =
        g_dbus_connection_signal_subscribe(bus.get(), SERVICE, "org.freedesktop.portal.Request", "Response",
                                           nullptr, nullptr, NO_FLAGS, &take_answer, &answer, nullptr);
    const guint timer = g_timeout_add(
        static_cast<guint>(patience.count()),
        [](gpointer is_due) -> gboolean {
            *static_cast<bool*>(is_due) = true;
            return G_SOURCE_CONTINUE;
        },
        &answer.is_due);
    const std::shared_ptr<void> end(nullptr, [&](void*) {
        g_dbus_connection_signal_unsubscribe(bus.get(), subscription);
        g_source_remove(timer);
    });
    // Answers are delivered below, however early they come.
    const auto request = call(SCREEN_CAST, method, arguments);
    const char* path = nullptr;
    g_variant_get(request.get(), "(&o)", &path);
    answer.request = path;
    while (!answer.results && !answer.is_due && !has_closed)
        g_main_context_iteration(nullptr, TRUE);
    if (has_closed)
        throw SharingFailure(SharingEnd::STOPPED, method);
    if (!answer.results)
        throw SharingFailure(SharingEnd::UNANSWERED, method);
    if (answer.code != ALLOWED)
        throw SharingFailure(answer.code == REFUSED ? SharingEnd::REFUSED : SharingEnd::LOST, method);
    return std::move(answer.results);
}

Portal::Stream Portal::share(const SharingRequest& wanted)
{
    const auto token = [](const char* text) { return g_variant_new_string(text); };
    const auto created = ask("CreateSession",
                             g_variant_new("(@a{sv})", Options()
                                                           .add("handle_token", token("crear"))
                                                           .add("session_handle_token", token("vellamor"))
                                                           .end()),
                             patience);
    session = text_of(created.get(), "session_handle").value_or("");
    if (!g_variant_is_object_path(session.c_str()))
        throw SharingFailure(SharingEnd::LOST, "CreateSession: " + session);
    g_dbus_connection_signal_subscribe(
        bus.get(), SERVICE, "org.freedesktop.portal.Session", "Closed", session.c_str(), nullptr, NO_FLAGS,
        [](GDBusConnection*, const char*, const char*, const char*, const char*, GVariant*,
           gpointer has_closed) { *static_cast<bool*>(has_closed) = true; },
        &has_closed, nullptr);

    Options sources;
    sources.add("handle_token", token("elegir")).add("persist_mode", g_variant_new_uint32(UNTIL_REVOKED));
    for (const auto& [kind, bit] : KINDS)
        if (kind == wanted.kind)
            sources.add("types", g_variant_new_uint32(bit));
    // One that the desktop can't give would be refused.
    const std::uint32_t cursor = wanted.with_cursor ? VISIBLE_CURSOR : HIDDEN_CURSOR;
    if (property("AvailableCursorModes") & cursor)
        sources.add("cursor_mode", g_variant_new_uint32(cursor));
    if (wanted.restore_token)
        sources.add("restore_token", token(wanted.restore_token->c_str()));
    ask("SelectSources", g_variant_new("(o@a{sv})", session.c_str(), sources.end()), patience);

    const auto started = ask("Start",
                             g_variant_new("(os@a{sv})", session.c_str(), "",
                                           Options().add("handle_token", token("compartir")).end()),
                             std::chrono::seconds(wanted.patience_s));
    const Owned<GVariant> streams(
        g_variant_lookup_value(started.get(), "streams", G_VARIANT_TYPE("a(ua{sv})")));
    if (!streams || g_variant_n_children(streams.get()) == 0)
        throw SharingFailure(SharingEnd::LOST, "Start: no streams");
    std::uint32_t node = 0;
    g_variant_get_child(streams.get(), 0, "(ua{sv})", &node, nullptr);

    GUnixFDList* given = nullptr;
    const auto opened = call(SCREEN_CAST, "OpenPipeWireRemote",
                             g_variant_new("(o@a{sv})", session.c_str(), Options().end()), &given);
    const Owned<GUnixFDList> files(given);
    gint32 index = 0;
    g_variant_get(opened.get(), "(h)", &index);
    if (!files || index < 0 || index >= g_unix_fd_list_get_length(files.get()))
        throw SharingFailure(SharingEnd::LOST, "OpenPipeWireRemote");
    return {.remote = FileHandle::take(g_unix_fd_list_get(files.get(), index, nullptr), "dup"),
            .node = node,
            .restore_token = text_of(started.get(), "restore_token")};
}

}
