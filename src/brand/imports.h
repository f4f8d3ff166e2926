#pragma once

#include "brand/fonts/fonts.h"
#include "brand/kit/storage.h"
#include "brand/logos/logos.h"
#include "core/context.h"
#include "core/records/uploads.h"
#include "core/uploads.h"

// Fonts and logos of the author's own.
namespace vellamor::brand
{

struct ImportBeginArgs {
    std::string original_name;
    std::string license;
    std::optional<std::string> source_url;
};
RECORD(ImportBeginArgs, original_name, license, source_url)

ImportedFont import_font(AppContext& context, BrandChanges& changes, const ReceivedFile& file);
bool delete_font(AppContext& context, BrandChanges& changes, const IdArg& args);
LogoAsset import_logo(AppContext& context, BrandChanges& changes, const ReceivedFile& file);
UploadTicket begin_font(Uploads& uploads, const ImportBeginArgs& args);
UploadTicket begin_logo(Uploads& uploads, const ImportBeginArgs& args);

}
