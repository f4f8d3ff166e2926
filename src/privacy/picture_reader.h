#pragma once

#include "core/context.h"
#include "core/screen_text_reader.h"
#include "privacy/picture_text.h"
#include "privacy/scanner.h"

namespace vellamor::privacy
{

// Shares out the processors among all pictures that wait to be read, whoever asked for it.
class PictureReader final : public ScreenTextReader
{
public:
    PictureReader(AppContext& context, std::shared_ptr<const Scanner> scanner);

    bool is_available() const override;
    std::future<std::vector<ScreenPhrase>> read(GreyPicture picture, std::stop_token stop) override;

    // The same without a look at what the text says.
    std::future<PictureText> read_text(GreyPicture picture, std::stop_token stop);

private:
    PictureText read_now(const GreyPicture& picture, const std::stop_token& stop);

    AppContext& context;
    const std::shared_ptr<const Scanner> scanner;
    std::mutex mutex;
    std::condition_variable_any place_came_free;
    std::uint32_t free_places;
};

}
