#pragma once

#include "core/context.h"
#include "domain/records/edls.h"

// Each change of a list is one transaction, in which it is read, changed, checked and stored.
namespace vellamor::media
{

// Nothing if there is none. Its subtitles know what was heard in them, also those of older versions.
std::optional<EditDecisionList> find_list(Queries& database, const std::string& id);
EditDecisionList get_list(Queries& database, const std::string& id);

// Checks the list against its recording, and gives it its next revision. What it was before and what it is
// now are both kept as versions. Returns what was stored.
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

struct EdlKeepArgs {
    std::string edl_id;
    std::string summary;
};
RECORD(EdlKeepArgs, edl_id, summary)

// While somebody edits, a version is kept every few minutes.
EditDecisionList save_list(AppContext& context, const EdlSaveArgs& args);
EditDecisionList restore_list(AppContext& context, const EdlRestoreArgs& args);
// What is stored becomes a version, before it changes a lot.
void keep_list(AppContext& context, const EdlKeepArgs& args);
// The one saved last.
std::optional<EditDecisionList> list_of_piece(AppContext& context, const std::string& piece_id);

}
