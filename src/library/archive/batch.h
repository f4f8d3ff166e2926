/*
 * Declares the request and the answer of a batch change: one action for many ids goes in, and a
 * count of changes comes back with a reason for each id skipped.
 */
#pragma once

#include "core/context.h"
#include "domain/records/pieces.h"

// One change of many projects or pieces.
namespace vellamor::library
{

CHOICE(BatchAction, ARCHIVE, RESTORE, ADD_TAG, REMOVE_TAG, SET_STATUS)

struct BatchArgs {
    std::string entity;
    std::vector<std::string> ids;
    BatchAction action{};
    // Needed by ADD_TAG and REMOVE_TAG only.
    std::optional<std::string> tag;
    // Needed by SET_STATUS only.
    std::optional<WorkflowStatus> status;
};
RECORD(BatchArgs, entity, ids, action, tag, status)

struct BatchSkip {
    std::string id;
    std::string reason;
};
RECORD(BatchSkip, id, reason)

struct BatchResult {
    std::uint32_t changed = 0;
    std::vector<BatchSkip> skipped;
};
RECORD(BatchResult, changed, skipped)

BatchResult change_many(AppContext& context, const BatchArgs& args);

}
