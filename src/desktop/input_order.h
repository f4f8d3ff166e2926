#pragma once

#include <webkit2/webkit2.h>

#include <deque>

namespace vellamor::desktop
{

// The view hands a key on only once the page is done with the last one, and a click overtakes them all: on a
// busy machine the last letters that were typed would be lost, or work as shortcuts in the view that the
// click leads to. This lets the page get keys and clicks in the order in which they came.
class InputOrder
{
public:
    ~InputOrder();

    void watch(WebKitWebView* page);

private:
    static gboolean receive(GtkWidget* page, GdkEvent* event, InputOrder* order);
    void wait_for_keys(const GdkEvent* click);
    void hand_on();

    WebKitWebView* page = nullptr;
    gint64 last_key_us = 0;
    bool is_waiting = false;
    // Of the first click that waits.
    guint32 click_time = 0;
    bool is_handing_on = false;
    std::deque<GdkEvent*> held;
};

// Presses a key behind all others, which nobody else presses. The page's `vellamor.typed()` waits for it.
void end_typing(WebKitWebView* page);

}
