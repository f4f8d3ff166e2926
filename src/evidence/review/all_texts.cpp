#include "evidence/review/all_texts.h"

#include "core/text.h"
#include "domain/pieces.h"
#include "domain/spanish/prose.h"
#include "evidence/claims/runs.h"
#include "evidence/references/references.h"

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

// Nothing where no signature has kept any.
std::optional<std::vector<std::string>> signed_sentences(Queries& database, const std::string& piece_id)
{
    const auto kept = database.query_first<std::string>(
        "SELECT sentences FROM evidence_signed_texts JOIN review_events ON id = review_event_id "
        "WHERE piece_id = ? ORDER BY data ->> 'signed_at' DESC LIMIT 1",
        piece_id);
    return kept ? std::optional(from_json<std::vector<std::string>>(*kept)) : std::nullopt;
}

}

WholeText whole_text(AppContext& context, const PieceArg& args)
{
    const PieceContent content = read_content(context, args.piece_id);
    const auto decks = decks_of_piece(context, args.piece_id).value_or(std::vector<DeckText>());
    WholeText text = {.lines = Reader(context, content, decks).read(leaving_with(context, content, decks))};
    const auto before = signed_sentences(context, args.piece_id);
    if (!before)
        return text;
    const std::set<std::string> known(before->begin(), before->end());
    std::set<std::string> now;
    for (LeavingLine& line : text.lines)
        for (MarkedSentence& sentence : line.sentences) {
            sentence.is_new = !known.contains(key_of(sentence));
            now.insert(key_of(sentence));
        }
    std::ranges::copy_if(*before, std::back_inserter(text.gone),
                         [&](const std::string& sentence) { return !now.contains(sentence); });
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
