/*
 * Reads a piece with its script and edit list and derives from them what goes out with it: the
 * texts to be searched for personal data, the plain text in which interests are looked for, and
 * the printed references. read_content comes first, as the other functions work on its result,
 * while the callers hand in the claims and the texts of the decks. Source ids are gathered in
 * ordered sets, so a source cited in several places counts once. Two lists of sources are kept
 * apart: the wide one takes in whatever the script cites, and the printed one is narrower.
 */
#include "evidence/review/content.h"

#include "domain/interests.h"
#include "domain/pieces.h"
#include "domain/records/sources.h"
#include "domain/sessions/transcripts.h"
#include "domain/timeline/reading.h"
#include "evidence/claims/rules.h"
#include "evidence/claims/scopes.h"
#include "evidence/references/references.h"
#include "evidence/review/interests.h"

namespace vellamor::evidence
{

PieceContent read_content(Queries& database, const std::string& piece_id)
{
    // The piece itself is fetched with get, its parts with find, so a script or an edit list that
    // is gone from the store leaves an empty optional, just like a piece that never had one.
    PieceContent content = {.piece = store::get<ContentPiece>(database, piece_id), .script = {}, .edl = {}};
    if (content.piece.script_id)
        content.script = store::find<Script>(database, *content.piece.script_id);
    if (content.piece.edl_id)
        content.edl = store::find<EditDecisionList>(database, *content.piece.edl_id);
    return content;
}

// Files get their names from the title. References and declared interests go along.
static Leaving side_texts(Queries& database, const PieceContent& content, const std::vector<DeckText>& decks)
{
    const ContentPiece& piece = content.piece;
    // A pointer and a length, since a single character has no null behind it that would end a
    // string.
    Leaving leaving = {.subject = {"piece", piece.id},
                       .texts = {{.part = LeavingPart::TITLE, .text = piece.title}},
                       .between = {&TEXT_SEPARATOR, 1}};
    // This takes the wide list, so a source that reference_list would leave out for its validation
    // status is still searched. Ids without a record are passed over here; look_at_source reports
    // them.
    for (const std::string& id : sources_of_piece(content, claims_of_piece(database, piece), decks))
        if (const auto source = store::find<SourceRecord>(database, id))
            leaving.texts.push_back(leaving::reference(*source));
    if (content.edl && content.edl->title != piece.title)
        leaving.texts.push_back({.part = LeavingPart::TITLE, .text = content.edl->title});
    const auto declared = declared_interests(database);
    // With nothing declared, the text needn't be put together, which may mean reading a
    // transcript.
    if (declared.empty())
        return leaving;
    // An interest that a deck already shows goes along even if the words of the piece don't
    // mention it.
    std::set<std::string> shown;
    for (const DeckText& deck : decks)
        for (const LeavingText& text : deck.leaving.texts)
            if (text.part == LeavingPart::INTEREST)
                shown.insert(text.id);
    const std::string text = text_of_piece(database, content, decks);
    const interests::Search search(text);
    for (const ConflictDisclosure& interest : declared)
        if (shown.contains(interest.id) || search.concerns(interest))
            leaving.texts.push_back(leaving::interest(interest));
    return leaving;
}

std::vector<Leaving> leaving_with(Queries& database, const PieceContent& content,
                                  const std::vector<DeckText>& decks)
{
    const auto& [piece, script, edl] = content;
    std::vector<Leaving> all = {side_texts(database, content, decks)};
    // The edit list goes in even when it is empty: a recording can have speech before it has been
    // cut.
    if (piece.session_id && pieces::is_video(piece.kind))
        all.push_back(leaving::of_speech(database, piece, edl));
    if (script)
        all.push_back(leaving::of_script(*script));
    if (edl)
        all.push_back(leaving::of_film(*edl));
    return all;
}

// Puts a line break before each part, because short terms are searched as whole words: the title
// "Tos" and a deck "Asma" give "Tos\nAsma", where "TosAsma" would hide both.
std::string text_of_piece(Queries& database, const PieceContent& content, const std::vector<DeckText>& decks)
{
    std::string text = content.piece.title;
    const auto add = [&text](std::string_view part) {
        text += '\n';
        text += part;
    };
    for (const DeckText& deck : decks) {
        add(deck.title);
        // Interests shown by a deck are left out. A statement that names its own entity would
        // otherwise count as the piece speaking of it.
        for (const LeavingText& text : deck.leaving.texts)
            if (text.slide_number > 0 && (text.part == LeavingPart::SLIDE || text.part == LeavingPart::NOTES))
                add(text.text);
    }
    if (content.script)
        add(plain_text(*content.script));
    // Every segment of the latest transcript counts, whatever the edit list keeps of it.
    if (content.piece.session_id && pieces::is_video(content.piece.kind))
        if (const auto transcript = sessions::latest_transcript(database, *content.piece.session_id))
            for (const TranscriptSegment& segment : transcript->segments)
                add(segment.text);
    return text;
}

static void add_cited(std::set<std::string>& ids, const Script& script)
{
    for (const Scene& scene : script.scenes)
        for (const ScriptBlock& block : scene.blocks)
            ids.insert(block.source_ids.begin(), block.source_ids.end());
}

// Leaves the script's citations to the callers, because sources_of_piece always adds them and
// reference_list only sometimes.
static std::set<std::string> sources_but_of_script(const PieceContent& content,
                                                   const std::vector<Claim>& claims,
                                                   const std::vector<DeckText>& decks)
{
    std::set<std::string> ids;
    for (const Claim& claim : claims)
        for (const ClaimLink& link : claim.links)
            ids.insert(link.source_id);
    for (const DeckText& deck : decks)
        ids.insert(deck.source_ids.begin(), deck.source_ids.end());
    // Citations on hidden parts of the timeline count too.
    if (content.edl)
        for (const auto& citation : timeline::items<CitationItem>(*content.edl, timeline::Hidden::INCLUDED))
            ids.insert(citation.content.source_id);
    return ids;
}

static std::vector<PrintedReference> reference_list(Queries& database, const PieceContent& content,
                                                    std::vector<Claim> claims,
                                                    const std::vector<DeckText>& decks)
{
    // Claims are taken by value so that they can be thinned out here. A source linked only to a
    // claim with such a finding drops out of the list, unless a deck, a citation on the timeline
    // or the script brings it back.
    std::erase_if(claims,
                  [](const Claim& claim) { return std::ranges::any_of(claim.findings, is_text_change); });
    std::set<std::string> ids = sources_but_of_script(content, claims, decks);
    // The script's citations stand in only as long as it isn't known what is heard. Once it is,
    // the list rests on claims, decks and the timeline.
    if (content.script && !is_known_what_is_heard(database, content.piece))
        add_cited(ids, *content.script);
    std::vector<PrintedReference> references;
    for (const std::string& id : ids)
        if (const auto source = store::find<SourceRecord>(database, id);
            source && source->validation_status != SourceValidationStatus::NOT_FOUND &&
            source->validation_status != SourceValidationStatus::MISMATCH)
            references.push_back({id, format_vancouver(*source)});
    // The set was in order of ids, which means nothing to a reader, so the list is ordered by its
    // printed text.
    std::ranges::sort(references, {}, &PrintedReference::text);
    return references;
}

// The slides of a carousel name their sources themselves.
static void add_shown_by(const std::vector<DeckText>& decks, Queries& database, TextCompanions& companions)
{
    // Looks into the list while it grows, so a source shared by two decks is added once.
    const auto is_named = [&](const std::string& id) {
        return std::ranges::find(companions.references, id, &PrintedReference::source_id) !=
               companions.references.end();
    };
    for (const DeckText& deck : decks) {
        for (const std::string& id : deck.source_ids)
            if (const auto source = is_named(id) ? std::nullopt : store::find<SourceRecord>(database, id))
                companions.references.push_back({id, format_vancouver(*source)});
        // The companions hold interests as plain statements without ids, so duplicates are told by
        // their text.
        for (const LeavingText& text : deck.leaving.texts)
            if (text.part == LeavingPart::INTEREST &&
                std::ranges::find(companions.interests, text.text) == companions.interests.end())
                companions.interests.push_back(text.text);
    }
}

TextCompanions companions_of_piece(AppContext& context, Transaction& transaction, const PieceContent& content,
                                   const std::vector<Claim>& claims, const std::vector<DeckText>& decks,
                                   const std::vector<Leaving>& leaving)
{
    // Texts of a publication take precedence if the service is there and has some for this piece.
    // They are only completed with what the decks show, behind their own entries and without
    // sorting again.
    if (const auto texts = context.services.find<PublicationTexts>())
        if (auto companions = texts->companions(transaction, content.piece.id)) {
            add_shown_by(decks, transaction, *companions);
            return *std::move(companions);
        }
    TextCompanions companions = {.references = reference_list(transaction, content, claims, decks)};
    // Interests are taken from what was already found to leave instead of being searched again, so
    // leaving has to be the result for this same piece.
    for (const Leaving& part : leaving)
        for (const LeavingText& text : part.texts)
            if (text.part == LeavingPart::INTEREST)
                companions.interests.push_back(text.text);
    return companions;
}

// Unlike the printed list, this drops nothing for its validation status or for findings on a
// claim, so that reviews also get to see the sources that are in trouble.
std::set<std::string> sources_of_piece(const PieceContent& content, const std::vector<Claim>& claims,
                                       const std::vector<DeckText>& decks)
{
    std::set<std::string> ids = sources_but_of_script(content, claims, decks);
    if (content.script)
        add_cited(ids, *content.script);
    return ids;
}

}
