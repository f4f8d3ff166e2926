#pragma once

#include "domain/records/pieces.h"

namespace vellamor
{

// The author on whose behalf everything is made. The program works for the oldest one.
struct Identity {
    std::string id;
    std::string display_name;
    std::optional<std::string> orcid_id;
    std::string created_at;
    std::string updated_at;
};
RECORD(Identity, id, display_name, orcid_id, created_at, updated_at)
DOCUMENT(Identity)

struct Project {
    std::string id;
    std::string identity_id;
    std::optional<std::string> line_id;
    std::optional<std::string> series_id;
    std::string name;
    std::string description;
    std::string root_dir;
    WorkflowStatus status{};
    std::vector<std::string> tags;
    bool archived = false;
    std::string created_at;
    std::string updated_at;
};
RECORD(Project, id, identity_id, line_id, series_id, name, description, root_dir, status, tags, archived,
       created_at, updated_at)
DOCUMENT(Project)

// What is absent stays as it is. An empty line or series takes the project out of it.
struct ProjectPatch {
    std::optional<std::string> name;
    std::optional<std::string> description;
    std::optional<WorkflowStatus> status;
    std::optional<std::vector<std::string>> tags;
    std::optional<bool> archived;
    std::optional<std::string> line_id;
    std::optional<std::string> series_id;
};
RECORD(ProjectPatch, name, description, status, tags, archived, line_id, series_id)

}
