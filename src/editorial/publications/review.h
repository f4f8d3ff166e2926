#pragma once

#include "editorial/publications/measuring.h"
#include "editorial/publications/storage.h"

namespace vellamor::editorial
{

// How a publication stands before it may be approved or leave.
struct PublicationGate {
    // Somebody can review it at all.
    bool available = false;
    ReviewStatus review_status{};
    bool human_approved = false;
    std::vector<std::string> blocking;
    std::vector<std::string> draft_only_reasons;
    bool can_approve = false;
};
RECORD(PublicationGate, available, review_status, human_approved, blocking, draft_only_reasons, can_approve)

// With the references and disclosures that go with it as they are now.
PublicationCheck check_publication(Transaction& transaction, const Publication& publication);

// A publication with all that was found out about it, as it stood at one moment.
struct LookedAt {
    Publication publication;
    PublicationCheck check;
    PublicationGate gate;
};

// Always asks for the clearance, whatever anybody has seen before.
LookedAt look_at(AppContext& context, const std::string& piece_id);

AppError changed_meanwhile();
// Fails when the publication isn't any more what was looked at. Gives it otherwise.
StoredPublication reopen_as(AppContext& context, Transaction& transaction, const Publication& publication);

struct PublicationStatusArgs {
    std::string piece_id;
    WorkflowStatus status{};
};
RECORD(PublicationStatusArgs, piece_id, status)

// Only what was looked at is ever approved.
Publication set_publication_status(AppContext& context, const PublicationStatusArgs& args);

// As it was before it was archived.
Publication unarchive_publication(AppContext& context, const PublicationIdArg& args);

}
