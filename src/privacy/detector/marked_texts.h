#pragma once

#include "core/pattern.h"

#include <filesystem>

namespace vellamor::privacy
{

// Texts as users write them, separated by lines of "%%", from which the detector learns and by which it is
// measured. A line of "%%%" begins those of another writer. What tells who somebody is stands in braces with
// its kind: "Llama a {nombre:Ana Ruiz}". A question mark as kind: it may be hidden or not. Texts without
// braces are innocent.
inline constexpr const char* MARKED_TEXTS = "src/privacy/detector/texts.txt";

struct MarkedDatum {
    std::string kind;
    Span span;
};

struct MarkedText {
    std::string text;
    std::vector<MarkedDatum> data;
    // From 0, in the order of the file.
    std::size_t writer = 0;
};

std::vector<MarkedText> read_marked_texts(const std::filesystem::path& file = MARKED_TEXTS);

}
