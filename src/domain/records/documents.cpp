#include "domain/records/documents.h"

namespace vellamor
{

// Only named here, so that a change of a record is no change of this file.
#define STORED(record)                                                                                       \
    struct record;                                                                                           \
    DOCUMENT(record)
STORED(Asset)
STORED(BrandProfile)
STORED(Claim)
STORED(ContentPiece)
STORED(ClipCandidate)
STORED(ConflictDisclosure)
STORED(Deck)
STORED(DeckTemplate)
STORED(EditDecisionList)
STORED(EditorialLine)
STORED(EvidenceSpan)
STORED(ExportJob)
STORED(GuardianWatch)
STORED(Idea)
STORED(Identity)
STORED(PrivacyFinding)
STORED(Project)
STORED(RecordingSession)
STORED(ReviewEvent)
STORED(Script)
STORED(ScriptComment)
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
    return kinds_of<Asset, BrandProfile, Claim, ContentPiece, ClipCandidate, ConflictDisclosure, Deck,
                    DeckTemplate, EditDecisionList, EditorialLine, EvidenceSpan, ExportJob, GuardianWatch,
                    Idea, Identity, PrivacyFinding, Project, RecordingSession, ReviewEvent, Script,
                    ScriptComment, SearchStrategy, SourceRecord, TimecodedTranscript>();
}

}

}
