#pragma once

#include "core/context.h"
#include "domain/pieces.h"
#include "domain/platforms.h"
#include "editorial/publications/records.h"

namespace vellamor::editorial
{

using pieces::is_publication;
// The same text can go to each of the networks that take posts.
bool is_post(PieceKind kind);
// What a post is on that network, if it takes any.
std::optional<PieceKind> post_for(std::string_view platform);
std::span<const PieceKind> publication_kinds();
std::string_view kind_label(PieceKind kind);
// For names of files.
std::string_view short_kind_label(PieceKind kind);
std::string_view kind_description(PieceKind kind);
// The first one is the usual one.
std::vector<std::string_view> kind_platforms(PieceKind kind);

// A platform that isn't one of the kind's is passed over.
PublicationRules publication_rules(PieceKind kind, std::string_view platform,
                                   const std::vector<PlatformTextSpec>& specs);

struct PlatformTextSpecsSaveArgs {
    std::vector<PlatformTextSpec> specs;
    // As they were when the author began. So what another window has changed meanwhile stays.
    std::optional<std::vector<PlatformTextSpec>> before;
};
RECORD(PlatformTextSpecsSaveArgs, specs, before)

// The day of the last review of a limit is that on which it changed.
std::vector<PlatformTextSpec> save_platform_specs(AppContext& context, const PlatformTextSpecsSaveArgs& args);
std::vector<PlatformTextSpec> reset_platform_specs(AppContext& context);

}
