#pragma once

#include "core/files.h"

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

    // Whether somebody would answer. A program that is about to end doesn't.
    static bool is_answered(const std::filesystem::path& data_folder);
    // False when nobody answers.
    static bool send(const std::filesystem::path& data_folder, const std::string& leave);

private:
    void answer(const std::function<void(std::string)>& show) const;

    const FileHandle folder;
    const FileHandle socket;
    std::thread answering;
};

}
