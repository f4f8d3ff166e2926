#include "media/exports/leaving_text.h"

#include "core/store/store.h"
#include "core/text.h"
#include "domain/sessions/transcripts.h"
#include "domain/spoken/sentences.h"
#include "domain/spoken_words.h"
#include "domain/timeline/reading.h"
#include "media/edls/storage.h"
#include "media/exports/clearance.h"
#include "media/exports/companion_text.h"

#include <algorithm>

namespace vellamor::media
{

namespace
{

void add_speech(AppContext& context, const EditDecisionList& edl, std::vector<PieceLine>& lines)
{
    const auto transcript = sessions::latest_transcript(context, edl.session_id);
    if (!transcript)
        return;
    const auto stretches = timeline::audible_stretches(edl);
    for (const TranscriptSegment& sentence : spoken::heard_sentences(transcript->segments)) {
        PieceLine line = {.part = PieceTextPart::SPEECH};
        for (const SpokenWord& word : words_in_piece(stretches, sentence)) {
            if (line.text.empty()) {
                line.at_ns = word.piece.start_ns;
                line.recorded = word.session;
            } else {
                line.text += ' ';
                line.recorded->end_ns = word.session.end_ns;
            }
            line.text += text::trim(word.text);
        }
        if (!line.text.empty())
            lines.push_back(std::move(line));
    }
}

}

std::optional<PieceText> leaving_text(AppContext& context, const std::string& piece_id)
{
    const auto piece = store::get<ContentPiece>(context, piece_id);
    const auto edl = list_of_piece(context, piece_id);
    if (!edl)
        return std::nullopt;
    PieceText text = {.title = piece.title};
    add_speech(context, *edl, text.lines);
    for (const auto& subtitle : timeline::items<SubtitleItem>(*edl))
        text.lines.push_back(
            {PieceTextPart::SUBTITLE, subtitle.item.timeline.start_ns, subtitle.content.text});
    for (const auto& title : timeline::items<TitleItem>(*edl))
        text.lines.push_back(
            {PieceTextPart::TITLE, title.item.timeline.start_ns,
             title.content.text + (title.content.subtitle ? "\n" + *title.content.subtitle : "")});
    for (const auto& citation : timeline::items<CitationItem>(*edl))
        text.lines.push_back(
            {PieceTextPart::CITATION, citation.item.timeline.start_ns, citation.content.label});
    std::ranges::stable_sort(text.lines, {}, &PieceLine::at_ns);
    const auto clearance = export_clearance(context, piece, *edl);
    std::optional<CompanionReferences> references;
    if (const auto hooks = context.services.find<EvidenceExportHooks>())
        references = hooks->companion_references(piece.id).references;
    text.companion = companion_text(*edl, {.aspect = edl->aspect, .width = edl->width, .height = edl->height},
                                    clearance, references, false);
    return text;
}

}
