#pragma once

#include "core/unfinished_folder.h"
#include "library/copies/manifest.h"

namespace vellamor::library
{

struct BackupCreateArgs {
    std::optional<std::string> dest_dir;
    bool include_media = false;
};
RECORD(BackupCreateArgs, dest_dir, DEFAULTED(include_media))

// A copy that is being made, in a new folder whose name begins with the label. It has its name once it is
// whole.
class NewCopy
{
public:
    NewCopy(AppContext& context, const BackupCreateArgs& args, std::string_view label, const JobHandle& job);

    // Only reads the database: others may be kept from writing meanwhile.
    BackupSummary make();

private:
    AppContext& context;
    const bool include_media;
    const JobHandle& job;
    const std::filesystem::path place;
    const UnfinishedFolder unfinished;
};

void note_copy(Transaction& transaction, const BackupSummary& copy);

BackupSummary make_copy(AppContext& context, const BackupCreateArgs& args, std::string_view label,
                        const JobHandle& job);

}
