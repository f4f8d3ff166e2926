/*
 * Turns a Range header and a file size into positions of bytes, and the extension of a path into a
 * content type. The header is cut at its first hyphen, each side is read as a number, and the
 * result is trimmed to the file, so a caller gets a range that lies wholly inside it or nothing.
 * Neither function opens the file or keeps any state.
 */
#include "core/server/http_replies.h"

#include "core/text.h"

#include <algorithm>
#include <charconv>

namespace vellamor
{

namespace
{

std::optional<std::uint64_t> parse_position(std::string_view text)
{
    if (text.starts_with('+'))
        text.remove_prefix(1);
    std::uint64_t number = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    // from_chars stops at the first character that is no digit and reports a number too large for
    // 64 bits. Asking for the end of the text as well refuses "1,5-6", which is what follows the
    // first hyphen of two ranges.
    return error == std::errc() && end == text.data() + text.size() ? std::optional(number) : std::nullopt;
}

}

std::optional<ByteRange> parse_range(std::string_view header, std::uint64_t file_size)
{
    constexpr std::string_view unit = "bytes=";
    const std::size_t hyphen = header.find('-');
    if (!header.starts_with(unit) || hyphen == header.npos || file_size == 0)
        return std::nullopt;
    const std::string_view start = header.substr(unit.size(), hyphen - unit.size());
    const std::string_view end = header.substr(hyphen + 1);
    const auto first = parse_position(start);
    const auto last = parse_position(end);
    if ((!first && !start.empty()) || (!last && !end.empty()))
        return std::nullopt;

    if (!first) {
        if (!last || *last == 0)
            return std::nullopt;
        // The last bytes of the file: 100 of 1000 gives 900 to 999, and 2000 of 1000 gives all of
        // it.
        return ByteRange{file_size - std::min(*last, file_size), file_size - 1};
    }
    // A start past the end stays above the trimmed last, as 1000 above 999, and is refused below.
    const ByteRange range = {*first, std::min(last.value_or(file_size - 1), file_size - 1)};
    return range.first <= range.last ? std::optional(range) : std::nullopt;
}

std::string_view content_type_for(const std::filesystem::path& path)
{
    static constexpr std::pair<std::string_view, std::string_view> types[] = {
        {".mp4", "video/mp4"},
        {".m4v", "video/mp4"},
        {".webm", "video/webm"},
        {".mkv", "video/x-matroska"},
        {".mka", "audio/x-matroska"},
        {".wav", "audio/wav"},
        {".m4a", "audio/mp4"},
        {".mp3", "audio/mpeg"},
        {".ogg", "audio/ogg"},
        {".opus", "audio/ogg"},
        {".png", "image/png"},
        {".jpg", "image/jpeg"},
        {".jpeg", "image/jpeg"},
        {".webp", "image/webp"},
        {".svg", "image/svg+xml"},
        {".vtt", "text/vtt; charset=utf-8"},
        {".srt", "text/plain; charset=utf-8"},
        {".txt", "text/plain; charset=utf-8"},
        {".pdf", "application/pdf"},
        {".json", "application/json"},
    };
    const std::string extension = text::lower(path.extension().string());
    for (const auto& [ending, type] : types)
        if (extension == ending)
            return type;
    return "application/octet-stream";
}

}
