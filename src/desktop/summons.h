#pragma once

#include "core/files.h"

#include <atomic>
#include <functional>
#include <thread>

namespace vellamor::desktop
{

// Lets a program that is started while another has its data folder open bring that one's window to the front.
// What is handed over is what the desktop gave the new program as leave to do so, which may be empty.
class Summons
{
public:
    // Called on a thread of its own.
    Summons(const std::filesystem::path& data_folder, std::function<void(std::string leave)> show);
    ~Summons();

    // From now on it shows no window any more.
    void end() { is_ending = true; }

    // Whether a program that works on the folder is about to end.
    static bool is_about_to_end(const std::filesystem::path& data_folder);
    // False when nobody answers.
    static bool send(const std::filesystem::path& data_folder, const std::string& leave);

private:
    void answer(const std::function<void(std::string)>& show) const;

    const FileHandle folder;
    const FileHandle socket;
    std::atomic<bool> is_ending = false;
    std::thread answering;
};

}
