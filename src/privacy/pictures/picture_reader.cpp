/*
 * Reads the text of pictures with Tesseract, each on a thread of its own that first waits for a
 * place. Both public ways of reading go through read_in_turn, which counts what is running, lets
 * nothing begin during a recording and finds the labels at the end. In between, a slanted picture
 * is straightened, read and its words laid back, and a picture with a name but no number near it
 * is read a second time.
 */
#include "privacy/pictures/picture_reader.h"

#include "core/platform.h"
#include "core/process/tools.h"
#include "privacy/pictures/labels.h"
#include "privacy/pictures/slant.h"

namespace vellamor::privacy
{

namespace
{

// Only a finished reading wakes those that wait. The end of a recording doesn't, so they look for
// it this often.
constexpr std::chrono::milliseconds BETWEEN_LOOKS_AT_THE_RECORDING{250};

bool is_name(const DetectorMatch& match)
{
    return match.rule->category == PrivacyCategory::PERSON_NAME && match.severity() != PrivacySeverity::LOW;
}

// A name rarely stands alone on a label, a wristband or a report.
bool lacks_number(const std::vector<DetectorMatch>& found)
{
    // In characters, from the end of one to the start of the other: after a name that ends at 20,
    // a number that starts at 139 is beside it, one at 140 is not. One name without a number is
    // enough.
    constexpr std::size_t BESIDE = 120;
    return std::ranges::any_of(found, [&](const DetectorMatch& name) {
        return is_name(name) && std::ranges::none_of(found, [&](const DetectorMatch& number) {
                   return is_number(number) && number.span.start < name.span.end + BESIDE &&
                          name.span.start < number.span.end + BESIDE;
               });
    });
}

}

void lay_back(PictureText& text, const GreyPicture& picture, double degrees)
{
    // Converted before dividing, since whole numbers would make 1 of 1920 by 1080.
    text.aspect = static_cast<double>(picture.width) / picture.height;
    for (PictureText::Word& word : text.words)
        word.rect = place_before(word.rect, picture, degrees);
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
    // The thread uses this reader, so the reader has to outlive the reading.
    return std::async(std::launch::async, [this, picture = std::move(picture),
                                           stop = std::move(stop)]() mutable {
        const PictureText read = read_in_turn(std::move(picture), Haste::SOMEBODY_WAITS, Readied::YES, stop);
        return phrases_of(read, scanner->matches(read.text));
    });
}

std::future<PictureText> PictureReader::read_text(GreyPicture picture, std::stop_token stop, Haste haste,
                                                  Readied readied)
{
    return std::async(std::launch::async,
                      [this, picture = std::move(picture), stop = std::move(stop), haste, readied]() mutable {
                          return read_in_turn(std::move(picture), haste, readied, stop);
                      });
}

PictureText PictureReader::read_in_turn(GreyPicture picture, Haste haste, Readied readied,
                                        const std::stop_token& stop)
{
    {
        std::unique_lock lock(mutex);
        const auto may_begin = [&] {
            // Readings without haste count the urgent ones too, but not the other way round. With
            // 8 processors and 3 urgent readings, up to 5 others may run, while an urgent one can
            // begin even when 8 others are running.
            const std::uint32_t others = haste == Haste::NONE ? running[Haste::SOMEBODY_WAITS] : 0;
            return running[haste] + others < platform::processors() && !context.recording_active;
        };
        // False means that the time ran out or a stop was asked for; only the second ends the
        // waiting.
        while (!place_came_free.wait_for(lock, stop, BETWEEN_LOOKS_AT_THE_RECORDING, may_begin))
            if (stop.stop_requested())
                throw AppError::cancelled();
        ++running[haste];
    }
    // Runs as the deleter of the pointer below, so the place is also given back when reading
    // throws. All are woken, because a single one might be a reading that may not begin yet while
    // another could.
    const auto give_back = [&](void*) {
        const std::lock_guard lock(mutex);
        --running[haste];
        place_came_free.notify_all();
    };
    const std::unique_ptr<void, decltype(give_back)> place(this, give_back);
    PictureText text = readied == Readied::YES ? read_straight(picture, haste, stop)
                                               : arrange(read_as_it_is(picture, haste, stop));
    // Comes after the words were laid back, so that they and the picture share the same
    // coordinates.
    text.labels = labels_in(picture, text);
    return text;
}

// A paper that is held or photographed rarely lies straight, and Tesseract reads no line that climbs by more
// than a few degrees.
PictureText PictureReader::read_straight(const GreyPicture& picture, Haste haste,
                                         const std::stop_token& stop) const
{
    const Slant slant = slant_of(picture);
    if (!slant.matters())
        return read_in_two_ways(picture, haste, stop);
    // The same angle has to go into both calls, or the words end up beside what they were read
    // from.
    PictureText text = read_in_two_ways(straightened(picture, slant.degrees), haste, stop);
    lay_back(text, picture, slant.degrees);
    return text;
}

// What makes most letters larger and clearer spoils some: "12345678Z" on a white label became "123456782".
PictureText PictureReader::read_in_two_ways(const GreyPicture& picture, Haste haste,
                                            const std::stop_token& stop) const
{
    ReadPage page = read_with_tesseract(picture, haste, stop);
    PictureText text = arrange(page);
    const auto found = scanner->matches(text.text);
    if (!lacks_number(found))
        return text;
    // The page is given away here, so the first text had to be arranged before. The second reading
    // costs time and is made only when a name lacks its number.
    PictureText again = arrange(with_numbers_of(std::move(page), read_as_it_is(picture, haste, stop)));
    const auto found_again = scanner->matches(again.text);
    const bool has_more =
        std::ranges::count_if(found_again, is_number) > std::ranges::count_if(found, is_number);
    // With as many numbers as before, the first reading stays.
    return has_more ? again : text;
}

}
