#pragma once

#include "domain/records/edls.h"
#include "domain/timeline/reading.h"

// Subtitles go where their words are heard. The page moves them in the same way
// (ui/src/views/montaje/list/subtitles.ts); cases.json holds both to it.
namespace vellamor::timeline
{

// One word of a subtitle, and the line in which it stands.
struct WrittenWord {
    std::string text;
    std::size_t line = 0;
};

// A number and its sign are one word, which no blank parts.
std::vector<WrittenWord> written_words(std::string_view text);
std::vector<std::string_view> texts_of(const std::vector<WrittenWord>& words);
// In the lines in which they stand.
std::string in_lines(const std::vector<WrittenWord>& words);
// In one line or two, if none has to be longer than the longest.
std::string in_lines(const std::vector<WrittenWord>& words, std::size_t longest);
std::size_t longest_line(std::string_view text);

// What becomes of a stretch of the piece: it lies so much later, or nothing of it is left.
struct Passage {
    TimeRange range;
    std::optional<std::int64_t> by;
};

// A subtitle behind a change, of which the passages tell in their order. It loses the words that are gone,
// keeps what somebody has corrected in the others, and is parted where its words are. The speech is what the
// piece let us hear before, and before is what is left in front of the subtitle, if anything. Nothing when
// nobody knows what was heard.
std::optional<std::vector<EdlItem>> follow_speech(const EdlItem& subtitle, const std::vector<Stretch>& speech,
                                                  const std::vector<Passage>& passages,
                                                  const EdlItem* before);

}
