#pragma once

#include "domain/records/frame.h"
#include "domain/records/transcripts.h"

#include <functional>

namespace vellamor::spoken
{

// What a listener would call sentences. A transcript has segments, which end after so many words where it has
// no full stops; these are divided where the speaker pauses, and put together again where he doesn't.
std::vector<TranscriptSegment> heard_sentences(const std::vector<TranscriptSegment>& segments);
// Of those, the ones of a range, and enough before and after it to know what it leaves out.
std::vector<TranscriptSegment> heard_around(const std::vector<TranscriptSegment>& segments,
                                            const TimeRange& range);

// What is left of a sentence, as somebody would write it who never heard the rest: with a capital letter and
// with its last mark.
std::string text_of_rest(const std::vector<Word>& words, const std::function<bool(const Word&)>& is_left);

// "Hay tres situaciones." "La primera, que…"
bool counts_what_follows(std::string_view sentence, std::string_view next);

// Whether the speaker is done with it: by its mark, or by his pause where nobody wrote any.
bool is_closed(const std::vector<TranscriptSegment>& sentences, std::size_t index);

// Whether an answer is to be expected. Where nobody wrote marks, the accent tells: "cuándo hay que ir".
bool asks(std::string_view sentence);

// For a sentence that was only heard: a capital letter, commas where the speaker takes breath, and a full
// stop or question marks.
std::string with_marks(const std::vector<Word>& words);

// A talk as a text is made from it: without greetings, outtakes and thanks, and where nobody wrote marks,
// each sentence with its capital letter and full stop. If nothing else was said, all of it.
std::vector<TranscriptSegment> told_sentences(const std::vector<TranscriptSegment>& segments);

// Which of them only greet, thank, say who speaks or belong to the taking of the picture ("¿se me oye?").
std::vector<bool> find_small_talk(const std::vector<std::string_view>& sentences);

}
