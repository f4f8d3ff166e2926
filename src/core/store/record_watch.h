#pragma once

#include "core/context.h"
#include "core/records/events.h"
#include "core/store/documents.h"

namespace vellamor::store
{

// Looks at the records of some kinds a moment after they were saved or deleted, however often that was. What
// nobody came to look at, because the program ended, is looked at after the next start.
//
//     store::watch(context, {.name = "privacy.edit_texts", .kinds = {&kind_of<EditDecisionList>()}, .look =
//     check_texts});
struct RecordWatch {
    // Its own, for it remembers by it how far it has come.
    std::string name;
    std::vector<const DocumentKind*> kinds;
    // Called on one thread, one after the other. A failure is logged.
    std::function<void(AppContext& context, EntityKind kind, const std::string& id)> look = {};
    // Instead of that, for work that several changes have in common: is given all there are at that moment.
    std::function<void(AppContext& context, const std::vector<EntityChanged>& changes)> look_at_all = {};
    // What is announced, but is no record.
    std::vector<EntityKind> announced = {};
    // Otherwise the first start looks at everything that there is.
    bool is_for_changes_only = false;
};

// Only to be called while components register.
void watch(AppContext& context, RecordWatch watch);

}
