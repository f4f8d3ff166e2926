#include "domain/records/privacy.h"

#include "core/store/document_kind.h"

namespace vellamor
{

const store::DocumentKind& document_kind(const PrivacyFinding*)
{
    static const store::DocumentKind kind = store::describe<PrivacyFinding>({
        .table = "privacy_findings",
        .entity = EntityKind::PRIVACY_FINDING,
        .plural = "privacy_findings",
        .keys = {"subject_type", "subject_id", "resolution"},
    });
    return kind;
}

}
