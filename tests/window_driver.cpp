// Drives a program's window from inside, as it is built for users: GTK loads this into a program when the
// variable GTK_MODULES names it. Each line of the program's input is an order and its text in Base64:
//
//     run SCRIPT     calls the text as an asynchronous function's body in the page, and prints its result
//     choose PATH    answers the file dialog that opens next
//     cancel         cancels the dialog that opens next, and says so
//     close          closes the window, as the user does
//     heard          waits for what the program tells screen readers, and gives all of it since the last time
//     press KEYS     presses keys one after another, named as GDK does ("dead_acute a Control+z"), and says
//     so
//     copy TEXT      puts a text onto the clipboard; its first line is its type, such as "text/html"
//     double-click   clicks twice in the page's upper left corner, and says so
//     click X Y      clicks there in the page, and says so
//
// Answers are lines that begin with "driver: ", and "driver: failed: " when the script threw something.
#include <webkit2/webkit2.h>

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <functional>
#include <memory>
#include <sstream>
#include <string>
#include <string_view>
#include <utility>

namespace
{

constexpr unsigned PATIENCE_MS = 5;

// Until the attempt says that it has worked.
void repeat(std::function<bool()> attempt)
{
    if (attempt())
        return;
    g_timeout_add_full(
        G_PRIORITY_DEFAULT, PATIENCE_MS,
        [](gpointer attempt) -> gboolean { return !(*static_cast<std::function<bool()>*>(attempt))(); },
        new std::function(std::move(attempt)),
        [](gpointer attempt) { delete static_cast<std::function<bool()>*>(attempt); });
}

// The last one that was opened.
template <class Widget>
Widget* find_window(GType type)
{
    g_autoptr(GList) windows = gtk_window_list_toplevels();
    for (GList* entry = windows; entry; entry = entry->next)
        if (G_TYPE_CHECK_INSTANCE_TYPE(entry->data, type))
            return static_cast<Widget*>(entry->data);
    return nullptr;
}

WebKitWebView* find_page()
{
    auto* window = find_window<GtkBin>(GTK_TYPE_WINDOW);
    GtkWidget* child = window ? gtk_bin_get_child(window) : nullptr;
    return child && WEBKIT_IS_WEB_VIEW(child) ? WEBKIT_WEB_VIEW(child) : nullptr;
}

void answer(const char* text)
{
    std::printf("driver: %s\n", text);
    std::fflush(stdout);
}

void tell_result(GObject* page, GAsyncResult* result, gpointer)
{
    g_autoptr(GError) error = nullptr;
    g_autoptr(JSCValue) value =
        webkit_web_view_call_async_javascript_function_finish(WEBKIT_WEB_VIEW(page), result, &error);
    g_autofree char* text = value ? jsc_value_to_string(value) : nullptr;
    answer(text ? text : (std::string("failed: ") + error->message).c_str());
}

bool run(const std::string& script)
{
    WebKitWebView* page = find_page();
    if (!page || webkit_web_view_is_loading(page))
        return false;
    webkit_web_view_call_async_javascript_function(page, script.c_str(), -1, nullptr, nullptr, nullptr,
                                                   nullptr, tell_result, nullptr);
    return true;
}

// The dialog looks its folder up in the background and knows the choice only then.
bool choose(const std::string& path)
{
    auto* dialog = find_window<GtkDialog>(GTK_TYPE_FILE_CHOOSER_DIALOG);
    if (!dialog)
        return false;
    g_autofree char* chosen = gtk_file_chooser_get_filename(GTK_FILE_CHOOSER(dialog));
    if (!chosen || path != chosen) {
        gtk_file_chooser_set_filename(GTK_FILE_CHOOSER(dialog), path.c_str());
        return false;
    }
    gtk_dialog_response(dialog, GTK_RESPONSE_ACCEPT);
    return true;
}

bool cancel()
{
    auto* dialog = find_window<GtkDialog>(GTK_TYPE_DIALOG);
    if (!dialog)
        return false;
    gtk_dialog_response(dialog, GTK_RESPONSE_CANCEL);
    answer("cancelled");
    return true;
}

std::string heard;

// Their notifications, which are read aloud as soon as they show.
void listen()
{
    g_type_class_ref(ATK_TYPE_OBJECT);
    g_signal_add_emission_hook(
        g_signal_lookup("state-change", ATK_TYPE_OBJECT), 0,
        [](GSignalInvocationHint*, guint, const GValue* values, gpointer) -> gboolean {
            auto* source = ATK_OBJECT(g_value_get_object(values));
            if (atk_object_get_role(source) == ATK_ROLE_NOTIFICATION)
                heard += std::string(heard.empty() ? "" : " ") + atk_object_get_name(source);
            return TRUE;
        },
        nullptr, nullptr);
}

bool tell_heard()
{
    if (heard.empty())
        return false;
    answer(std::exchange(heard, "").c_str());
    return true;
}

void send_key(GtkWidget* page, guint key, guint modifiers, GdkEventType type)
{
    GdkKeymap* keymap = gdk_keymap_get_for_display(gtk_widget_get_display(page));
    g_autofree GdkKeymapKey* places = nullptr;
    int count = 0;
    gdk_keymap_get_entries_for_keyval(keymap, key, &places, &count);
    g_autoptr(GdkEvent) event = gdk_event_new(type);
    event->key.window = GDK_WINDOW(g_object_ref(gtk_widget_get_window(page)));
    event->key.time = static_cast<guint32>(g_get_monotonic_time() / 1000);
    event->key.keyval = key;
    event->key.state = modifiers;
    event->key.hardware_keycode = count ? static_cast<guint16>(places[0].keycode) : 0;
    gdk_event_set_device(event,
                         gdk_seat_get_keyboard(gdk_display_get_default_seat(gtk_widget_get_display(page))));
    gtk_main_do_event(event);
}

// As fast as a quick typist.
constexpr unsigned BETWEEN_KEYS_MS = 60;

void press(const std::string& keys)
{
    WebKitWebView* page = find_page();
    if (!page)
        return answer("failed: no page");
    gdk_window_focus(gtk_widget_get_window(gtk_widget_get_toplevel(GTK_WIDGET(page))), GDK_CURRENT_TIME);
    gtk_widget_grab_focus(GTK_WIDGET(page));
    auto names = std::make_shared<std::istringstream>(keys);
    g_timeout_add_full(
        G_PRIORITY_DEFAULT, BETWEEN_KEYS_MS,
        [](gpointer names) -> gboolean {
            // Keys that come before the focus would go nowhere.
            if (!gtk_window_has_toplevel_focus(GTK_WINDOW(gtk_widget_get_toplevel(GTK_WIDGET(find_page())))))
                return G_SOURCE_CONTINUE;
            std::string name;
            if (!(**static_cast<std::shared_ptr<std::istringstream>*>(names) >> name)) {
                answer("pressed");
                return G_SOURCE_REMOVE;
            }
            guint modifiers = 0;
            for (const auto& [held, mask] :
                 {std::pair{"Control+", GDK_CONTROL_MASK}, {"Shift+", GDK_SHIFT_MASK}})
                if (name.starts_with(held)) {
                    modifiers |= mask;
                    name.erase(0, std::strlen(held));
                }
            const guint key = gdk_keyval_from_name(name.c_str());
            send_key(GTK_WIDGET(find_page()), key, modifiers, GDK_KEY_PRESS);
            send_key(GTK_WIDGET(find_page()), key, modifiers, GDK_KEY_RELEASE);
            return G_SOURCE_CONTINUE;
        },
        new std::shared_ptr(names),
        [](gpointer names) { delete static_cast<std::shared_ptr<std::istringstream>*>(names); });
}

void click(double x, double y, std::initializer_list<GdkEventType> events)
{
    GtkWidget* page = GTK_WIDGET(find_page());
    GdkSeat* seat = gdk_display_get_default_seat(gtk_widget_get_display(page));
    for (const GdkEventType type : events) {
        g_autoptr(GdkEvent) event = gdk_event_new(type);
        event->button.window = GDK_WINDOW(g_object_ref(gtk_widget_get_window(page)));
        event->button.time = static_cast<guint32>(g_get_monotonic_time() / 1000);
        event->button.x = x;
        event->button.y = y;
        event->button.button = GDK_BUTTON_PRIMARY;
        gdk_event_set_device(event, gdk_seat_get_pointer(seat));
        gtk_main_do_event(event);
    }
    answer("clicked");
}

void copy(const std::string& text)
{
    const std::size_t end = text.find('\n');
    const std::string type = text.substr(0, end);
    GtkTargetEntry target{const_cast<char*>(type.c_str()), 0, 0};
    gtk_clipboard_set_with_data(
        gtk_clipboard_get(GDK_SELECTION_CLIPBOARD), &target, 1,
        [](GtkClipboard*, GtkSelectionData* selection, guint, gpointer text) {
            const auto& contents = *static_cast<std::string*>(text);
            gtk_selection_data_set(selection, gtk_selection_data_get_target(selection), 8,
                                   reinterpret_cast<const guchar*>(contents.data()),
                                   static_cast<int>(contents.size()));
        },
        [](GtkClipboard*, gpointer text) { delete static_cast<std::string*>(text); },
        new std::string(text.substr(end + 1)));
    answer("copied");
}

void obey(const std::string& order, const std::string& text)
{
    if (order == "run")
        repeat([text] { return run(text); });
    else if (order == "choose")
        repeat([text] { return choose(text); });
    else if (order == "cancel")
        repeat(cancel);
    else if (order == "heard")
        repeat(tell_heard);
    else if (order == "press")
        press(text);
    else if (order == "double-click")
        // In the upper left corner. GDK tells of the second press twice.
        click(
            1, 1,
            {GDK_BUTTON_PRESS, GDK_BUTTON_RELEASE, GDK_BUTTON_PRESS, GDK_2BUTTON_PRESS, GDK_BUTTON_RELEASE});
    else if (order == "click") {
        std::istringstream place(text);
        double x = 0;
        double y = 0;
        place >> x >> y;
        click(x, y, {GDK_BUTTON_PRESS, GDK_BUTTON_RELEASE});
    } else if (order == "copy")
        copy(text);
    else if (order == "close")
        gtk_window_close(GTK_WINDOW(gtk_widget_get_toplevel(GTK_WIDGET(find_page()))));
}

gboolean read_order(GIOChannel* input, GIOCondition, gpointer)
{
    g_autofree char* line = nullptr;
    if (g_io_channel_read_line(input, &line, nullptr, nullptr, nullptr) != G_IO_STATUS_NORMAL)
        return G_SOURCE_REMOVE;
    g_auto(GStrv) words = g_strsplit(g_strstrip(line), " ", 2);
    gsize size = 0;
    g_autofree guchar* text = words[1] ? g_base64_decode(words[1], &size) : nullptr;
    obey(words[0], std::string(reinterpret_cast<char*>(text), size));
    return G_SOURCE_CONTINUE;
}

}

extern "C" void gtk_module_init(gint*, gchar***)
{
    // The page's own process would load it too.
    unsetenv("GTK_MODULES");
    listen();
    g_io_add_watch(g_io_channel_unix_new(fileno(stdin)), static_cast<GIOCondition>(G_IO_IN | G_IO_HUP),
                   read_order, nullptr);
}
