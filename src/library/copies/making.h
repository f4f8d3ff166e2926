#pragma once

#include "library/copies/manifest.h"

namespace vellamor::library
{

struct BackupCreateArgs {
    std::optional<std::string> dest_dir;
    bool include_media = false;
};
RECORD(BackupCreateArgs, dest_dir, DEFAULTED(include_media))

// A new folder whose name begins with the label. It has its name once it is whole.
BackupSummary make_copy(AppContext& context, const BackupCreateArgs& args, std::string_view label,
                        const JobHandle& job);

}
