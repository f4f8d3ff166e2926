#include "domain/records/documents.h"

namespace vellamor
{

// Only named here, so that a change of a record is no change of this file.
#define STORED(record)                                                                                       \
    struct record;                                                                                           \
    DOCUMENT(record)
STORED(BrandProfile)
STORED(Claim)
STORED(ContentPiece)
STORED(ClipCandidate)
STORED(ConflictDisclosure)
STORED(EditDecisionList)
STORED(EditorialLine)
STORED(EvidenceSpan)
STORED(ExportJob)
STORED(Idea)
STORED(PrivacyFinding)
STORED(RecordingSession)
STORED(ReviewEvent)
STORED(Script)
STORED(SearchStrategy)
STORED(SourceRecord)
STORED(TimecodedTranscript)

namespace store
{

template <class... Records>
static std::vector<const DocumentKind*> kinds_of()
{
    return {&document_kind(static_cast<const Records*>(nullptr))...};
}

std::vector<const DocumentKind*> document_kinds()
{
    return kinds_of<BrandProfile, Claim, ContentPiece, ClipCandidate, ConflictDisclosure, EditDecisionList,
                    EditorialLine, EvidenceSpan, ExportJob, Idea, PrivacyFinding, RecordingSession,
                    ReviewEvent, Script, SearchStrategy, SourceRecord, TimecodedTranscript>();
}

}

}
