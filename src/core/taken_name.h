#pragma once

#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

namespace vellamor
{

// A name for new files that belong together. It was free with each of the endings, and nobody else in this
// program gets it until its owner goes: what is made under it may take hours.
//
//     const TakenName name(folder, "Tos", " [9x16]", {".mp4", ".srt"});
//     name.file(".mp4")  // "Tos [9x16].mp4", or "Tos [9x16] (2).mp4" where there was one of the two
//
// A title that is too long for a file system loses its end, never the mark. Makes the folder.
class TakenName
{
public:
    TakenName(const std::filesystem::path& folder, std::string_view title, std::string_view mark,
              const std::vector<std::string_view>& endings);
    ~TakenName();
    TakenName(const TakenName&) = delete;
    TakenName& operator=(const TakenName&) = delete;

    std::filesystem::path file(std::string_view ending) const;
    // Where the file may grow until it is whole.
    std::filesystem::path hidden_file(std::string_view ending) const;

private:
    bool take(const std::vector<std::string_view>& endings);
    void give_back();

    const std::filesystem::path folder;
    std::string stem;
    std::vector<std::filesystem::path> taken;
};

// A new name should survive a power cut too.
void flush_name(const std::filesystem::path& path);

// Gives a finished file its name, and returns once both are on the storage device. Says whether the name was
// free: what has it stays.
bool put_in_place_if_free(const std::filesystem::path& finished, const std::filesystem::path& place);

// Those that a program left behind that was killed. Only to be called while nobody makes files there.
void remove_hidden_files(const std::filesystem::path& folder);

}
