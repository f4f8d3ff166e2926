#include "core/fonts.h"

#include "core/svg.h"
#include "core/text.h"

#include <ft2build.h>
#include FT_FREETYPE_H

#include <fcntl.h>
#include <fmt/format.h>
#include <set>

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

// Empty when the font can't be read.
std::string family_of(const std::filesystem::path& font)
{
    FT_Library library = nullptr;
    if (FT_Init_FreeType(&library) != 0)
        return {};
    FT_Face face = nullptr;
    const bool is_known = FT_New_Face(library, font.c_str(), 0, &face) == 0 && face->family_name;
    std::string family = is_known ? face->family_name : "";
    FT_Done_FreeType(library);
    return family;
}

// What the system sets up for its fonts, without these families.
std::string font_settings(const std::set<std::string>& left_out)
{
    const char* own = std::getenv("FONTCONFIG_FILE");
    std::string families;
    for (const std::string& family : left_out)
        families += fmt::format("<pattern><patelt name=\"family\"><string>{}</string></patelt></pattern>",
                                escape_xml(family));
    return fmt::format("<fontconfig><include ignore_missing=\"yes\">{}</include>"
                       "<selectfont><rejectfont>{}</rejectfont></selectfont></fontconfig>",
                       escape_xml(own ? own : "/etc/fonts/fonts.conf"), families);
}

}

std::filesystem::path brand_fonts_folder(const DataPaths& paths)
{
    return paths.root / "marca" / "fuentes";
}

std::vector<std::pair<std::string, std::string>> write_fonts(const DataPaths& paths,
                                                             const std::filesystem::path& folder)
{
    std::filesystem::create_directories(folder);
    for (const FontFile& font : packed_fonts())
        if (is_for_videos(font))
            // Only needed while ffmpeg runs: nobody waits until the storage device has it.
            FileHandle(folder / font.name, O_WRONLY | O_CREAT | O_TRUNC).write(font.contents);
    // A video without one of the brand's fonts is better than none.
    std::error_code ignored;
    std::size_t copied = 0;
    std::set<std::string> families;
    for (std::filesystem::directory_iterator entry(brand_fonts_folder(paths), ignored), end;
         entry != end && copied < MOST_BRAND_FONTS; entry.increment(ignored))
        if (is_font(entry->path()) &&
            std::filesystem::copy_file(entry->path(), folder / entry->path().filename(),
                                       std::filesystem::copy_options::overwrite_existing, ignored)) {
            ++copied;
            families.insert(family_of(entry->path()));
        }
    families.erase("");
    if (families.empty())
        return {};
    const std::filesystem::path settings = std::filesystem::absolute(folder).native() + ".conf";
    FileHandle(settings, O_WRONLY | O_CREAT | O_TRUNC).write(font_settings(families));
    return {{"FONTCONFIG_FILE", settings}};
}

}
