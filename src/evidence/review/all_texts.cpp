/*
 * Lays out the text that leaves with a piece as lines of sentences, and marks what is new or gone
 * since the last signature that kept its sentences. whole_text gathers piece, decks, claims and
 * companions, lets Reader order them, and then compares the result with that signature. When a
 * piece is signed, keep_signed_sentences sends the reviewed content through the same Reader and
 * stores the sentences under key_of. Both sides must go on using the same cuts and keys, or
 * unchanged text would appear as new. name_sources adds citations and returns the text read
 * afresh.
 */
#include "evidence/review/all_texts.h"

#include "core/text.h"
#include "domain/pieces.h"
#include "domain/spanish/prose.h"
#include "evidence/claims/decisions.h"
#include "evidence/claims/rules.h"
#include "evidence/claims/runs.h"
#include "evidence/claims/sentences.h"
#include "evidence/references/references.h"
#include "evidence/review/signed_speech.h"

#include <set>

namespace vellamor::evidence
{

namespace
{

// Cuts the text without losing anything: a sentence begins where the last one ended, so joined
// together they give the original again. If "Uno." and "Dos." are found in "Uno.  Dos.", the
// second piece is "  Dos.", with its spaces.
std::vector<MarkedSentence> sentences_of(const LeavingText& text)
{
    std::vector<MarkedSentence> sentences;
    // A reference is full of stops.
    if (text.part == LeavingPart::REFERENCE)
        return {{text.text}};
    const std::string_view whole = text.text;
    std::size_t start = 0;
    for (const std::string_view sentence : prose::statements(whole)) {
        // The subtraction only works because the sentences are views into whole. Copies would make
        // the pointers unrelated.
        const auto end = static_cast<std::size_t>(sentence.data() + sentence.size() - whole.data());
        sentences.push_back({std::string(whole.substr(start, end - start))});
        start = end;
    }
    // Whatever follows the last sentence found is kept as one more, and so is a text in which none
    // was found.
    if (start < whole.size())
        sentences.push_back({std::string(whole.substr(start))});
    return sentences;
}

// Collects the lines of one piece. It keeps references to its arguments, which must outlive it,
// and read gives its lines away, so one Reader serves for one reading.
class Reader
{
public:
    Reader(const PieceContent& content, const std::vector<DeckText>& decks, const TextCompanions& companions)
        : content(content), decks(decks), companions(companions)
    {
    }

    std::vector<LeavingLine> read(const std::vector<Leaving>& with_piece)
    {
        // A video kind alone isn't enough: until there is an edit or a session, the passages are
        // still shown.
        const bool is_film =
            pieces::is_video(content.piece.kind) && (content.edl || content.piece.session_id);
        // References and interests are skipped here because they are added from the companions
        // below; taking both would list them twice.
        for (const Leaving& leaving : with_piece)
            for (const LeavingText& text : leaving.texts)
                // What somebody read from the sheet is heard in the film, or isn't in it.
                if ((!is_film || text.part != LeavingPart::PASSAGE) && text.part != LeavingPart::REFERENCE &&
                    text.part != LeavingPart::INTEREST)
                    add(text);
        // From a deck come the texts on a numbered slide and its name. They carry the deck's id,
        // which lines of the piece itself lack.
        for (const DeckText& deck : decks)
            for (const LeavingText& text : deck.leaving.texts)
                if (text.slide_number > 0 || text.part == LeavingPart::NAME)
                    add(text, deck.deck_id);
        for (const PrintedReference& reference : companions.references)
            add({.part = LeavingPart::REFERENCE, .text = reference.text, .id = reference.source_id});
        for (const std::string& interest : companions.interests)
            add({.part = LeavingPart::INTEREST, .text = interest});
        // Titles first, then the text itself, and last what goes along.
        std::ranges::stable_sort(lines, {}, [](const LeavingLine& line) {
            // False sorts before true: a title gives (false, false), ordinary text (true, false),
            // references and interests (true, true). The sort is stable, so within each group the
            // order of adding remains, with references before interests.
            return std::pair(line.part != LeavingPart::TITLE,
                             line.part == LeavingPart::REFERENCE || line.part == LeavingPart::INTEREST);
        });
        // A member isn't moved on return by itself; without std::move all lines would be copied.
        return std::move(lines);
    }

private:
    void add(const LeavingText& text, const std::optional<std::string>& deck = {})
    {
        // Text with nothing visible in it makes no line, so it can't count as new or gone either.
        if (text::trim(text::visible(text.text)).empty())
            return;
        lines.push_back({.part = text.part,
                         .sentences = sentences_of(text),
                         .id = text.id,
                         .deck_id = deck,
                         .slide_number = text.slide_number,
                         .at_ns = text.at_ns,
                         .recorded = text.recorded});
    }

    const PieceContent& content;
    const std::vector<DeckText>& decks;
    const TextCompanions& companions;
    std::vector<LeavingLine> lines;
};

// What two sentences are compared by. Runs of white space become one space and the ends are
// trimmed, so "  Dos\n tres." equals "Dos tres." and a mere change of layout isn't news.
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

// Earlier signatures kept the references of a text in the words of a long list, in which they never left.
static std::set<std::string> in_a_long_list(Queries& database, const std::vector<Leaving>& leaving)
{
    // Builds the keys from the Vancouver form, not from the text that leaves now, since that is
    // how the old lists had them. A source no longer in the store is passed over.
    std::set<std::string> sentences;
    for (const Leaving& part : leaving)
        for (const LeavingText& text : part.texts)
            if (text.part == LeavingPart::REFERENCE)
                if (const auto source = store::find<SourceRecord>(database, text.id))
                    sentences.insert(key_of({format_vancouver(*source)}));
    return sentences;
}

static void mark_what_is_new(Queries& database, const ContentPiece& piece,
                             const std::vector<Leaving>& leaving, WholeText& text)
{
    // Without such a signature there is nothing to compare with: is_new stays false throughout and
    // gone stays empty.
    const auto signature = last_signature(database, piece.id);
    if (!signature)
        return;
    const auto before = sentences_of_signature(database, signature->id).value_or(std::vector<std::string>());
    const SignedSpeech speech(database, *signature, piece);
    const std::set<std::string> known(before.begin(), before.end());
    // In a publication, a reference also counts as known if its Vancouver form was signed, even
    // when the line now words it differently.
    const auto was_listed = [&](const LeavingLine& line) {
        const auto source = line.part == LeavingPart::REFERENCE && pieces::is_publication(piece.kind)
                                ? store::find<SourceRecord>(database, line.id)
                                : std::nullopt;
        return source && known.contains(key_of({format_vancouver(*source)}));
    };
    // Starts with the references as the old lists had them, so that they aren't reported as gone
    // merely because they are written differently now.
    std::set<std::string> now =
        pieces::is_publication(piece.kind) ? in_a_long_list(database, leaving) : std::set<std::string>();
    // Spoken sentences under sentence_key, a different key from the one in now. It tells the check
    // below whether an old sentence is still heard.
    std::set<std::string> heard;
    for (LeavingLine& line : text.lines)
        for (MarkedSentence& sentence : line.sentences) {
            const bool is_heard = line.part == LeavingPart::SPEECH;
            // New means that the key wasn't signed, the line isn't a reference listed earlier,
            // and, for speech alone, that it doesn't merely correct what was signed.
            sentence.is_new = !known.contains(key_of(sentence)) && !was_listed(line) &&
                              !(is_heard && speech.is_mere_correction(sentence.text, true));
            now.insert(key_of(sentence));
            if (is_heard)
                heard.insert(sentence_key(sentence.text));
        }
    // The other direction. If "A." and "B." were signed and "A." and "C." leave now, "C." was
    // marked above and "B." lands here, unless it was only corrected. The order is that of the
    // signature.
    std::ranges::copy_if(before, std::back_inserter(text.gone), [&](const std::string& sentence) {
        return !now.contains(sentence) &&
               !speech.is_mere_correction(sentence, heard.contains(sentence_key(sentence)));
    });
}

// One finding of a changed text is enough for the claim to back nothing, whatever its links say.
// Otherwise full or partial support counts, and other relations don't.
static bool is_backed_by(const Claim& claim, const std::string& source_id)
{
    return std::ranges::none_of(claim.findings, is_text_change) &&
           std::ranges::any_of(claim.links, [&](const ClaimLink& link) {
               return link.source_id == source_id && (link.relation == EvidenceRelation::SUPPORTS ||
                                                      link.relation == EvidenceRelation::PARTIALLY_SUPPORTS);
           });
}

// Where the author wants no references at all, none is missing.
static std::vector<UnnamedSource> unnamed_sources(Queries& database, const ContentPiece& piece,
                                                  const std::vector<Claim>& claims,
                                                  const TextCompanions& companions)
{
    if (!database.query_first<int>("SELECT 1 FROM publication_meta WHERE piece_id = ? AND include_references",
                                   piece.id))
        return {};
    std::vector<UnnamedSource> sources;
    // Several claims may rest on the same source, so one already collected is skipped, as is one
    // already printed among the references.
    for (const Claim& claim : claims)
        for (const ClaimLink& link : claim.links)
            if (is_backed_by(claim, link.source_id) &&
                std::ranges::find(companions.references, link.source_id, &PrintedReference::source_id) ==
                    companions.references.end() &&
                std::ranges::find(sources, link.source_id, &UnnamedSource::id) == sources.end())
                if (const auto source = store::find<SourceRecord>(database, link.source_id))
                    sources.push_back({source->id, format_vancouver(*source)});
    return sources;
}

WholeText whole_text(AppContext& context, const PieceArg& args)
{
    // Read before the transaction opens, since decks_of_piece works on the context. No decks is
    // the same as an empty list.
    const auto decks = decks_of_piece(context, args.piece_id).value_or(std::vector<DeckText>());
    // One transaction covers all reads from here on, so that lines, claims and marks describe the
    // same state.
    return context.database.write([&](Transaction& transaction) {
        const PieceContent content = read_content(transaction, args.piece_id);
        const auto leaving = leaving_with(transaction, content, decks);
        const auto claims = claims_of_piece(transaction, content.piece);
        const TextCompanions companions =
            companions_of_piece(context, transaction, content, claims, decks, leaving);
        WholeText text = {.lines = Reader(content, decks, companions).read(leaving)};
        if (pieces::is_publication(content.piece.kind))
            text.unnamed_sources = unnamed_sources(transaction, content.piece, claims, companions);
        // Comes last, as it goes through the lines already laid out and sets their marks in place.
        mark_what_is_new(transaction, content.piece, leaving, text);
        return text;
    });
}

WholeText name_sources(AppContext& context, const NameSourcesArgs& args)
{
    const auto texts = context.services.find<PublicationTexts>();
    // Checked before anything is written, so that no link is settled that couldn't be cited.
    if (!texts)
        throw AppError::not_found("publicación");
    context.database.write([&](Transaction& transaction) {
        const auto claims = claims_of_piece(transaction, find_piece(transaction, args.piece_id));
        std::vector<NewReference> references;
        for (const std::string& id : args.source_ids) {
            // The reference into the vector holds until the next emplace_back, which comes only
            // after the inner loop is done with it.
            NewReference& reference = references.emplace_back(store::get<SourceRecord>(transaction, id).id);
            // A claim already linked to the source passes on its block, if it has one; any other
            // gets its link settled. With claims in blocks b1 and b2 and only the first linked,
            // block_ids holds b1 alone.
            for (const Claim& claim : claims)
                if (std::ranges::find(claim.links, id, &ClaimLink::source_id) == claim.links.end())
                    // The passage cites it from now on, for another of its sentences.
                    settle_link(transaction, claim.id, id);
                else if (claim.script_block_id)
                    reference.block_ids.push_back(*claim.script_block_id);
        }
        // Called once with all sources, in the same transaction that settled the links.
        texts->cite(transaction, args.piece_id, references);
    });
    // Runs after the write has ended, because whole_text opens a transaction of its own.
    return whole_text(context, {args.piece_id});
}

void keep_signed_sentences(Transaction& transaction, const ReviewEvent& event, const Reviewed& reviewed)
{
    std::vector<std::string> sentences;
    std::set<std::string> seen;
    // read returns its lines by value, so the loop may go over them although the Reader is a
    // temporary.
    for (const LeavingLine& line :
         Reader(reviewed.content, reviewed.decks, reviewed.companions).read(reviewed.leaving))
        for (const MarkedSentence& sentence : line.sentences)
            if (const std::string key = key_of(sentence); seen.insert(key).second)
                sentences.push_back(key);
    transaction.execute("INSERT INTO evidence_signed_texts (review_event_id, sentences) VALUES (?, ?)",
                        event.id, to_json(sentences));
}

}
