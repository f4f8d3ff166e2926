#include "privacy/pictures/picture_reader.h"

#include "core/platform.h"
#include "core/process/tools.h"
#include "privacy/pictures/labels.h"

namespace vellamor::privacy
{

namespace
{

constexpr std::chrono::milliseconds BETWEEN_LOOKS_AT_THE_RECORDING{250};

}

PictureReader::PictureReader(AppContext& context, std::shared_ptr<const Scanner> scanner)
    : context(context), scanner(std::move(scanner))
{
}

bool PictureReader::is_available() const
{
    return find_tool("tesseract").has_value();
}

std::future<std::vector<ScreenPhrase>> PictureReader::read(GreyPicture picture, std::stop_token stop)
{
    return std::async(
        std::launch::async, [this, picture = std::move(picture), stop = std::move(stop)]() mutable {
            const PictureText read = read_in_turn(std::move(picture), Haste::SOMEBODY_WAITS, stop);
            return phrases_of(read, scanner->matches(read.text));
        });
}

std::future<PictureText> PictureReader::read_text(GreyPicture picture, std::stop_token stop, Haste haste)
{
    return std::async(std::launch::async,
                      [this, picture = std::move(picture), stop = std::move(stop), haste]() mutable {
                          return read_in_turn(std::move(picture), haste, stop);
                      });
}

PictureText PictureReader::read_in_turn(GreyPicture picture, Haste haste, const std::stop_token& stop)
{
    {
        std::unique_lock lock(mutex);
        const auto may_begin = [&] {
            const std::uint32_t others = haste == Haste::NONE ? running[Haste::SOMEBODY_WAITS] : 0;
            return running[haste] + others < platform::processors() && !context.recording_active;
        };
        while (!place_came_free.wait_for(lock, stop, BETWEEN_LOOKS_AT_THE_RECORDING, may_begin))
            if (stop.stop_requested())
                throw AppError::cancelled();
        ++running[haste];
    }
    const auto give_back = [&](void*) {
        const std::lock_guard lock(mutex);
        --running[haste];
        place_came_free.notify_all();
    };
    const std::unique_ptr<void, decltype(give_back)> place(this, give_back);
    PictureText text = arrange(read_with_tesseract(picture, haste, stop));
    text.labels = labels_in(picture, text);
    return text;
}

}
