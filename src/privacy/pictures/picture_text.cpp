/*
 * Turns the words that were read in a picture into one text, and what was found in that text back
 * into places in the picture. Lines are cleaned, joined into rows and written out by arrange,
 * which notes for each word its span in the text and its rectangle as shares of the picture. The
 * later functions go from a match's spans to those words, so they need the very picture whose text
 * was searched. Numbers of a second reading have to be merged before, while words still have the
 * measures of their page.
 */
#include "privacy/pictures/picture_text.h"

#include "core/text.h"

namespace vellamor::privacy
{

namespace
{

// Of the larger letters beside it.
constexpr double WIDE_GAP = 1.6;
// Of the letters.
constexpr double ROOM = 0.12;

// The words of one or more of Tesseract's lines that stand at the same height.
struct Row {
    double top = 0;
    double bottom = 0;
    std::vector<ReadWord> words;

    double height() const { return bottom - top; }
};

// Frames of fields and tables are read as letters.
bool is_frame(std::string_view word)
{
    // An empty word counts as a frame too, so none gets into the text. A word such as "|458213" is
    // no frame and keeps its place; its bar goes later.
    return word.find_first_not_of("|[]_=~") == std::string_view::npos;
}

// In a number, marks that it can't hold are specks or a field's frame.
std::string without_specks(const std::string& word)
{
    // Without a digit the marks stay, since an apostrophe may belong to a name. With one, the
    // result can't become empty.
    if (std::ranges::none_of(word, [](char character) { return text::is_digit(character); }))
        return word;
    // Compared as whole characters, because the curved quotes take several bytes in UTF-8 and
    // erasing single bytes would damage other letters.
    static constexpr std::u32string_view SPECKS = U"\"'`|´‘’“”";
    std::u32string characters = text::to_characters(word);
    std::erase_if(characters,
                  [](char32_t character) { return SPECKS.find(character) != std::u32string_view::npos; });
    return text::from_characters(characters);
}

double middle_of(std::vector<double> values)
{
    // Of an even number it is the upper one of the two in the middle: 9 and 10 give 10. There must
    // be at least one value. The vector is a copy because the search reorders it.
    const auto middle = values.begin() + static_cast<std::ptrdiff_t>(values.size() / 2);
    std::ranges::nth_element(values, middle);
    return *middle;
}

// The edges of most of its words, since one word may be a line of the picture beside it.
std::optional<Row> row_of(const std::vector<ReadWord>& line)
{
    Row row;
    std::ranges::copy_if(line, std::back_inserter(row.words),
                         [](const ReadWord& word) { return !is_frame(word.text); });
    // A line of nothing but frames makes no row, and middle_of needs a value.
    if (row.words.empty())
        return std::nullopt;
    std::vector<double> tops;
    std::vector<double> bottoms;
    for (ReadWord& word : row.words) {
        word.text = without_specks(word.text);
        tops.push_back(word.top);
        bottoms.push_back(word.bottom());
    }
    row.top = middle_of(std::move(tops));
    row.bottom = middle_of(std::move(bottoms));
    return row;
}

bool overlap(const ReadWord& one, const ReadWord& other)
{
    // Only from left to right; words that merely touch don't overlap.
    return one.left < other.right() && other.left < one.right();
}

// At one height, of letters that are not much larger, and with room for each other: two lines beside a large
// title are no row.
bool belong_together(const Row& one, const Row& other)
{
    // Rows from 10 to 20 and from 11 to 21 share 9, more than half of 10, and may be one. A title
    // from 5 to 45 is four times as high as the first and stays apart. Where they don't meet, the
    // shared part is negative.
    const auto [lower, higher] = std::minmax({one.height(), other.height()});
    const double shared = std::min(one.bottom, other.bottom) - std::max(one.top, other.top);
    return shared >= lower / 2 && higher <= 2 * lower &&
           std::ranges::none_of(one.words, [&](const ReadWord& word) {
               return std::ranges::any_of(other.words,
                                          [&](const ReadWord& next) { return overlap(word, next); });
           });
}

std::vector<Row> rows_of(const ReadPage& page)
{
    std::vector<Row> lines;
    for (const auto& line : page.lines)
        if (auto row = row_of(line))
            lines.push_back(*std::move(row));
    // The sum is twice the middle of the line, which gives the same order.
    std::ranges::stable_sort(lines, {}, [](const Row& line) { return line.top + line.bottom; });
    std::vector<Row> rows;
    for (Row& line : lines) {
        // Looks from the lowest row upwards. A row keeps the edges of its first line, so joined
        // lines don't shift what the next one is compared with.
        const auto row = std::ranges::find_if(rows.rbegin(), rows.rend(),
                                              [&](const Row& row) { return belong_together(row, line); });
        if (row == rows.rend())
            rows.push_back(std::move(line));
        else
            std::ranges::move(line.words, std::back_inserter(row->words));
    }
    // Only now, since the parts of a row were joined by height and the right one may have come
    // first.
    for (Row& row : rows)
        std::ranges::stable_sort(row.words, {}, &ReadWord::left);
    return rows;
}

bool is_wide_gap(const ReadWord& word, const ReadWord& next)
{
    // With letters 10 high, a gap has to be more than 16: from 70 to 100 it is wide, from 140 to
    // 145 it is not.
    return next.left - word.right() > WIDE_GAP * std::max(word.height, next.height);
}

NormRect clamped(double left, double top, double right, double bottom)
{
    // Takes edges, not sizes. The right and lower ones are held at or behind the left and upper
    // ones, so no size is negative, even for a place outside the picture.
    const double x = std::clamp(left, 0.0, 1.0);
    const double y = std::clamp(top, 0.0, 1.0);
    return {x, y, std::clamp(right, x, 1.0) - x, std::clamp(bottom, y, 1.0) - y};
}

std::span<const PictureText::Word> words_in(const PictureText& picture, const Span& span)
{
    // All words that the span touches, if only in part. Both searches need the words in the order
    // of the text. In "Ana Gil" the span from 3 to 7 gives only "Gil", since "Ana" ends at 3. The
    // result points into the picture, which has to outlive it.
    const auto first = std::ranges::upper_bound(picture.words, span.start, {},
                                                [](const PictureText::Word& word) { return word.span.end; });
    const auto last = std::ranges::lower_bound(first, picture.words.end(), span.end, {},
                                               [](const PictureText::Word& word) { return word.span.start; });
    return {first, last};
}

}

PictureText arrange(const ReadPage& page)
{
    PictureText picture{.aspect = page.width / page.height, .text = {}, .words = {}, .phrases = {}};
    for (const Row& row : rows_of(page)) {
        for (std::size_t at = 0; at < row.words.size(); ++at) {
            const ReadWord& word = row.words[at];
            const bool opens_phrase = at == 0 || is_wide_gap(row.words[at - 1], word);
            // Written before the start is taken, so that no word's span holds a separator.
            if (!picture.text.empty())
                picture.text += at == 0 ? '\n' : opens_phrase ? '\t' : ' ';
            const std::size_t start = picture.text.size();
            picture.text += word.text;
            const Span span{start, picture.text.size()};
            picture.words.push_back({.span = span,
                                     .rect = clamped(word.left / page.width, word.top / page.height,
                                                     word.right() / page.width, word.bottom() / page.height),
                                     .confidence = word.confidence});
            // The first word of a row always opens a phrase, so there is one to extend.
            if (opens_phrase)
                picture.phrases.push_back(span);
            else
                picture.phrases.back().end = span.end;
        }
    }
    return picture;
}

ReadPage with_numbers_of(ReadPage page, const ReadPage& other)
{
    constexpr std::ptrdiff_t FEWEST_DIGITS = 3;
    // The readings may differ in size: from a page 500 wide to one 1000 wide, everything is
    // doubled.
    const double across = page.width / other.width;
    const double down = page.height / other.height;
    for (const auto& line : other.lines)
        for (ReadWord number : line) {
            if (std::ranges::count_if(number.text, text::is_digit) < FEWEST_DIGITS)
                continue;
            number.left *= across;
            number.width *= across;
            number.top *= down;
            number.height *= down;
            // Whatever the number covers goes first, or the same place would be in the text twice.
            // The number becomes a line of its own, which arrange puts back into its row; lines
            // left empty are dropped there.
            for (auto& words : page.lines)
                std::erase_if(words, [&](const ReadWord& word) {
                    return overlap(word, number) && word.top < number.bottom() && number.top < word.bottom();
                });
            page.lines.push_back({std::move(number)});
        }
    return page;
}

NormRect united(const NormRect& one, const NormRect& other)
{
    return clamped(std::min(one.x, other.x), std::min(one.y, other.y),
                   std::max(one.x + one.w, other.x + other.w), std::max(one.y + one.h, other.y + other.h));
}

double shared(const NormRect& one, const NormRect& other)
{
    const double across = std::min(one.x + one.w, other.x + other.w) - std::max(one.x, other.x);
    const double down = std::min(one.y + one.h, other.y + other.h) - std::max(one.y, other.y);
    // Both are checked, since two negative lengths would multiply to a positive area.
    return across > 0 && down > 0 ? across * down : 0;
}

std::vector<Span> data_of(const DetectorMatch& match)
{
    return match.parts.empty() ? std::vector{match.span} : match.parts;
}

bool is_legible(const PictureText& picture, const DetectorMatch& match)
{
    // Letters are read with 90 and more.
    constexpr double LEAST_CONFIDENCE = 70;
    // Specks are read as letters, not as a whole number: one that is hard to read is somebody's all the same.
    constexpr std::ptrdiff_t A_NUMBER = 5;
    if (match.rule->detector == REGEX)
        return true;
    // Words are counted over all parts of the data, and half of them must be read well: one of two
    // is enough, one of three is not.
    std::ptrdiff_t words = 0;
    std::ptrdiff_t read = 0;
    for (const Span& data : data_of(match)) {
        if (std::ranges::count_if(data.of(picture.text), text::is_digit) >= A_NUMBER)
            return true;
        for (const PictureText::Word& word : words_in(picture, data)) {
            ++words;
            read += word.confidence >= LEAST_CONFIDENCE;
        }
    }
    return 2 * read >= words;
}

bool is_number(const DetectorMatch& match)
{
    // For these, own_words leaves out the words before the first digit.
    switch (match.rule->category) {
    case PrivacyCategory::NIF_NIE:
    case PrivacyCategory::PHONE:
    case PrivacyCategory::MEDICAL_RECORD_NUMBER:
    case PrivacyCategory::HOSPITAL_ID:
    case PrivacyCategory::HEALTH_CARD_NUMBER:
    case PrivacyCategory::OTHER:
        return true;
    default:
        return false;
    }
}

// A number's label may stand far beside it, and stays when it goes.
static std::span<const PictureText::Word> own_words(const PictureText& picture, const DetectorMatch& match,
                                                    const Span& data)
{
    const auto words = words_in(picture, data);
    const auto has_digits = [&](const PictureText::Word& word) {
        return std::ranges::any_of(word.span.of(picture.text), text::is_digit);
    };
    // Everything from the first word with a digit on, so a letter that stands apart behind the
    // number is kept: of "DNI 12345678 Z", the last two words. If no word has a digit, all of them
    // stay.
    const auto first = std::ranges::find_if(words, has_digits);
    return is_number(match) && first != words.end() ? std::span(first, words.end()) : words;
}

NormRect place_of(const PictureText& picture, const DetectorMatch& match)
{
    std::optional<NormRect> place;
    for (const Span& data : data_of(match))
        for (const auto& [span, rect, confidence] : own_words(picture, match, data)) {
            // Heights are shares of the picture's height and widths of its width, so the aspect
            // makes the room equal in pixels. At 1920 by 1080, a word 54 high gets about 6.5 on
            // each side.
            const double above = ROOM * rect.h;
            const double beside = above / picture.aspect;
            const NormRect word =
                clamped(rect.x - beside, rect.y - above, rect.x + rect.w + beside, rect.y + rect.h + above);
            place = place ? united(*place, word) : word;
        }
    // Throws if the data touches no word, so the match must come from this picture's text.
    const NormRect& found = place.value();
    const double x = found.x + found.w / 2;
    const double y = found.y + found.h / 2;
    // The middle of the data decides. Labels come largest first, so of several around it the
    // largest is taken.
    const auto label = std::ranges::find_if(picture.labels, [&](const NormRect& label) {
        return label.x <= x && x <= label.x + label.w && label.y <= y && y <= label.y + label.h;
    });
    return label == picture.labels.end() ? found : united(found, *label);
}

std::vector<ScreenPhrase> phrases_of(const PictureText& picture, const std::vector<DetectorMatch>& matches)
{
    std::vector<Span> sensitive;
    for (const DetectorMatch& match : matches)
        std::ranges::copy(data_of(match), std::back_inserter(sensitive));
    std::vector<ScreenPhrase> phrases;
    for (const Span& span : picture.phrases) {
        // Never empty, since each phrase was made from at least one word; the first rectangle and
        // the mean below rely on it.
        const auto words = words_in(picture, span);
        ScreenPhrase phrase{.text = std::string(span.of(picture.text)),
                            .rect = words.front().rect,
                            .is_sensitive = std::ranges::any_of(
                                sensitive, [&](const Span& data) { return data.overlaps(span); })};
        for (const PictureText::Word& word : words) {
            phrase.rect = united(phrase.rect, word.rect);
            phrase.confidence += word.confidence / static_cast<double>(words.size());
        }
        phrases.push_back(std::move(phrase));
    }
    return phrases;
}

}
