#include "core/fonts.h"

#include "core/text.h"

#include <fcntl.h>

namespace vellamor
{

namespace
{

constexpr std::size_t MOST_BRAND_FONTS = 64;

bool is_font(const std::filesystem::path& file)
{
    const std::string ending = text::lower(file.extension().native());
    return ending == ".ttf" || ending == ".otf";
}

// A video has regular and bold texts only.
bool is_for_videos(const FontFile& font)
{
    return font.weight == 400 || font.weight == 700;
}

}

std::filesystem::path brand_fonts_folder(const DataPaths& paths)
{
    return paths.root / "marca" / "fuentes";
}

void write_fonts(const DataPaths& paths, const std::filesystem::path& folder)
{
    std::filesystem::create_directories(folder);
    for (const FontFile& font : packed_fonts())
        if (is_for_videos(font))
            // Only needed while ffmpeg runs: nobody waits until the storage device has it.
            FileHandle(folder / font.name, O_WRONLY | O_CREAT | O_TRUNC).write(font.contents);
    // A video without one of the brand's fonts is better than none.
    std::error_code ignored;
    std::size_t copied = 0;
    for (std::filesystem::directory_iterator entry(brand_fonts_folder(paths), ignored), end;
         entry != end && copied < MOST_BRAND_FONTS; entry.increment(ignored))
        if (is_font(entry->path()) &&
            std::filesystem::copy_file(entry->path(), folder / entry->path().filename(),
                                       std::filesystem::copy_options::overwrite_existing, ignored))
            ++copied;
}

}
