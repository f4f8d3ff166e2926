#include "privacy/picture_reader.h"

#include "core/platform.h"
#include "core/process/tools.h"

namespace vellamor::privacy
{

namespace
{

constexpr std::chrono::milliseconds BETWEEN_LOOKS_AT_THE_RECORDING{250};

}

PictureReader::PictureReader(AppContext& context, std::shared_ptr<const Scanner> scanner)
    : context(context), scanner(std::move(scanner)), free_places(platform::processors())
{
}

bool PictureReader::is_available() const
{
    return find_tool("tesseract").has_value();
}

std::future<std::vector<ScreenPhrase>> PictureReader::read(GreyPicture picture, std::stop_token stop)
{
    return std::async(std::launch::async, [this, picture = std::move(picture), stop = std::move(stop)] {
        const PictureText read = read_now(picture, stop);
        return phrases_of(read, scanner->matches(read.text));
    });
}

std::future<PictureText> PictureReader::read_text(GreyPicture picture, std::stop_token stop)
{
    return std::async(std::launch::async, [this, picture = std::move(picture), stop = std::move(stop)] {
        return read_now(picture, stop);
    });
}

PictureText PictureReader::read_now(const GreyPicture& picture, const std::stop_token& stop)
{
    {
        std::unique_lock lock(mutex);
        const auto may_begin = [&] { return free_places > 0 && !context.recording_active; };
        while (!place_came_free.wait_for(lock, stop, BETWEEN_LOOKS_AT_THE_RECORDING, may_begin))
            if (stop.stop_requested())
                throw AppError::cancelled();
        --free_places;
    }
    const auto give_back = [this](void*) {
        const std::lock_guard lock(mutex);
        ++free_places;
        place_came_free.notify_one();
    };
    const std::unique_ptr<void, decltype(give_back)> place(this, give_back);
    return arrange(read_with_tesseract(picture, stop));
}

}
