/*
 * Declares the request and the answer for looking up the links of one record in both directions.
 */
#pragma once

#include "core/context.h"

// What something is made from, and what would miss it.
namespace vellamor::library
{

struct EntityRef {
    std::string entity_type;
    std::string id;
};
RECORD(EntityRef, entity_type, id)

struct DependencyNode {
    std::string entity_type;
    std::string id;
    std::string title;
    std::string relation;
    // Text to show, which for some types is worded for display and is not a stored status.
    std::optional<std::string> status;
};
RECORD(DependencyNode, entity_type, id, title, relation, status)

struct DependencyReport {
    DependencyNode root;
    std::vector<DependencyNode> uses;
    std::vector<DependencyNode> used_by;
    // Messages about linked records or folders that were not found.
    std::vector<std::string> broken;
};
RECORD(DependencyReport, root, uses, used_by, broken)

DependencyReport dependencies_of(AppContext& context, const EntityRef& args);

}
