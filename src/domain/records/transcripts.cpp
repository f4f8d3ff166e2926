#include "domain/records/transcripts.h"

#include "core/store/document_kind.h"
#include "core/text.h"
#include "domain/records/kinds.h"

namespace vellamor
{

const store::DocumentKind& document_kind(const TimecodedTranscript*)
{
    static const store::DocumentKind kind = store::describe<TimecodedTranscript>({
        .table = "transcripts",
        .entity = EntityKind::TRANSCRIPT,
        .plural = "transcripts",
        .keys = {"session_id"},
        .called = "transcripción",
        .belongs_to = {{"session_id", EntityKind::SESSION}},
        .index_entry =
            [](const TimecodedTranscript& transcript) {
                std::vector<std::string_view> texts;
                for (const TranscriptSegment& segment : transcript.segments)
                    texts.push_back(segment.text);
                return projects::IndexEntry{
                    .title = "Transcripción", .body = text::join(texts, " "), .project_id = {}};
            },
    });
    return kind;
}

}
