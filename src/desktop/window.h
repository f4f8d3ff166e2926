#pragma once

#include "app/dialog_methods.h"
#include "core/error.h"

#include <memory>

namespace vellamor::desktop
{

// The program's window, which shows the page. It is all that the program asks of the user's desktop, and
// names nothing of it: another desktop gets another implementation of this class.
class Window
{
public:
    // May be given from any thread.
    using Answer = std::function<void(std::string)>;

    struct Handlers {
        // Called with each request of the page. Neither of the two may keep the window waiting.
        std::function<void(std::string request, Answer answer)> on_request;
        // Called whenever the user, or the system, wants the window closed. It stays until close is called.
        std::function<void()> on_close_wanted;
    };

    // Prepares the page without showing anything yet.
    Window();
    ~Window();

    // Shows the window and returns once it is closed. Belongs on the program's first thread, like the
    // constructor; the rest may be called from any.
    void run(Handlers handlers);
    // The page saves first what it has not saved yet.
    void close();
    // The page receives the event's JSON as it stands.
    void send_event(std::string event);
    // Brings the window to the front. The desktop may want to see its leave for that.
    void show(std::string leave);
    // To the clipboard.
    void copy(std::string text);
    // Waits for the user.
    std::optional<std::filesystem::path> choose(const app::FileChoice& choice);

private:
    struct Parts;
    const std::unique_ptr<Parts> parts;
};

// In the desktop's file manager. Says whether there is one.
bool show_in_folder(const std::filesystem::path& file);

// Tells the user why there will be no window, and waits until he has read it. Without a screen it returns at
// once.
void show_failure(const AppError& cause);

}
