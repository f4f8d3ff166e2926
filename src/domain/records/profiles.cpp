#include "domain/records/profiles.h"

#include "core/store/document_kind.h"
#include "domain/records/kinds.h"

namespace vellamor
{

// There is one for each identity, under its id, and nobody lists them.
const store::DocumentKind& document_kind(const BrandProfile*)
{
    static const store::DocumentKind kind = store::describe<BrandProfile>({
        .table = "brand_profiles",
        .entity = EntityKind::BRAND_PROFILE,
        .plural = "",
        .id = "identity_id",
        .called = "perfil",
    });
    return kind;
}

const store::DocumentKind& document_kind(const ConflictDisclosure*)
{
    static const store::DocumentKind kind = store::describe<ConflictDisclosure>({
        .table = "conflicts",
        .entity = EntityKind::CONFLICT,
        .plural = "conflicts",
        .keys = {"identity_id"},
        .called = "declaración",
    });
    return kind;
}

}
