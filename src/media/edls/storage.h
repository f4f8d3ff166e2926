#pragma once

#include "core/context.h"
#include "domain/records/edls.h"

// Each change of a list is one transaction, in which it is read, changed, checked and stored with its
// version.
namespace vellamor::media
{

// Checks the list against its recording, and gives it its next revision. Returns what was stored.
EditDecisionList store_list(AppContext& context, Transaction& transaction, EditDecisionList edl,
                            std::string_view summary);

EditDecisionList change_list(AppContext& context, const std::string& id, std::string_view summary,
                             const std::function<void(Transaction&, EditDecisionList&)>& change);

struct EdlIdArg {
    std::string edl_id;
};
RECORD(EdlIdArg, edl_id)

struct EdlSaveArgs {
    EditDecisionList edl;
    std::optional<std::string> summary;
};
RECORD(EdlSaveArgs, edl, summary)

struct EdlRestoreArgs {
    std::string edl_id;
    std::uint32_t version = 0;
};
RECORD(EdlRestoreArgs, edl_id, version)

EditDecisionList save_list(AppContext& context, const EdlSaveArgs& args);
EditDecisionList restore_list(AppContext& context, const EdlRestoreArgs& args);
// The one saved last.
std::optional<EditDecisionList> list_of_piece(AppContext& context, const std::string& piece_id);

}
