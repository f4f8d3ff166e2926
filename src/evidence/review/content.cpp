#include "evidence/review/content.h"

#include "domain/records/sources.h"
#include "domain/sessions/transcripts.h"
#include "domain/timeline/reading.h"
#include "domain/timeline/texts.h"
#include "evidence/review/interests.h"

namespace vellamor::evidence
{

PieceContent read_content(Queries& database, const std::string& piece_id)
{
    PieceContent content = {.piece = store::get<ContentPiece>(database, piece_id), .script = {}, .edl = {}};
    if (content.piece.script_id)
        content.script = store::find<Script>(database, *content.piece.script_id);
    if (content.piece.edl_id)
        content.edl = store::find<EditDecisionList>(database, *content.piece.edl_id);
    return content;
}

std::vector<LeavingText> leaving_texts(Queries& database, const PieceContent& content,
                                       const std::vector<DeckText>& decks)
{
    const auto& [piece, script, edl] = content;
    // Files get their names from it, those of a video from that of its edit.
    std::vector<LeavingText> texts = {{{"piece", piece.id}, piece.title}};
    if (edl && edl->title != piece.title)
        texts[0].text += "\n" + edl->title;
    // References and declared interests go along. What a literature service knows is public; what the author
    // has typed may name anybody.
    for (const std::string& id :
         sources_of_piece(content, store::list_by<Claim>(database, "piece_id", piece.id), decks))
        if (const auto source = store::find<SourceRecord>(database, id);
            source && source->provider == SourceProvider::MANUAL)
            texts[0].text += fmt::format("\n{}\n{}", source->title, source->journal.value_or(""));
    if (const auto interests = declared_interests(database); !interests.empty())
        for (const std::string& statement :
             coi_statements(interests, text_of_piece(database, content, decks)))
            texts[0].text += "\n" + statement;
    if (script)
        texts.push_back({{"script", script->id}, text_without_notes(*script)});
    if (edl)
        texts.push_back({{"edl", edl->id}, timeline::texts_in_picture(*edl)});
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
    if (content.piece.session_id)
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
