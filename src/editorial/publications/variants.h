#pragma once

#include "editorial/publications/storage.h"

namespace vellamor::editorial
{

// Of a variant the publication that it was made from first; any other is its own.
ContentPiece find_original(Queries& database, const StoredPublication& publication);

struct PublicationVariantArgs {
    std::string piece_id;
    std::optional<Audience> audience;
    std::optional<PieceKind> kind;
    std::optional<Units> units;
};
RECORD(PublicationVariantArgs, piece_id, audience, kind, units)

struct PublicationFamilyMember {
    std::string piece_id;
    std::string title;
    PieceKind kind{};
    std::string kind_label;
    std::optional<Audience> audience;
    WorkflowStatus status{};
    bool is_original = false;
    std::optional<VariantAxis> axis;
    std::optional<VariantCheck> check;
    // Why it means the same, where the author had to say so.
    std::optional<std::string> reason;
};
RECORD(PublicationFamilyMember, piece_id, title, kind, kind_label, LEFT_OUT(audience), status, is_original,
       LEFT_OUT(axis), LEFT_OUT(check), reason)

Publication create_variant(AppContext& context, const PublicationVariantArgs& args);
// The original first, then its variants by age, each with whether it still says the same.
std::vector<PublicationFamilyMember> list_family(AppContext& context, const PublicationIdArg& args);

// Only an archived one, with its text, versions and claims; an original outlives its variants.
bool delete_publication(AppContext& context, const PublicationIdArg& args);

}
