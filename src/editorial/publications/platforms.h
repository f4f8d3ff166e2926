#pragma once

#include "core/context.h"
#include "domain/pieces.h"
#include "editorial/publications/records.h"

namespace vellamor::editorial
{

// How long a text may be on a platform: as a whole, or each of its items where it is threaded. A limit of 0
// is none.
struct PlatformTextSpec {
    std::string id;
    std::string label;
    std::uint32_t max_chars = 0;
    bool threaded = false;
    std::uint32_t max_hashtags = 0;
    // Otherwise the references go into a reply.
    bool include_references = false;
    std::string notes;
    std::string reviewed_on;
};
RECORD(PlatformTextSpec, id, label, max_chars, threaded, max_hashtags, include_references, notes, reviewed_on)

// Those of the user, or the ones that come with the program.
std::vector<PlatformTextSpec> platform_specs(Queries& database);

using pieces::is_publication;
// The same text can go to each of the networks that take posts.
bool is_post(PieceKind kind);
std::span<const PieceKind> publication_kinds();
std::string_view kind_label(PieceKind kind);
std::string_view kind_description(PieceKind kind);
// The first one is the usual one.
std::vector<std::string_view> kind_platforms(PieceKind kind);

// A platform that isn't one of the kind's is passed over.
PublicationRules publication_rules(PieceKind kind, std::string_view platform,
                                   const std::vector<PlatformTextSpec>& specs);

struct PlatformTextSpecsSaveArgs {
    std::vector<PlatformTextSpec> specs;
};
RECORD(PlatformTextSpecsSaveArgs, specs)

// The day of the last review of a limit is that on which it changed.
std::vector<PlatformTextSpec> save_platform_specs(AppContext& context, const PlatformTextSpecsSaveArgs& args);
std::vector<PlatformTextSpec> reset_platform_specs(AppContext& context);

}
