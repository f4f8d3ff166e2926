#include "desktop/input_order.h"

#include <fmt/format.h>

namespace vellamor::desktop
{

namespace
{

// So far may a busy page be behind with what was typed.
constexpr gint64 LONGEST_DELAY_US = 10 * G_USEC_PER_SEC;

constexpr const char* WAIT_FOR_KEYS = "await Promise.race([vellamor.typed(), vellamor.quiet()]);";

constexpr guint END_OF_TYPING = GDK_KEY_F20;

bool is_key(const GdkEvent* event)
{
    return event->type == GDK_KEY_PRESS || event->type == GDK_KEY_RELEASE;
}

// The second press of a double click comes twice: as any press, and as what it is. The view leaves out the
// first of them, for which it looks at what GDK has in store. There it finds nothing of what waited here, and
// would count three clicks.
bool comes_once_more(const std::deque<GdkEvent*>& events)
{
    return events.size() > 1 && events[0]->type == GDK_BUTTON_PRESS &&
           (events[1]->type == GDK_2BUTTON_PRESS || events[1]->type == GDK_3BUTTON_PRESS);
}

}

void end_typing(WebKitWebView* page)
{
    // An accent that waits for its letter would take the key for itself, and the page would wait for it in
    // vain, now and after each click that follows.
    webkit_input_method_context_reset(webkit_web_view_get_input_method_context(page));
    GtkWidget* widget = GTK_WIDGET(page);
    GdkSeat* seat = gdk_display_get_default_seat(gtk_widget_get_display(widget));
    g_autoptr(GdkEvent) key = gdk_event_new(GDK_KEY_PRESS);
    key->key.window = GDK_WINDOW(g_object_ref(gtk_widget_get_window(widget)));
    key->key.keyval = END_OF_TYPING;
    gdk_event_set_device(key, gdk_seat_get_keyboard(seat));
    gtk_widget_event(widget, key);
}

InputOrder::~InputOrder()
{
    for (GdkEvent* event : held)
        gdk_event_free(event);
}

void InputOrder::watch(WebKitWebView* view)
{
    page = view;
    for (const char* signal : {"key-press-event", "key-release-event", "button-press-event",
                               "button-release-event", "motion-notify-event"})
        g_signal_connect(view, signal, G_CALLBACK(receive), this);
}

gboolean InputOrder::receive(GtkWidget*, GdkEvent* event, InputOrder* order)
{
    if (order->is_handing_on || (is_key(event) && event->key.keyval == END_OF_TYPING))
        return FALSE;
    // A key that the page had no use for comes by once more, for the window.
    if (is_key(event) && event->key.time <= order->click_time)
        return FALSE;
    if (!order->is_waiting) {
        const gint64 now = g_get_monotonic_time();
        if (event->type == GDK_BUTTON_PRESS && now - order->last_key_us <= LONGEST_DELAY_US) {
            order->wait_for_keys(event);
        } else if (event->type == GDK_KEY_PRESS && order->is_click_on_way) {
            order->wait_for_click();
        } else {
            order->note(event);
            return FALSE;
        }
    }
    order->held.push_back(gdk_event_copy(event));
    return TRUE;
}

void InputOrder::wait_for_keys(const GdkEvent* click)
{
    is_waiting = true;
    click_time = click->button.time;
    end_typing(page);
    ask_page(WAIT_FOR_KEYS);
}

// A click that the page never hears of, such as one on a button that is off, holds up the letters for no
// longer.
void InputOrder::wait_for_click()
{
    is_waiting = true;
    is_click_on_way = false;
    const double zoom = webkit_web_view_get_zoom_level(page);
    ask_page(
        fmt::format(
            "await Promise.race([vellamor.clicked({}, {}), new Promise((goOn) => setTimeout(goOn, 500))]);",
            click_x / zoom, click_y / zoom)
            .c_str());
}

// Goes on once it has answered.
void InputOrder::ask_page(const char* script)
{
    const auto go_on = [](GObject* view, GAsyncResult* result, gpointer order) {
        g_autoptr(JSCValue) answer =
            webkit_web_view_call_async_javascript_function_finish(WEBKIT_WEB_VIEW(view), result, nullptr);
        static_cast<InputOrder*>(order)->hand_on();
    };
    webkit_web_view_call_async_javascript_function(page, script, -1, nullptr, nullptr, nullptr, nullptr,
                                                   go_on, this);
}

void InputOrder::note(const GdkEvent* event)
{
    if (event->type == GDK_KEY_PRESS) {
        last_key_us = g_get_monotonic_time();
    } else if (event->type == GDK_BUTTON_PRESS) {
        click_time = event->button.time;
        click_x = event->button.x;
        click_y = event->button.y;
        is_click_on_way = true;
    }
}

void InputOrder::hand_on()
{
    is_waiting = false;
    for (bool has_keys = false; !held.empty(); held.pop_front()) {
        GdkEvent* next = held.front();
        if (has_keys && next->type == GDK_BUTTON_PRESS)
            return wait_for_keys(next);
        if (is_click_on_way && next->type == GDK_KEY_PRESS)
            return wait_for_click();
        has_keys |= is_key(next);
        note(next);
        is_handing_on = true;
        if (!comes_once_more(held))
            gtk_widget_event(GTK_WIDGET(page), next);
        is_handing_on = false;
        gdk_event_free(next);
    }
}

}
