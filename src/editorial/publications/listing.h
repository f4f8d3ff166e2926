#pragma once

#include "core/context.h"
#include "editorial/publications/records.h"

namespace vellamor::editorial
{

struct PublicationListItem {
    ContentPiece piece;
    std::string script_id;
    std::optional<std::string> line_id;
    std::string kind_label;
    std::string platform;
    std::string platform_label;
    std::uint32_t units = 0;
    std::uint32_t chars = 0;
    std::uint32_t limit = 0;
    bool over_limit = false;
    std::string excerpt;
    std::optional<VariantAxis> variant_axis;
    std::uint32_t variants = 0;
    PublicationOriginKind origin_kind{};
};
RECORD(PublicationListItem, piece, script_id, LEFT_OUT(line_id), kind_label, platform, platform_label, units,
       chars, limit, over_limit, excerpt, LEFT_OUT(variant_axis), variants, origin_kind)

// The last changed first, without those of projects in the trash.
std::vector<PublicationListItem> list_publications(AppContext& context);

struct PublicationSearchArgs {
    std::string text;
};
RECORD(PublicationSearchArgs, text)

// The pieces in whose text this stands, wherever: the list has the beginnings only.
std::vector<std::string> find_in_publications(AppContext& context, const PublicationSearchArgs& args);

struct PublicationKindInfo {
    PieceKind kind{};
    std::string label;
    std::string description;
    PublicationRules rules;
};
RECORD(PublicationKindInfo, kind, label, description, rules)

// What can be written, on the usual platform of each.
std::vector<PublicationKindInfo> list_publication_kinds(AppContext& context);

}
