#pragma once

#include "core/grey_picture.h"

#include <optional>
#include <stop_token>
#include <string>
#include <vector>

namespace vellamor::privacy
{

// A word as Tesseract read it, in pixels of the picture.
struct ReadWord {
    std::string text;
    double left = 0;
    double top = 0;
    double width = 0;
    double height = 0;
    // 0 to 100.
    double confidence = 0;

    double right() const { return left + width; }

    double bottom() const { return top + height; }
};

// The words of a line come in its order.
struct ReadPage {
    double width = 0;
    double height = 0;
    std::vector<std::vector<ReadWord>> lines;
};

// Of the languages in which Tesseract could read, those that are installed.
std::vector<std::string> tesseract_languages();

// Somebody waits for the answer, or the reading gets only the processor time that nobody else wants.
enum class Haste { SOMEBODY_WAITS, NONE };

// Reads one picture with one run of Tesseract. Fails unless the answer is a page: a picture that was not read
// must never pass for one without text.
ReadPage read_with_tesseract(const GreyPicture& picture, Haste haste, const std::stop_token& stop);

// The same without making the picture ready for it.
ReadPage read_as_it_is(const GreyPicture& picture, Haste haste, const std::stop_token& stop);

// Nothing when the table holds no page.
std::optional<ReadPage> parse_tesseract_table(std::string_view table);

}
