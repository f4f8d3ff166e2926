#include "analysis/clips/clip_titles.h"

#include "core/store/history.h"
#include "core/store/store.h"
#include "core/text.h"
#include "domain/clip_titles.h"
#include "domain/pieces.h"
#include "domain/records/edls.h"
#include "domain/spanish/spoken/corrections.h"
#include "domain/time_ranges.h"

#include <algorithm>

namespace vellamor::analysis
{

bool has_given_title(const ClipCandidate& clip)
{
    if (clip.given_titles)
        return std::ranges::find(*clip.given_titles, clip.title) != clip.given_titles->end();
    // An older one was made from its first sentence.
    std::string_view start = clip.title;
    if (start.ends_with("…"))
        start.remove_suffix(std::string_view("…").size());
    return !start.empty() && text::lower(clip.source_text).starts_with(text::lower(start));
}

void follow_corrections(std::vector<ClipCandidate>& clips, const TimecodedTranscript& before,
                        const TimecodedTranscript& now)
{
    for (const TranscriptSegment& sentence : now.segments) {
        const auto old = std::ranges::find(before.segments, sentence.id, &TranscriptSegment::id);
        if (old == before.segments.end() || old->text == sentence.text)
            continue;
        for (ClipCandidate& clip : clips) {
            if (!ranges::overlap(clip.range, {sentence.start_ns, sentence.end_ns}) || !has_given_title(clip))
                continue;
            std::string title = spoken::rewritten_title(clip.title, old->text, sentence.text);
            if (title == clip.title || title.empty())
                continue;
            if (!clip.given_titles)
                clip.given_titles = {clip.title};
            clips::give_title(clip, std::move(title));
        }
    }
}

void rename_pieces(AppContext& context, Transaction& transaction, const std::string& session_id,
                   const std::vector<ClipCandidate>& clips)
{
    if (std::ranges::none_of(clips, [](const ClipCandidate& clip) {
            return clip.given_titles && clip.given_titles->size() > 1;
        }))
        return;
    for (const EditDecisionList& edl :
         store::list_by<EditDecisionList>(transaction, "session_id", session_id)) {
        const auto clip = std::ranges::find_if(
            clips, [&](const ClipCandidate& clip) { return clip.id == edl.clip_candidate_id; });
        auto piece = store::find<ContentPiece>(transaction, edl.piece_id);
        if (clip == clips.end() || !piece || piece->review_status == ReviewStatus::VERIFICADO)
            continue;
        if (auto title = clips::newer_title(*clip, piece->title)) {
            piece->title = *std::move(title);
            store::save(context, transaction, *piece);
            store::keep_version<ContentPiece>(transaction, piece->id, "Título corregido con el texto");
            pieces::rename_edit_lists(context, transaction, *piece);
        }
    }
}

}
