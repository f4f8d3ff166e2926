/*
 * Turns timed transcript segments into the sentences a listener would hear, and those into a text
 * that can be read. heard_sentences divides segments at pauses, joins those that broke off in
 * mid-breath and cuts off greetings; heard_around does the same for a stretch and its
 * surroundings. told_sentences builds on that result: it drops small talk, takes out hesitations
 * and, where nobody wrote marks, has with_marks derive them from the pauses. Nearly all phrase
 * tests run on the output of plain_sentence, so the lists here are in lower case and without
 * accents. Texts and word lists describe the same speech and have to change together.
 */
#include "domain/spanish/spoken/sentences.h"

#include "core/text.h"
#include "domain/spanish/spoken/fillers.h"
#include "domain/spanish/spoken/pauses.h"
#include "domain/spanish/spoken/phrases.h"
#include "domain/spanish/spoken/spoken_text.h"

#include <fmt/format.h>

#include <algorithm>

namespace vellamor::spoken
{

namespace
{

// Half a second, as all times here are in nanoseconds. From this length on a pause closes a
// sentence that has no mark, and below it a segment that was cut for its length may run on into
// the next.
constexpr std::int64_t PAUSE = 500'000'000;
// Five seconds, which heard_around adds on both sides of its range.
constexpr std::int64_t AROUND = 5'000'000'000;
// After so many words a segment ends wherever the speaker is.
constexpr std::size_t CLOSED_BY_LENGTH = 45;

constexpr std::string_view GREETINGS[] = {"hola",       "buenos dias", "buenas tardes", "buenas noches",
                                          "buenas",     "muy buenas",  "bienvenidos",   "bienvenidas",
                                          "bienvenido", "bienvenida",  "que tal"};
// Looked for at the start of what follows a greeting, and in names_speaker anywhere in a sentence
// of up to twelve words.
constexpr std::string_view INTRODUCTIONS[] = {"soy", "yo soy", "me llamo", "mi nombre es", "os habla"};
constexpr std::string_view ANNOUNCEMENTS[] = {
    "hoy vamos",      "hoy hablamos", "hoy toca",    "hoy os",          "hoy quiero",
    "hoy vengo",      "hoy el video", "hoy vamos a", "en este video",   "en el video de hoy",
    "vamos a hablar", "vamos a ver",  "vamos con",   "os voy a hablar", "os quiero hablar"};
// These count anywhere in a sentence, but only in one of at most SHORT words, since a longer one
// may well tell something and mention "el micro".
constexpr std::string_view TAKES[] = {"grabando",  "se me oye", "me ois",        "me oyes",
                                      "se me ve",  "probando",  "cortamos",      "el micro",
                                      "lo repito", "lo cortas", "perdon repito", "ay perdon"};
// Alone they are said to whoever holds the camera. "Mídela otra vez" isn't.
constexpr std::string_view ORDERS[] = {"corta",    "corta ahi", "accion", "repito",
                                       "otra vez", "otra toma", "empiezo"};
// Wherever they stand. "Buenas" may be news.
constexpr std::string_view CLEAR_GREETINGS[] = {"hola",       "buenos dias", "buenas tardes", "buenas noches",
                                                "muy buenas", "bienvenidos", "bienvenidas"};
constexpr std::string_view THANKS[] = {"gracias"};
// takes_leave accepts these at the start of a sentence of any length. Further inside, the sentence
// has to be short or hold more than one of them.
constexpr std::string_view FAREWELLS[] = {"gracias por",
                                          "muchas gracias",
                                          "muchisimas gracias",
                                          "nos vemos",
                                          "hasta la proxima",
                                          "hasta luego",
                                          "hasta pronto",
                                          "hasta aqui",
                                          "cuidaos",
                                          "cuidate",
                                          "eso es todo",
                                          "esto era todo",
                                          "esto es todo",
                                          "y nada mas",
                                          "adios",
                                          "suscribete",
                                          "suscribios",
                                          "un me gusta",
                                          "dale a me gusta",
                                          "compartidlo",
                                          "compartelo",
                                          "un saludo",
                                          "os leo",
                                          "chao",
                                          "nos despedimos",
                                          "en los comentarios",
                                          "espero que os"};

// "Un beso puede contagiar un herpes" is no good-bye.
constexpr std::string_view KISSES[] = {"un abrazo", "un besazo", "un beso", "abrazos", "besos"};

constexpr std::string_view KISS_ENDS[] = {"y", "a todos", "a todas", "desde", "enorme", "muy grande"};

// The measure for the other limits in words, which are written as sums and multiples of it: 4, 8,
// 10, 12 and 18. Changing it moves them all.
constexpr std::size_t SHORT = 6;

std::size_t count_words(std::string_view text)
{
    return text.empty() ? 0 : static_cast<std::size_t>(std::ranges::count(text, ' ')) + 1;
}

// Takes fillers off the front until none is left, so "vale pues nada" ends up empty. The result is
// a view into the text passed in and lives no longer than that.
std::string_view without_fillers(std::string_view text)
{
    constexpr std::string_view FILLERS[] = {
        "vale", "bueno", "venga", "pues",     "nada mas",   "nada",         "a ver",        "eh",    "si",
        "ya",   "y",     "esto",  "era todo", "vamos alla", "vamos a ello", "vamos al lio", "al lio"};
    while (const auto filler = opening_phrase(text, FILLERS))
        text = text::trim(text.substr(filler->size()));
    return text;
}

// "Vale." and "Sí, ya." as well.
bool greets(std::string_view text)
{
    std::string_view rest = without_fillers(text);
    // Measured after the fillers are gone, so that has_greeted tells of a real greeting and not of
    // a "bueno".
    const std::size_t length = rest.size();
    while (const auto greeting = opening_phrase(rest, GREETINGS))
        rest = text::trim(rest.substr(greeting->size()));
    // "Hoy" alone proves little, so without one of the known announcements it counts only in a
    // sentence of up to four words.
    const bool is_introduction = rest.starts_with("aqui ") || opening_phrase(rest, INTRODUCTIONS) ||
                                 opening_phrase(rest, ANNOUNCEMENTS) ||
                                 (rest.starts_with("hoy ") && count_words(rest) <= SHORT - 2);
    const bool has_greeted = rest.size() < length;
    // Nothing left means that there were only fillers and greetings. An introduction may have up
    // to 18 words but no quantity, as that may be news. After a real greeting, six words may
    // follow, or more if the speaker says who he is: "hola soy ana" leaves "soy ana" and passes.
    return rest.empty() ||
           (is_introduction && count_words(rest) <= 3 * SHORT && !tells_quantity(rest, rest)) ||
           (has_greeted && (count_words(rest) <= SHORT || contains_phrase(rest, INTRODUCTIONS)));
}

// Judges sentences by their wording and by their place in the talk: greetings are looked for from
// the start, good-byes among the last four. The marks in found go from step to step, and each step
// may add some but takes none away.
class SmallTalk
{
public:
    // Keeps its own plain copies, so the views passed in needn't outlive the constructor.
    explicit SmallTalk(const std::vector<std::string_view>& sentences)
    {
        for (const std::string_view sentence : sentences)
            texts.push_back(plain_sentence(sentence));
    }

    // Outtakes come first because both later steps build on them: one near the start moves the end
    // of the greeting, and one near the end counts as taking leave.
    std::vector<bool> find() const
    {
        std::vector<bool> found;
        for (const std::string& text : texts)
            found.push_back((is_short(text) && contains_phrase(text, TAKES)) || is_one_of(text, ORDERS));
        find_greeting(found);
        find_leave(found);
        return found;
    }

private:
    static constexpr std::size_t FIRST = 5;
    static constexpr std::size_t LAST = 4;

    // What is said before somebody says who he is may be why one goes on listening.
    void find_greeting(std::vector<bool>& found) const
    {
        // One past the last of the first five sentences that is an outtake or names the speaker.
        // With such a sentence at index 2 it is 3, and the two before it are judged as part of the
        // opening; with none it stays 0.
        std::size_t end = 0;
        for (std::size_t index = 0; index < std::min(texts.size(), FIRST); ++index)
            if (found[index] || names_speaker(texts[index]))
                end = index + 1;
        // From there, greetings that follow without a gap belong to the opening too, even beyond
        // the first five.
        while (end < texts.size() && greets(texts[end]))
            ++end;
        // Being before the end isn't enough: a sentence of more than eight words, or one with a
        // warning, a negation or a quantity, stays unless it greets or names the speaker.
        for (std::size_t index = 0; index < end; ++index)
            found[index] = found[index] || names_speaker(texts[index]) || greets(texts[index]) ||
                           is_idle(texts[index], SHORT + 2);
    }

    void find_leave(std::vector<bool>& found) const
    {
        // The smaller of the two is taken off because the sizes are unsigned: of ten sentences it
        // starts at 6, of three at 0 and not at a huge number.
        const std::size_t first = texts.size() - std::min(texts.size(), LAST);
        bool has_left = false;
        for (std::size_t index = first; index < texts.size(); ++index) {
            // What was found before counts as leave as well. Once somebody has left, idle
            // sentences behind it go too, while the same words before it would stay.
            const bool leaves = found[index] || takes_leave(texts[index]);
            found[index] = leaves || (has_left && is_idle(texts[index]));
            has_left = has_left || leaves;
        }
        // A closing "vale" goes even if nobody said good-bye. This walks back from the end and
        // stops at the first sentence that holds more than fillers.
        for (std::size_t index = texts.size(); index > first && without_fillers(texts[index - 1]).empty();
             --index)
            found[index - 1] = true;
    }

    // Too short to tell anything that matters.
    static bool is_idle(std::string_view text, std::size_t most_words = SHORT)
    {
        // However short, a warning, a negation or a quantity is kept, since dropping one could
        // change what the talk says.
        return count_words(text) <= most_words && !warns(text) && !contains_phrase(text, NEGATIONS) &&
               !tells_quantity(text, text);
    }

    static bool names_speaker(std::string_view text)
    {
        // A sentence of mere fillers passes greets but names nobody, so a "vale" must not move the
        // end of the opening. One that doesn't greet may still have a clear greeting or an
        // introduction further inside, if it has at most twelve words.
        return greets(text) ? !without_fillers(text).empty()
                            : count_words(text) <= 2 * SHORT && (contains_phrase(text, CLEAR_GREETINGS) ||
                                                                 contains_phrase(text, INTRODUCTIONS));
    }

    static bool is_short(std::string_view text) { return count_words(text) <= SHORT; }

    static bool takes_leave(std::string_view text)
    {
        const std::string_view rest = without_fillers(text);
        // "Ya esta" is left as "esta" once its filler is gone. Farewells are tried on the whole
        // text as well as on the rest, because the fillers would eat "y nada mas" entirely.
        // "Gracias a la vacuna" gives a reason and is no thanks. A farewell in the middle needs a
        // sentence of at most ten words, or a second farewell, and no warning.
        return rest == "esta" || opening_phrase(text, FAREWELLS) ||
               (opening_phrase(rest, THANKS) && !rest.starts_with("gracias a ") &&
                !rest.starts_with("gracias al ")) ||
               (opening_phrase(rest, KISSES) &&
                (count_words(rest) <= 3 || contains_phrase(rest, KISS_ENDS))) ||
               opening_phrase(rest, FAREWELLS) ||
               (contains_phrase(rest, FAREWELLS) && !warns(rest) &&
                (count_words(rest) <= 2 * SHORT - 2 || count_phrases(rest, FAREWELLS) > 1));
    }

    // In the order of the sentences passed in, so that an index means the same here, in found and
    // for the caller.
    std::vector<std::string> texts;
};

// The start stays as it is, so rest has to be what was said directly afterwards.
void append(TranscriptSegment& sentence, const TranscriptSegment& rest)
{
    sentence.end_ns = rest.end_ns;
    sentence.text += " " + rest.text;
    sentence.words.insert(sentence.words.end(), rest.words.begin(), rest.words.end());
}

// After "hola soy Ana", many go on with hardly a pause.
std::size_t end_of_greeting(const TranscriptSegment& sentence)
{
    constexpr std::int64_t BREATH = 200'000'000;
    // A sentence that has its mark is whole already. The sentence with all its words must still
    // pass as a greeting, so a long one that merely begins with "hola" isn't cut.
    if (ends_sentence(sentence.text) || !greets(plain_sentence(sentence.text)))
        return 0;
    // Gives the first word behind the greeting. A breath doesn't count while the rest still
    // greets: in "hola, soy Ana, la vacuna protege" with a breath at each comma, "soy Ana…" still
    // greets, so the cut comes before "la", at 3.
    for (std::size_t next = 1; next < sentence.words.size(); ++next)
        if (sentence.words[next].start_ns - sentence.words[next - 1].end_ns >= BREATH &&
            !greets(plain_sentence(part_of(sentence, next, sentence.words.size()).text)))
            return next;
    // No cut can come before the first word, so 0 is free to mean that there is none.
    return 0;
}

// Whether the speaker says both in one breath.
bool goes_on(const TranscriptSegment& segment, const TranscriptSegment& next)
{
    // A segment of fewer than 45 words wasn't ended by its length, so its end is taken as meant.
    // The next one needs words because heard_sentences takes its first part to join it on.
    return segment.words.size() >= CLOSED_BY_LENGTH && !next.words.empty() && !ends_sentence(segment.text) &&
           next.start_ns - segment.end_ns < PAUSE;
}

// Whether somebody or something has written where sentences end. A recogniser that writes no full stops may
// still hear a question now and then.
bool has_marks(const std::vector<TranscriptSegment>& sentences)
{
    // On average there must be a mark in every 60 words: two marks are enough for 120 words but
    // not for 121.
    constexpr std::size_t MOST_WORDS = 60;
    std::size_t words = 0;
    std::size_t marks = 0;
    for (const TranscriptSegment& sentence : sentences)
        for (const std::string_view word : text::split_white_space(sentence.text)) {
            ++words;
            // The ellipsis has several bytes in UTF-8, and find_first_of would match each of them
            // alone, so it is looked for as a whole. A word counts once, however many marks it
            // has.
            marks += word.find_first_of(".?!") != word.npos || word.find("…") != word.npos;
        }
    return marks > 0 && words <= marks * MOST_WORDS;
}

// Zero for the first word and after a word that leads on, so that a speaker who hesitates there
// gets neither a full stop nor a comma.
std::int64_t pause_before(const std::vector<Word>& words, std::size_t index)
{
    return index > 0 && !leads_on(words[index - 1].text) ? words[index].start_ns - words[index - 1].end_ns
                                                         : 0;
}

// Of somebody who hardly pauses, a long sentence ends where he does so longest, or before a "pero".
void divide_long(const std::vector<Word>& words, std::size_t first, std::size_t end,
                 std::vector<std::size_t>& ends)
{
    constexpr std::size_t LONGEST = 18;
    constexpr std::size_t SHORTEST = 5;
    constexpr std::int64_t LEAST = 80'000'000;
    constexpr std::string_view GOING_ON[] = {"pero", "entonces", "pues", "ademas"};
    // Pairs compare by the pause first, so a "pero" decides only between equal pauses. Those under
    // 80 milliseconds all count as zero, which lets it win over tiny gaps.
    const auto parts = [&](std::size_t index) {
        const std::int64_t pause = pause_before(words, index);
        return std::pair(pause >= LEAST ? pause : 0,
                         !leads_on(words[index - 1].text) &&
                             is_one_of(plain_letters(words[index].text), GOING_ON));
    };
    // Candidates leave at least five words on each side, so first is never one of them and can
    // stand for "none found". Of 20 words, places 5 to 15 are tried. Of equals the earliest wins,
    // as only a greater one replaces it.
    std::size_t best = first;
    if (end - first > LONGEST)
        for (std::size_t index = first + SHORTEST; index + SHORTEST <= end; ++index)
            if (parts(index) > (best == first ? std::pair(std::int64_t(0), false) : parts(best)))
                best = index;
    if (best == first)
        return ends.push_back(end);
    // The front part goes first, which keeps the ends in rising order. Both parts are shorter than
    // the whole, so this comes to an end.
    divide_long(words, first, best, ends);
    divide_long(words, best, end, ends);
}

// Where each sentence ends, as far as the speaker's pauses tell.
std::vector<std::size_t> sentence_ends(const std::vector<Word>& words)
{
    constexpr std::int64_t BREATH = 200'000'000;
    constexpr std::int64_t SHORT_PAUSE = 400'000'000;
    std::vector<std::size_t> ends;
    std::string said;
    std::size_t first = 0;
    for (std::size_t index = 0; index < words.size(); ++index) {
        // A pause of 0.4 seconds ends a sentence, after a question 0.2 will do, and a written mark
        // needs none.
        const std::int64_t pause = pause_before(words, index);
        // Nobody answers in the breath in which he asks.
        if (index > 0 && (pause >= SHORT_PAUSE || (pause >= BREATH && asks(said)) ||
                          ends_sentence(words[index - 1].text))) {
            // The exchange hands over the old start and sets the new one in the same step.
            divide_long(words, std::exchange(first, index), index, ends);
            said.clear();
        }
        said += (said.empty() ? "" : " ") + words[index].text;
    }
    // The last sentence has no pause behind it that the loop could see. Without words this still
    // gives one end, 0.
    divide_long(words, first, words.size(), ends);
    return ends;
}

bool pauses_behind(const std::vector<TranscriptSegment>& sentences, std::size_t index)
{
    const TranscriptSegment& sentence = sentences[index];
    // The last sentence has nothing behind it and counts as followed by a pause. One without words
    // gives no times to go by and doesn't count.
    return !sentence.words.empty() &&
           (index + 1 == sentences.size() || (!leads_on(sentence.words.back().text) &&
                                              sentences[index + 1].start_ns - sentence.end_ns >= PAUSE));
}

}

std::vector<TranscriptSegment> heard_sentences(const std::vector<TranscriptSegment>& segments)
{
    std::vector<TranscriptSegment> sentences;
    for (std::size_t index = 0; index < segments.size(); ++index) {
        auto parts = divide_at_pauses(segments[index]);
        auto part = parts.begin();
        // Asked of the segments and not of their parts, because the length that closed a segment
        // is only to be seen there. What is joined on goes to the last sentence as it stands and
        // isn't searched for a greeting.
        if (index > 0 && goes_on(segments[index - 1], segments[index]))
            append(sentences.back(), *part++);
        for (; part != parts.end(); ++part) {
            const std::size_t greeting = end_of_greeting(*part);
            // The part is moved only where there is no greeting, as both halves are still read
            // from it otherwise.
            if (greeting > 0)
                sentences.push_back(part_of(*part, 0, greeting));
            sentences.push_back(greeting > 0 ? part_of(*part, greeting, part->words.size())
                                             : std::move(*part));
        }
    }
    return sentences;
}

std::vector<TranscriptSegment> heard_around(const std::vector<TranscriptSegment>& segments,
                                            const TimeRange& range)
{
    const auto has_words = [](const TranscriptSegment& segment) { return !segment.words.empty(); };
    // The segments have to be in order of time. For a range from 20 to 30 seconds this takes those
    // that end after 15 and start before 35.
    auto first = std::ranges::find_if(
        segments, [&](const TranscriptSegment& segment) { return segment.end_ns > range.start_ns - AROUND; });
    auto end = std::find_if(first, segments.end(), [&](const TranscriptSegment& segment) {
        return segment.start_ns >= range.end_ns + AROUND;
    });
    // One more each way: it may go on, and the first sentence of all depends on none.
    while (first != segments.begin() && !has_words(*--first)) {
    }
    // Segments without words are passed over, so that the extra one behind is one in which
    // something is said.
    end = std::find_if(end, segments.end(), has_words);
    if (end != segments.end())
        ++end;
    return heard_sentences({first, end});
}

std::string text_of_rest(const std::vector<Word>& words, const std::function<bool(const Word&)>& is_left)
{
    constexpr std::string_view MARKS = ".,;:?!…";
    std::string text;
    for (const Word& word : words)
        if (is_left(word) && !word.text.empty()) {
            // No blank before a comma, and no comma before everything.
            const bool is_mark = MARKS.find(word.text.front()) != std::string_view::npos;
            // While nothing has been kept yet, a word that begins with a mark is left out
            // altogether.
            if (!text.empty() || !is_mark)
                text += (text.empty() || is_mark ? "" : " ") + word.text;
        }
    // Past this line at least one word was kept, so words has a first and a last one to look at
    // below.
    if (text.empty())
        return text;
    // If the old beginning is gone and had a capital letter, the new one gets it: from "Bueno, hay
    // que ir" without its first word comes "Hay que ir". A beginning in lower case stays so.
    if (!is_left(words.front())) {
        const auto first_of = [](std::string_view sentence) {
            const auto letters = text::words(sentence);
            return letters.empty() ? std::string_view() : text::first_characters(letters.front(), 1);
        };
        const std::string_view letter = first_of(text);
        const std::string_view old = first_of(words.front().text);
        // The letter is a view into text, which gives its place and its length in bytes, as an
        // accented one has more than one.
        if (!letter.empty() && !old.empty() && text::lower(old) != old)
            text.replace(static_cast<std::size_t>(letter.data() - text.data()), letter.size(),
                         text::upper(letter));
    }
    for (const std::string_view mark : {"¿", "¡"})
        if (words.front().text.starts_with(mark) && !text.starts_with(mark) && text.find(mark) == text.npos &&
            text.ends_with(mark == "¿" ? '?' : '!'))
            text.insert(0, mark);
    // The mark went with the last word. A comma left hanging has to go before the new mark, so
    // "Hay que ir," becomes "Hay que ir." and not "Hay que ir,.".
    if (!is_left(words.back()) && ends_sentence(words.back().text) && !ends_sentence(text)) {
        text.erase(text.find_last_not_of(" ,;:") + 1);
        text += text.starts_with("¿") ? '?' : '.';
    }
    return text;
}

bool counts_what_follows(std::string_view sentence, std::string_view next)
{
    constexpr std::string_view FIRST[] = {"primero",    "primera", "el primero", "la primera",
                                          "lo primero", "uno",     "la una",     "numero uno"};
    const std::string text = plain_sentence(sentence);
    // Both are needed: a number in the first sentence and a count that starts in the next. "La
    // primera" alone may refer to something else.
    return (has_digit(text) || contains_phrase(text, NUMBER_WORDS)) &&
           opening_phrase(plain_sentence(next), FIRST);
}

bool is_closed(const std::vector<TranscriptSegment>& sentences, std::size_t index)
{
    // Even a full stop doesn't close a sentence whose count is still to come, since alone it would
    // promise three things and tell none.
    if (index + 1 < sentences.size() && counts_what_follows(sentences[index].text, sentences[index + 1].text))
        return false;
    // Pauses count only where the sentences as a whole have no marks. Where somebody wrote them, a
    // missing one means that the speaker goes on.
    return ends_sentence(sentences[index].text) || (!has_marks(sentences) && pauses_behind(sentences, index));
}

bool asks(std::string_view sentence)
{
    constexpr std::string_view BEFORE[] = {"y", "pues", "entonces", "por", "para", "a", "de", "con"};
    // With a mark, its place decides: "¿Vale? Vamos." has one but doesn't end as a question.
    if (sentence.find('?') != std::string_view::npos)
        return text::trim(sentence).ends_with('?');
    for (const std::string_view word : text::words(sentence)) {
        if (is_question_word(word))
            return true;
        // Small words may stand before the question word, as in "y cuándo hay que ir". Any other
        // word first means that nothing is asked, even if a question word comes later.
        if (!is_one_of(text::lower(word), BEFORE))
            return false;
    }
    return false;
}

std::string with_marks(const std::vector<Word>& words)
{
    constexpr std::int64_t BREATH = 200'000'000;
    std::string text;
    const auto ends = sentence_ends(words);
    // The index runs on from one sentence to the next, as each end is also the next start.
    for (std::size_t part = 0, index = 0; part < ends.size(); ++part) {
        std::string sentence;
        for (; index < ends[part]; ++index)
            sentence += fmt::format("{}{}",
                                    sentence.empty()                       ? ""
                                    : pause_before(words, index) >= BREATH ? ", "
                                                                           : " ",
                                    words[index].text);
        // The first letter is looked for among the words, so that an opening mark before it isn't
        // taken for it.
        if (const auto letters = text::words(sentence); !letters.empty()) {
            const std::string_view letter = text::first_characters(letters.front(), 1);
            sentence.replace(static_cast<std::size_t>(letter.data() - sentence.data()), letter.size(),
                             text::upper(letter));
        }
        text += fmt::format("{}{}", text.empty() ? "" : " ",
                            ends_sentence(sentence) ? sentence
                            : asks(sentence)        ? fmt::format("¿{}?", sentence)
                                                    : sentence + ".");
    }
    return text;
}

std::vector<TranscriptSegment> told_sentences(const std::vector<TranscriptSegment>& segments)
{
    const auto heard = heard_sentences(segments);
    std::vector<std::string_view> texts;
    for (const TranscriptSegment& sentence : heard)
        texts.push_back(sentence.text);
    const auto small_talk = find_small_talk(texts);
    // If everything is small talk, nothing is left out, so a talk of mere greetings doesn't end up
    // empty.
    const bool is_all = std::ranges::find(small_talk, false) == small_talk.end();
    const bool is_written = has_marks(heard);
    std::vector<TranscriptSegment> told;
    for (std::size_t index = 0; index < heard.size(); ++index) {
        if (small_talk[index] && !is_all)
            continue;
        TranscriptSegment sentence = heard[index];
        // Also true where the speaker runs straight on: a full stop there would claim an end that
        // nobody heard.
        const bool is_marked = is_written || !pauses_behind(heard, index);
        std::string_view previous;
        const auto tells = [&](const Word& word) {
            // Passes the word before this one and remembers this one for the next call, so the
            // words have to be gone through once and in order.
            return !is_hesitation(word.text, std::exchange(previous, word.text));
        };
        // Kept as a list because the test depends on the word before, while text_of_rest and the
        // copy below ask about the same words again.
        std::vector<bool> is_kept;
        std::ranges::transform(sentence.words, std::back_inserter(is_kept), tells);
        if (std::ranges::find(is_kept, false) != is_kept.end()) {
            const auto is_left = [&](const Word& word) {
                // The place comes from the address, so this works only for words that lie in
                // sentence.words itself and not for copies of them.
                return is_kept[static_cast<std::size_t>(&word - sentence.words.data())];
            };
            sentence.text = text_of_rest(sentence.words, is_left);
            std::vector<Word> left;
            std::ranges::copy_if(sentence.words, std::back_inserter(left), is_left);
            // Comes after the text is made, as is_left needs the old list. The sentence keeps its
            // start and end, which still include what was taken out.
            sentence.words = std::move(left);
        }
        if (!is_marked && !sentence.words.empty())
            sentence.text = with_marks(sentence.words);
        // A sentence of mere hesitations has no text left and is dropped.
        if (!sentence.text.empty())
            told.push_back(std::move(sentence));
    }
    return told;
}

std::vector<bool> find_small_talk(const std::vector<std::string_view>& sentences)
{
    return SmallTalk(sentences).find();
}

}
