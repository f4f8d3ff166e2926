#pragma once

#include <webkit2/webkit2.h>

#include <deque>

namespace vellamor::desktop
{

// The view hands a key on only once the page is done with the last one, and a click overtakes them all: on a
// busy machine the last letters that were typed would be lost, or work as shortcuts in the view that the
// click leads to. And a click waits for the page too, but not for the same: the first letters for a field
// that was just clicked would stand in the one before. This lets the page get keys and clicks in the order in
// which they came.
class InputOrder
{
public:
    ~InputOrder();

    void watch(WebKitWebView* page);

private:
    static gboolean receive(GtkWidget* page, GdkEvent* event, InputOrder* order);
    void wait_for_keys(const GdkEvent* click);
    void wait_for_click();
    void ask_page(const char* script);
    void note(const GdkEvent* event);
    void hand_on();

    WebKitWebView* page = nullptr;
    gint64 last_key_us = 0;
    bool is_waiting = false;
    // Of the last click that was handed on, or the first one that waits.
    guint32 click_time = 0;
    double click_x = 0;
    double click_y = 0;
    // The page may not have got it yet.
    bool is_click_on_way = false;
    bool is_handing_on = false;
    std::deque<GdkEvent*> held;
};

// Presses a key behind all others, which nobody else presses. The page's `vellamor.typed()` waits for it.
void end_typing(WebKitWebView* page);

}
