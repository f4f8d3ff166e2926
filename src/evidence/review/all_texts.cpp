#include "evidence/review/all_texts.h"

#include "core/text.h"
#include "domain/pieces.h"
#include "domain/spanish/prose.h"
#include "evidence/claims/runs.h"
#include "evidence/claims/sentences.h"
#include "evidence/references/references.h"
#include "evidence/review/signed_speech.h"

#include <set>

namespace vellamor::evidence
{

namespace
{

std::vector<MarkedSentence> sentences_of(const LeavingText& text)
{
    std::vector<MarkedSentence> sentences;
    // A reference is full of stops.
    if (text.part == LeavingPart::REFERENCE)
        return {{text.text}};
    const std::string_view whole = text.text;
    std::size_t start = 0;
    for (const std::string_view sentence : prose::statements(whole)) {
        const auto end = static_cast<std::size_t>(sentence.data() + sentence.size() - whole.data());
        sentences.push_back({std::string(whole.substr(start, end - start))});
        start = end;
    }
    if (start < whole.size())
        sentences.push_back({std::string(whole.substr(start))});
    return sentences;
}

class Reader
{
public:
    Reader(Queries& database, const PieceContent& content, const std::vector<DeckText>& decks)
        : database(database), content(content), decks(decks)
    {
    }

    std::vector<LeavingLine> read(const std::vector<Leaving>& with_piece)
    {
        const bool is_film =
            pieces::is_video(content.piece.kind) && (content.edl || content.piece.session_id);
        for (const Leaving& leaving : with_piece)
            for (const LeavingText& text : leaving.texts)
                // What somebody read from the sheet is heard in the film, or isn't in it.
                if (!is_film || text.part != LeavingPart::PASSAGE)
                    add(text);
        for (const DeckText& deck : decks)
            for (const LeavingText& text : deck.leaving.texts)
                if (text.slide_number > 0 || text.part == LeavingPart::NAME)
                    add(text, deck.deck_id);
        // Titles first, then the text itself, and last what goes along.
        std::ranges::stable_sort(lines, {}, [](const LeavingLine& line) {
            return std::pair(line.part != LeavingPart::TITLE,
                             line.part == LeavingPart::REFERENCE || line.part == LeavingPart::INTEREST);
        });
        return std::move(lines);
    }

private:
    void add(LeavingText text, const std::optional<std::string>& deck = {})
    {
        if (text.part == LeavingPart::REFERENCE) {
            const auto source = store::find<SourceRecord>(database, text.id);
            if (!source || leaves_without_references())
                return;
            text.text = format_vancouver(*source);
        }
        lines.push_back({.part = text.part,
                         .sentences = sentences_of(text),
                         .id = text.id,
                         .deck_id = deck,
                         .slide_number = text.slide_number,
                         .at_ns = text.at_ns,
                         .recorded = text.recorded});
    }

    bool leaves_without_references()
    {
        if (!has_no_references)
            has_no_references =
                database
                    .query_first<int>(
                        "SELECT 1 FROM publication_meta WHERE piece_id = ? AND NOT include_references",
                        content.piece.id)
                    .has_value();
        return *has_no_references;
    }

    Queries& database;
    const PieceContent& content;
    const std::vector<DeckText>& decks;
    std::vector<LeavingLine> lines;
    std::optional<bool> has_no_references;
};

std::string key_of(const MarkedSentence& sentence)
{
    return text::join(text::split_white_space(sentence.text), " ");
}

// The last that has kept what left.
std::optional<ReviewEvent> last_signature(Queries& database, const std::string& piece_id)
{
    const auto id = database.query_first<std::string>(
        "SELECT id FROM evidence_signed_texts JOIN review_events ON id = review_event_id "
        "WHERE piece_id = ? ORDER BY data ->> 'signed_at' DESC LIMIT 1",
        piece_id);
    return id ? store::find<ReviewEvent>(database, *id) : std::nullopt;
}

}

WholeText whole_text(AppContext& context, const PieceArg& args)
{
    const PieceContent content = read_content(context, args.piece_id);
    const auto decks = decks_of_piece(context, args.piece_id).value_or(std::vector<DeckText>());
    WholeText text = {.lines = Reader(context, content, decks).read(leaving_with(context, content, decks))};
    const auto signature = last_signature(context, args.piece_id);
    if (!signature)
        return text;
    const auto before = sentences_of_signature(context, signature->id).value_or(std::vector<std::string>());
    const SignedSpeech speech(context, *signature, content.piece);
    const std::set<std::string> known(before.begin(), before.end());
    std::set<std::string> now;
    std::set<std::string> heard;
    for (LeavingLine& line : text.lines)
        for (MarkedSentence& sentence : line.sentences) {
            const bool is_heard = line.part == LeavingPart::SPEECH;
            sentence.is_new = !known.contains(key_of(sentence)) &&
                              !(is_heard && speech.is_mere_correction(sentence.text, true));
            now.insert(key_of(sentence));
            if (is_heard)
                heard.insert(sentence_key(sentence.text));
        }
    std::ranges::copy_if(before, std::back_inserter(text.gone), [&](const std::string& sentence) {
        return !now.contains(sentence) &&
               !speech.is_mere_correction(sentence, heard.contains(sentence_key(sentence)));
    });
    return text;
}

void keep_signed_sentences(Transaction& transaction, const ReviewEvent& event, const Reviewed& reviewed)
{
    std::vector<std::string> sentences;
    std::set<std::string> seen;
    for (const LeavingLine& line :
         Reader(transaction, reviewed.content, reviewed.decks).read(reviewed.leaving))
        for (const MarkedSentence& sentence : line.sentences)
            if (const std::string key = key_of(sentence); seen.insert(key).second)
                sentences.push_back(key);
    transaction.execute("INSERT INTO evidence_signed_texts (review_event_id, sentences) VALUES (?, ?)",
                        event.id, to_json(sentences));
}

}
