#pragma once

#include "core/context.h"
#include "domain/services/screen_text_reader.h"
#include "privacy/pictures/picture_text.h"
#include "privacy/scanner.h"

namespace vellamor::privacy
{

// Puts what was read in a straightened picture where it lies in the picture itself.
void lay_back(PictureText& text, const GreyPicture& picture, double degrees);

// Made ready for Tesseract, or without that. Either spoils a few letters.
enum class Readied { YES, NO };

// Shares out the processors among all pictures that wait to be read. Those for which somebody waits go first:
// the others may stand still for long while the computer is busy.
class PictureReader final : public ScreenTextReader
{
public:
    PictureReader(AppContext& context, std::shared_ptr<const Scanner> scanner);

    bool is_available() const override;
    std::future<std::vector<ScreenPhrase>> read(GreyPicture picture, std::stop_token stop) override;

    // For scans: nobody waits for them, and they look at the text themselves.
    std::future<PictureText> read_text(GreyPicture picture, std::stop_token stop, Haste haste = Haste::NONE,
                                       Readied readied = Readied::YES);

private:
    // Takes the picture, since a future keeps what its function holds: that would be every picture of a film.
    PictureText read_in_turn(GreyPicture picture, Haste haste, Readied readied, const std::stop_token& stop);
    PictureText read_straight(const GreyPicture& picture, Haste haste, const std::stop_token& stop) const;
    PictureText read_in_two_ways(const GreyPicture& picture, Haste haste, const std::stop_token& stop) const;

    AppContext& context;
    const std::shared_ptr<const Scanner> scanner;
    std::mutex mutex;
    std::condition_variable_any place_came_free;
    std::map<Haste, std::uint32_t> running;
};

}
