/*
 * Breaks what a piece says into sentences and notes with them where they stand, and for scripts
 * and decks also which sources they cite. Scripts, recordings, films and decks each have their own
 * function, but all cut the text with prose::statements and build a Statement, whose key lets a
 * sentence be recognised wherever it turns up again. Recordings are first reduced to the words
 * that the edit keeps. Corrected subtitles are set against the speech, and a sentence is reported
 * when one of its words isn't heard around that time.
 */
#include "evidence/claims/statements.h"

#include "core/store/store.h"
#include "core/text.h"
#include "domain/pieces.h"
#include "domain/records/edls.h"
#include "domain/script_text.h"
#include "domain/sessions/transcripts.h"
#include "domain/spanish/prose.h"
#include "domain/spanish/spoken/pauses.h"
#include "domain/spoken_words.h"
#include "evidence/claims/readings.h"
#include "evidence/claims/sentences.h"
#include "evidence/sources/texts.h"

#include <algorithm>
#include <unordered_map>

namespace vellamor::evidence
{

Statement::Statement(std::string_view text) : text(text), key(sentence_key(text)) {}

// Where several sources stand under several claims, only the author can tell which of them backs what.
static EvidenceRelation relation_in(const ScriptBlock& block, const std::vector<std::string_view>& sentences)
{
    const auto is_claim = [](std::string_view sentence) {
        return kind_of(std::string(sentence)).has_value();
    };
    // Two sources under two claims give CONTEXT; two sources under one claim, or one source under
    // two, give SUPPORTS. Sentences for which kind_of finds nothing don't count as claims.
    return block.source_ids.size() > 1 && std::ranges::count_if(sentences, is_claim) > 1
               ? EvidenceRelation::CONTEXT
               : EvidenceRelation::SUPPORTS;
}

std::vector<Statement> written_statements(const Script& script)
{
    std::vector<Statement> statements;
    for (const scripts::ScriptPassage& passage : scripts::passages(script)) {
        const auto sentences = prose::statements(passage.text);
        // A title cites nothing.
        const EvidenceRelation relation =
            passage.block ? relation_in(*passage.block, sentences) : EvidenceRelation::SUPPORTS;
        for (const std::string_view sentence : sentences) {
            Statement& statement = statements.emplace_back(sentence);
            if (!passage.block)
                continue;
            statement.source_ids = passage.block->source_ids;
            statement.cited_as = relation;
            statement.script_block_id = passage.block->id;
        }
    }
    // What a title only says before its text does is claimed there, with its sources.
    std::set<std::string> in_blocks;
    // The keys of all blocks have to be gathered before anything is erased, since a title comes
    // without a block id and may stand before the text that repeats it. A sentence repeated in two
    // blocks stays twice, each time with its own sources.
    for (const Statement& statement : statements)
        if (statement.script_block_id)
            in_blocks.insert(statement.key);
    std::erase_if(statements, [&](const Statement& statement) {
        return !statement.script_block_id && in_blocks.contains(statement.key);
    });
    return statements;
}

// With the words that the piece keeps.
static std::vector<Statement> statements_of(const TranscriptSegment& segment, const std::string& session_id,
                                            const std::vector<timeline::Stretch>& stretches)
{
    std::string text = segment.text;
    TimeRange range = {segment.start_ns, segment.end_ns};
    // Without stretches there is no edit to apply, and the segment counts whole. With them, a
    // segment of which no word is kept says nothing.
    if (!stretches.empty()) {
        const auto words = words_in_piece(stretches, segment);
        if (words.empty())
            return {};
        // The text is put together anew only if words were cut: of five timed words with three
        // kept, it becomes those three. Otherwise the segment's own text stays as it was written.
        if (words.size() < timed_words(segment).size()) {
            text.clear();
            for (const SpokenWord& word : words)
                text.append(text.empty() ? "" : " ").append(text::trim(word.text));
            // In the time of the session, not of the finished film. It runs from the first kept
            // word to the last, including whatever was cut between them.
            range = {words.front().session.start_ns, words.back().session.end_ns};
        }
    }
    std::vector<Statement> statements;
    for (const std::string_view sentence : prose::statements(text)) {
        Statement& statement = statements.emplace_back(sentence);
        statement.session_id = session_id;
        // Sentences of one segment share its range, as they aren't timed one by one.
        statement.media_time_range = range;
    }
    return statements;
}

std::optional<std::vector<Statement>> spoken_statements(Queries& database, const ContentPiece& piece,
                                                        const std::set<std::string>& whole)
{
    const auto transcript = piece.session_id && pieces::is_video(piece.kind)
                                ? sessions::latest_transcript(database, *piece.session_id)
                                : std::nullopt;
    // Not the same as an empty list, which means that there is a transcript but nothing in it was
    // kept.
    if (!transcript)
        return std::nullopt;
    const auto edl = piece.edl_id ? store::find<EditDecisionList>(database, *piece.edl_id) : std::nullopt;
    const auto stretches = edl ? timeline::stretches(*edl) : std::vector<timeline::Stretch>();
    std::vector<Statement> statements;
    for (const TranscriptSegment& segment : transcript->segments) {
        auto said = statements_of(segment, transcript->session_id, stretches);
        const auto parts = spoken::divide_at_pauses(segment);
        // A single known key keeps the whole segment undivided. Dividing it would change the
        // sentences and with them their keys, and what was stored under the old key would no
        // longer be found.
        if (parts.size() > 1 && std::ranges::none_of(said, [&](const Statement& statement) {
                return whole.contains(statement.key);
            })) {
            said.clear();
            for (const TranscriptSegment& part : parts)
                std::ranges::move(statements_of(part, transcript->session_id, stretches),
                                  std::back_inserter(said));
        }
        std::ranges::move(said, std::back_inserter(statements));
    }
    return statements;
}

namespace
{

std::vector<std::string> plain_words(std::string_view text)
{
    std::vector<std::string> words;
    for (const std::string_view word : text::words(text))
        words.push_back(lower_without_marks(word));
    return words;
}

// As long as any recording.
constexpr std::int64_t LAST = std::numeric_limits<std::int64_t>::max() / 4;

// What is heard around a moment.
class Heard
{
public:
    // Times belong to words split at white space, so the text has to be split in the same way
    // first. One of these may hold several plain words, which then share its time. Words without a
    // time are left out.
    explicit Heard(const Leaving& speech)
    {
        for (const LeavingText& sentence : speech.texts) {
            const auto words = text::split_white_space(sentence.text);
            for (std::size_t index = 0; index < words.size() && index < sentence.words_at_ns.size(); ++index)
                for (std::string& word : plain_words(words[index]))
                    times[std::move(word)].push_back(sentence.words_at_ns[index]);
        }
        // has_all searches these lists with lower_bound, which needs them in order.
        for (auto& [word, at] : times)
            std::ranges::sort(at);
    }

    // Looks for the words one by one, in whatever order they were said. A text without words
    // counts as heard.
    bool has_all(std::string_view text, const TimeRange& range) const
    {
        constexpr std::int64_t ROOM = 3'000'000'000;
        return std::ranges::all_of(plain_words(text), [&](const std::string& word) {
            const auto heard = times.find(word);
            if (heard == times.end())
                return false;
            // Takes the first time that isn't too early and then checks that it isn't too late.
            // With 3 seconds of room, a subtitle shown from 10 s to 12 s accepts a word heard from
            // 7 s up to just before 15 s. LAST is a quarter of the largest number, so that adding
            // the room to it can't overflow.
            const auto next = std::ranges::lower_bound(heard->second, range.start_ns - ROOM);
            return next != heard->second.end() && *next < range.end_ns + ROOM;
        });
    }

private:
    std::unordered_map<std::string, std::vector<std::int64_t>> times;
};

// Subtitles break off where they are full, and not where a sentence ends.
void add_corrected_subtitles(const Leaving& film, const Heard& heard, std::vector<Statement>& statements)
{
    std::string text;
    std::map<std::size_t, std::int64_t> starts;
    for (const LeavingText& subtitle : film.texts)
        if (subtitle.part == LeavingPart::SUBTITLE) {
            std::string words = subtitle.text;
            // Line breaks within a subtitle go, because a line break in the joined text marks a
            // possible end of a sentence.
            std::ranges::replace(words, '\n', ' ');
            // What was said before a capital letter may have been cut off without its full stop.
            text += text::is_upper_case(text::first_character(words)) ? '\n' : ' ';
            // Noted after the separator was added, so that the offset is that of the subtitle's
            // first character.
            starts.emplace(text.size(), subtitle.at_ns);
            text += words;
        }
    // From its first subtitle to the one that follows.
    const auto time_of = [&](std::size_t start, std::size_t end) {
        // The subtitle in which the sentence starts gives the beginning, the first one at or after
        // its end gives the end. With subtitles at offsets 1 and 20, shown at 5 s and 8 s, a
        // sentence from 1 to 19 lasts from 5 s to 8 s; one that reaches into the second has no end
        // but LAST.
        const auto next = starts.lower_bound(end);
        return TimeRange{std::prev(starts.upper_bound(start))->second,
                         next == starts.end() ? LAST : next->second};
    };
    for (const std::string_view sentence : prose::statements(text)) {
        // The sentences are views into the joined text, so their distance from its beginning is
        // their offset. The text must not change while they are in use.
        const auto start = static_cast<std::size_t>(sentence.data() - text.data());
        if (!heard.has_all(sentence, time_of(start, start + sentence.size())))
            statements.emplace_back(sentence);
    }
}

}

std::vector<Statement> written_in_film(Queries& database, const ContentPiece& piece)
{
    const auto edl = piece.edl_id && pieces::is_video(piece.kind)
                         ? store::find<EditDecisionList>(database, *piece.edl_id)
                         : std::nullopt;
    if (!edl)
        return {};
    const Leaving film = leaving::of_film(*edl);
    std::vector<Statement> statements;
    // Cards are taken without asking whether somebody says the same; only subtitles are set
    // against the speech.
    for (const LeavingText& text : film.texts)
        if (text.part == LeavingPart::CARD)
            for (const std::string_view sentence : prose::statements(text.text))
                statements.emplace_back(sentence);
    add_corrected_subtitles(film, Heard(leaving::of_speech(database, piece, edl)), statements);
    return statements;
}

std::vector<Statement> shown_statements(const std::string& piece_id, const std::vector<DeckText>& decks)
{
    std::vector<Statement> statements;
    for (const DeckText& deck : decks)
        for (const LeavingText& text : deck.leaving.texts) {
            // Text that isn't marked as a statement, or has slide number 0, yields nothing.
            if (!text.is_statement || text.slide_number == 0)
                continue;
            for (const std::string_view sentence : prose::statements(text.text)) {
                Statement& statement = statements.emplace_back(sentence);
                statement.source_ids = text.source_ids;
                // The claim's id and the time stay empty here. DeckPlace::is_at compares neither
                // of them, so such a place can still be matched with a stored one.
                statement.deck_place = {.claim_id = {},
                                        .piece_id = piece_id,
                                        .deck_id = deck.deck_id,
                                        .slide_id = text.slide_id,
                                        .slide_number = text.slide_number,
                                        .element_id = text.id,
                                        .updated_at = {}};
            }
        }
    return statements;
}
}
