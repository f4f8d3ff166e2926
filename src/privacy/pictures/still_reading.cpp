#include "privacy/pictures/still_reading.h"

#include "privacy/pictures/prepared_picture.h"
#include "privacy/pictures/slant.h"

namespace vellamor::privacy
{

namespace
{

constexpr int QUARTER = 90;
// Upside down, letters are read as others, but only some of them surely.
constexpr std::ptrdiff_t FEWEST_WORDS = 3;

struct Words {
    std::ptrdiff_t sure = 0;
    std::ptrdiff_t all = 0;

    // The letters stand as they should.
    bool are_right() const { return sure >= FEWEST_WORDS && 4 * sure >= 3 * all; }
};

Words words_of(const PictureText& text)
{
    constexpr double LEAST_CONFIDENCE = 70;
    Words words;
    for (const PictureText::Word& word : text.words) {
        if (word.span.end - word.span.start < 2)
            continue;
        ++words.all;
        words.sure += word.confidence >= LEAST_CONFIDENCE;
    }
    return words;
}

}

StillReading read_still(PictureReader& reader, const GreyPicture& picture, const std::stop_token& stop)
{
    const auto begin = [&](const GreyPicture& seen, int degrees) {
        return reader.read_text(degrees == 0 ? seen : straightened(seen, degrees), stop,
                                Haste::SOMEBODY_WAITS);
    };
    const auto end = [&](std::future<PictureText> reading, int degrees) {
        PictureText text = reading.get();
        if (degrees != 0)
            lay_back(text, picture, degrees);
        return text;
    };
    const GreyPicture dark = with_dark_letters(picture);
    auto usual = begin(picture, 0);
    auto faint = begin(dark, 0);
    auto own = reader.read_text(picture, stop, Haste::SOMEBODY_WAITS, Readied::NO);
    StillReading read;
    read.texts.push_back(end(std::move(usual), 0));
    read.texts.push_back(end(std::move(faint), 0));
    read.texts.push_back(end(std::move(own), 0));
    if (words_of(read.texts[0]).are_right() || words_of(read.texts[1]).are_right())
        return read;

    // It may have been taken or scanned another way up.
    std::map<int, std::future<PictureText>> begun;
    for (const int degrees : {QUARTER, 2 * QUARTER, 3 * QUARTER})
        begun.emplace(degrees, begin(picture, degrees));
    int best = 0;
    std::ptrdiff_t most = words_of(read.texts[0]).sure;
    for (auto& [degrees, reading] : begun) {
        PictureText text = end(std::move(reading), degrees);
        const Words words = words_of(text);
        if (words.sure > most) {
            most = words.sure;
            best = degrees;
        }
        if (words.are_right())
            read.texts.push_back(std::move(text));
    }
    if (best != 0)
        read.texts.push_back(end(begin(dark, best), best));
    // Lines that lie askew are seen even where no letter can be told.
    constexpr double CLEAR_LINES = 3;
    const Slant slant = slant_of(picture);
    read.is_whole =
        std::ranges::any_of(read.texts, [](const PictureText& text) { return words_of(text).are_right(); }) ||
        !slant.matters() || slant.clearness < CLEAR_LINES;
    return read;
}

}
