/*
 * Reads a still picture in several ways and gathers the texts, with places told in the picture as
 * it was given. It is read as usual, with dark letters and as it is, then small papers that lie
 * askew in it are read by themselves. Only when neither of the first two gives enough sure words
 * is it turned by quarters. Last, lines that are seen but couldn't be read make the result count
 * as not whole.
 */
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

// Three sure words are needed, and three quarters of all: 6 of 8 pass (24 >= 24), 5 of 8 don't (20
// < 24).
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

GreyPicture part_of(const GreyPicture& picture, int left, int top, int width, int height)
{
    GreyPicture part = {width, height, {}};
    part.pixels.reserve(static_cast<std::size_t>(width) * height);
    // The rectangle must lie within the picture: past its right edge, append would go on with dots
    // of the next row.
    for (int y = top; y < top + height; ++y)
        part.pixels.append(picture.pixels, static_cast<std::size_t>(y) * picture.width + left, width);
    return part;
}

// A small paper that lies askew beside other text, of which the reading of the whole gives only that.
std::vector<PictureText> read_papers(PictureReader& reader, const GreyPicture& picture,
                                     const std::stop_token& stop)
{
    std::vector<PictureText> read;
    if (slant_of(picture).matters())
        return read;
    for (const NormRect& place : parts_askew(picture)) {
        const int left = static_cast<int>(place.x * picture.width);
        const int top = static_cast<int>(place.y * picture.height);
        // One dot more makes up for the fraction that the cast cuts off, and the minimum keeps the
        // part within the picture.
        const int width = std::min(static_cast<int>(place.w * picture.width) + 1, picture.width - left);
        const int height = std::min(static_cast<int>(place.h * picture.height) + 1, picture.height - top);
        PictureText text =
            reader.read_text(part_of(picture, left, top, width, height), stop, Haste::SOMEBODY_WAITS).get();
        if (!words_of(text).are_right())
            continue;
        text.aspect = static_cast<double>(picture.width) / picture.height;
        const auto lay = [&](NormRect& rect) {
            // From fractions of the part to fractions of the whole. With a part 300 wide at 0.2 of
            // 1000, x = 0.5 becomes 0.2 + 0.5 * 300 / 1000 = 0.35. That is why aspect is set to
            // the whole's too.
            rect = {place.x + rect.x * width / picture.width, place.y + rect.y * height / picture.height,
                    rect.w * width / picture.width, rect.h * height / picture.height};
        };
        for (PictureText::Word& word : text.words)
            lay(word.rect);
        std::ranges::for_each(text.labels, lay);
        read.push_back(std::move(text));
    }
    return read;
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
    // All three are begun before the first is waited for. Their order in texts counts, as the
    // first two are looked up by their place below.
    auto usual = begin(picture, 0);
    auto faint = begin(dark, 0);
    auto own = reader.read_text(picture, stop, Haste::SOMEBODY_WAITS, Readied::NO);
    StillReading read;
    read.texts.push_back(end(std::move(usual), 0));
    read.texts.push_back(end(std::move(faint), 0));
    read.texts.push_back(end(std::move(own), 0));
    std::ranges::move(read_papers(reader, picture, stop), std::back_inserter(read.texts));
    if (words_of(read.texts[0]).are_right() || words_of(read.texts[1]).are_right())
        return read;

    // It may have been taken or scanned another way up.
    std::map<int, std::future<PictureText>> begun;
    for (const int degrees : {QUARTER, 2 * QUARTER, 3 * QUARTER})
        begun.emplace(degrees, begin(picture, degrees));
    // A turn must beat the upright reading, and of equal turns the smallest stays. Only turned
    // readings that are right are kept, but the best turn is read again with dark letters even if
    // none was.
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
    // Not whole takes all of this: no reading is right, the slant matters, and the lines are at
    // least 3 times clearer that way than straight.
    read.is_whole =
        std::ranges::any_of(read.texts, [](const PictureText& text) { return words_of(text).are_right(); }) ||
        !slant.matters() || slant.clearness < CLEAR_LINES;
    return read;
}

}
