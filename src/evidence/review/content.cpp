#include "evidence/review/content.h"

#include "core/text.h"
#include "domain/pieces.h"
#include "domain/records/sources.h"
#include "domain/sessions/transcripts.h"
#include "domain/spoken_words.h"
#include "domain/timeline/reading.h"
#include "domain/timeline/texts.h"
#include "evidence/claims/scopes.h"
#include "evidence/review/interests.h"

namespace vellamor::evidence
{

// As long as any recording.
static constexpr std::int64_t LAST = std::numeric_limits<std::int64_t>::max() / 4;

PieceContent read_content(Queries& database, const std::string& piece_id)
{
    PieceContent content = {.piece = store::get<ContentPiece>(database, piece_id), .script = {}, .edl = {}};
    if (content.piece.script_id)
        content.script = store::find<Script>(database, *content.piece.script_id);
    if (content.piece.edl_id)
        content.edl = store::find<EditDecisionList>(database, *content.piece.edl_id);
    return content;
}

// Puts parts together and knows where each begins.
class Parts
{
public:
    explicit Parts(ScanSubject subject) { text.subject = std::move(subject); }

    void add(std::string_view words, LeavingPlace place, char between = '\n')
    {
        if (!text.text.empty()) {
            text.text += between;
            ++length;
        }
        place.start = length;
        text.places.push_back(std::move(place));
        text.text += words;
        length += text::length(words);
    }

    LeavingText text;

private:
    std::size_t length = 0;
};

// Files get their names from the title. References and declared interests go along: what a literature service
// knows is public, but what the author has typed may name anybody.
static LeavingText side_texts(Queries& database, const PieceContent& content,
                              const std::vector<DeckText>& decks)
{
    const ContentPiece& piece = content.piece;
    Parts parts({"piece", piece.id});
    parts.add(piece.title, {.part = LeavingPart::TITLE});
    for (const std::string& id : sources_of_piece(content, claims_of_piece(database, piece), decks))
        if (const auto source = store::find<SourceRecord>(database, id);
            source && source->provider == SourceProvider::MANUAL)
            parts.add(fmt::format("{}\n{}", source->title, source->journal.value_or("")),
                      {.part = LeavingPart::REFERENCE, .id = id});
    if (const auto interests = declared_interests(database); !interests.empty()) {
        const InterestSearch search(text_of_piece(database, content, decks));
        for (const ConflictDisclosure& interest : interests)
            if (search.concerns(interest))
                parts.add(statement_of(interest), {.part = LeavingPart::INTEREST, .id = interest.id});
    }
    return std::move(parts.text);
}

// By the words of the transcript, which may be heard though no subtitle shows them.
static LeavingText speech(Queries& database, const PieceContent& content)
{
    Parts parts({std::string(SPEECH), content.piece.id});
    const auto transcript = sessions::latest_transcript(database, *content.piece.session_id);
    if (!transcript)
        return std::move(parts.text);
    const auto stretches = content.edl ? timeline::audible_stretches(*content.edl)
                                       : std::vector<timeline::Stretch>{{{0, LAST}, {0, LAST}}};
    for (const TranscriptSegment& segment : transcript->segments)
        for (const SpokenWord& word : words_in_piece(stretches, segment))
            parts.add(text::trim(word.text),
                      {.part = LeavingPart::SPEECH, .id = {}, .at_ns = word.piece.start_ns}, ' ');
    return std::move(parts.text);
}

std::vector<LeavingText> leaving_texts(Queries& database, const PieceContent& content,
                                       const std::vector<DeckText>& decks)
{
    const auto& [piece, script, edl] = content;
    std::vector<LeavingText> texts = {side_texts(database, content, decks)};
    if (piece.session_id && pieces::is_video(piece.kind))
        texts.push_back(speech(database, content));
    if (script)
        texts.push_back({{"script", script->id}, text_without_notes(*script), {}});
    if (edl)
        texts.push_back({{"edl", edl->id}, timeline::texts_in_picture(*edl), {}});
    return texts;
}

std::string text_of_piece(Queries& database, const PieceContent& content, const std::vector<DeckText>& decks)
{
    std::string text = content.piece.title;
    const auto add = [&text](std::string_view part) {
        text += '\n';
        text += part;
    };
    for (const DeckText& deck : decks) {
        add(deck.title);
        for (const DeckTextElement& element : deck.elements)
            add(element.text);
    }
    if (content.script)
        add(plain_text(*content.script));
    if (content.piece.session_id && pieces::is_video(content.piece.kind))
        if (const auto transcript = sessions::latest_transcript(database, *content.piece.session_id))
            for (const TranscriptSegment& segment : transcript->segments)
                add(segment.text);
    return text;
}

std::set<std::string> sources_of_piece(const PieceContent& content, const std::vector<Claim>& claims,
                                       const std::vector<DeckText>& decks)
{
    std::set<std::string> ids;
    for (const Claim& claim : claims)
        for (const ClaimLink& link : claim.links)
            ids.insert(link.source_id);
    for (const DeckText& deck : decks)
        ids.insert(deck.source_ids.begin(), deck.source_ids.end());
    if (content.script)
        for (const Scene& scene : content.script->scenes)
            for (const ScriptBlock& block : scene.blocks)
                ids.insert(block.source_ids.begin(), block.source_ids.end());
    if (content.edl)
        for (const auto& citation : timeline::items<CitationItem>(*content.edl, timeline::Hidden::INCLUDED))
            ids.insert(citation.content.source_id);
    return ids;
}

}
