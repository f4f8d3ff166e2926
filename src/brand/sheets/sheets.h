#pragma once

#include "brand/kit/storage.h"
#include "core/context.h"
#include "core/file_batches.h"
#include "core/records/uploads.h"
#include "core/uploads.h"
#include "domain/records/brand_kit.h"

// The files that tell others how the brand is used. The page draws the sheet and the pictures, the rest is
// written here.
namespace vellamor::brand
{

CHOICE(BrandExportKind, PDF, SVG, PNG, TOKENS, MANIFEST)

struct BrandExport {
    std::string id;
    std::string batch_id;
    std::int64_t kit_revision = 0;
    BrandExportKind kind{};
    std::string file_name;
    std::string path;
    std::uint64_t size_bytes = 0;
    std::string sha256;
    std::string created_at;
    // Whether it is still there.
    bool present = false;
};
RECORD(BrandExport, id, batch_id, kit_revision, kind, file_name, path, size_bytes, sha256, created_at,
       present)

struct OpenSheet {
    BatchFolder folder;
    std::int64_t revision = 0;
    BrandKit kit;
};

using Sheets = OpenBatches<OpenSheet>;

struct SheetBeginArgs {
    std::optional<std::string> project_id;
};
RECORD(SheetBeginArgs, project_id)

struct SheetBatchOpened {
    std::string batch_id;
    std::int64_t kit_revision = 0;
    std::string dir;
    std::vector<BrandExport> files;
    // That of the revision: the page draws this one, whatever is saved meanwhile.
    BrandKit kit;
};
RECORD(SheetBatchOpened, batch_id, kit_revision, dir, files, kit)

struct SheetFileBeginArgs {
    std::string batch_id;
    BrandExportKind kind{};
    std::string file_name;
};
RECORD(SheetFileBeginArgs, batch_id, kind, file_name)

struct SheetFinishArgs {
    std::string batch_id;
};
RECORD(SheetFinishArgs, batch_id)

struct SheetBatch {
    std::string batch_id;
    std::string dir;
    std::vector<BrandExport> files;
};
RECORD(SheetBatch, batch_id, dir, files)

SheetBatchOpened begin_sheet(AppContext& context, Sheets& sheets, const SheetBeginArgs& args);
UploadTicket begin_sheet_file(Sheets& sheets, Uploads& uploads, const SheetFileBeginArgs& args);
BrandExport receive_sheet_file(Sheets& sheets, const ReceivedFile& file);
std::optional<SheetBatch> latest_sheet(AppContext& context);
SheetBatch finish_sheet(AppContext& context, Sheets& sheets, const SheetFinishArgs& args);
// What a program left behind that was killed in the midst of an export.
void remove_unfinished_sheets(AppContext& context);

}
