#pragma once

#include "core/context.h"
#include "domain/records/pieces.h"

// What is found in the whole library, with its project, status and tags.
namespace vellamor::library
{

struct LibrarySearchArgs {
    std::string query;
    std::optional<std::vector<std::string>> entity_types;
    std::optional<std::string> project_id;
    std::optional<WorkflowStatus> status;
    std::optional<std::string> tag;
    std::optional<std::int64_t> limit;
    // Whoever waits for the answer, and for none that he asked for before.
    std::optional<std::string> asker;
};
RECORD(LibrarySearchArgs, query, entity_types, project_id, status, tag, limit, asker)

struct LibrarySearchHit {
    std::string entity_type;
    std::string entity_id;
    std::optional<std::string> project_id;
    std::optional<std::string> project_name;
    std::string title;
    std::string snippet;
    std::optional<std::string> status;
    std::vector<std::string> tags;
    // Of a piece, or of what a script is the text of.
    std::optional<PieceKind> kind;
    std::optional<std::string> updated_at;
    // When it is said, of what was found in the text of a recording.
    std::optional<std::int64_t> at_ns;
};
RECORD(LibrarySearchHit, entity_type, entity_id, project_id, project_name, title, snippet, status, tags, kind,
       updated_at, LEFT_OUT(at_ns))

std::vector<LibrarySearchHit> search_library(AppContext& context, const LibrarySearchArgs& args);

}
