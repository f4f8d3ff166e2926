#pragma once

#include "core/context.h"

namespace vellamor::editorial
{

struct LogoImportArgs {
    std::string file_name;
    std::string content_b64;
    std::string license;
    std::optional<std::string> source_url;
};
RECORD(LogoImportArgs, file_name, content_b64, license, source_url)

struct LogoRef {
    std::string asset_id;
    std::string path;
    std::string sha256;
};
RECORD(LogoRef, asset_id, path, sha256)

// Keeps the picture and makes it the logo of the profile. The one before it stays where it is.
LogoRef import_logo(AppContext& context, const LogoImportArgs& args);
// Nothing when the author has none, or when its file is gone.
std::optional<LogoRef> current_logo(AppContext& context);

}
