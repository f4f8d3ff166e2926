#include "domain/records/privacy.h"

#include "core/store/document_kind.h"
#include "domain/records/kinds.h"

namespace vellamor
{

const store::DocumentKind& document_kind(const PrivacyFinding*)
{
    static const store::DocumentKind kind = store::describe<PrivacyFinding>({
        .table = "privacy_findings",
        .entity = EntityKind::PRIVACY_FINDING,
        .plural = "privacy_findings",
        .keys = {"subject_type", "subject_id", "resolution"},
        // Findings are made in scripts, recordings, exports of pieces: in whatever has a text or a picture.
        .called = "hallazgo",
        .belongs_to = {{"subject_id", {}}},
        .details = {{"privacy_finding_meta", "finding_id"}, {"privacy_frame_tracks", "finding_id"}},
        .paths = {"location.path"},
    });
    return kind;
}

}
