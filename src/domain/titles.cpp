#include "domain/titles.h"

#include "core/text.h"
#include "domain/spanish/prose.h"

#include <fmt/format.h>

#include <algorithm>

namespace vellamor
{

namespace
{

constexpr std::string_view KINDS[] = {
    "Hilo: ", "Newsletter: ", "Carrusel: ", "LinkedIn: ", "Instagram: ", "X: ", "Sesión: ", "Notas: "};
constexpr std::string_view COPY = " (copia)";

// "VID_20260103_101500", "IMG_1234": one word with many digits.
bool is_file_name(std::string_view title)
{
    constexpr std::ptrdiff_t MOST_DIGITS = 3;
    return text::split_white_space(title).size() == 1 &&
           std::ranges::count_if(title, [](char byte) {
               return text::is_digit(static_cast<unsigned char>(byte));
           }) > MOST_DIGITS;
}

}

std::string own_title(std::string_view title)
{
    title = text::trim(title);
    for (const std::string_view kind : KINDS)
        if (title.starts_with(kind))
            title = text::trim(title.substr(kind.size()));
    while (title.ends_with(COPY))
        title.remove_suffix(COPY.size());
    // As Plató proposes it (ui/src/views/plato/usePreparation.ts).
    const bool is_date = title.starts_with("Sesión del ");
    const bool has_none = title.ends_with("sin título") || title == "Improvisación";
    return std::string(is_date || has_none || is_file_name(title) ? "" : title);
}

std::string opening_title(std::string_view text, std::size_t longest)
{
    const auto sentences = prose::sentences(text);
    if (sentences.empty())
        return {};
    std::string_view title = text::trim(sentences.front().text);
    if (title.ends_with('.') && !title.ends_with(".."))
        title.remove_suffix(1);
    if (text::length(title) <= longest)
        return std::string(title);
    const std::string_view start = text::first_characters(title, longest);
    return fmt::format("{}…", start.substr(0, start.find_last_of(' ')));
}

}
