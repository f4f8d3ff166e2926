#pragma once

#include "app/backend.h"
#include "desktop/summons.h"
#include "desktop/window.h"

namespace vellamor::desktop
{

// The time until there is a window. If it takes long, a small one tells what is done, and if there is no room
// on the disk, what is needed: the start goes on by itself then. Another start meanwhile brings it to the
// front.
class Starting
{
public:
    explicit Starting(const std::filesystem::path& data_folder);
    ~Starting();

    // Fails as the backend does. Nothing when the user has had enough of waiting for room.
    std::unique_ptr<app::Backend> open_backend();
    // From now on, another start brings this one to the front.
    void show_instead(Window& window);
    // The program ends: who starts it now waits, and gets a window of his own.
    void stop_answering();

private:
    struct Parts;
    const std::unique_ptr<Parts> parts;
};

}
