#pragma once

#include "core/context.h"
#include "core/file_batches.h"
#include "core/records/platform.h"
#include "core/records/uploads.h"
#include "core/uploads.h"
#include "slides/exports/manifest.h"

// The page draws the files of a deck and hands them over one by one. Here it is decided whether they may
// leave, and they are listed.
namespace vellamor::slides
{

using DeckExports = OpenBatches<DeckExport>;

struct ExportBeginArgs {
    std::string deck_id;
    std::uint32_t revision = 0;
    bool final_export = false;
};
RECORD(ExportBeginArgs, deck_id, revision, DEFAULTED(final_export))

struct ExportBatch {
    std::string batch_id;
    std::string deck_id;
    std::uint32_t deck_revision = 0;
    std::string dir;
    bool privacy_checked = false;
    std::string privacy_note;
    bool draft = false;
};
RECORD(ExportBatch, batch_id, deck_id, deck_revision, dir, privacy_checked, privacy_note, draft)

struct ExportFileBeginArgs {
    std::string batch_id;
    ExportFormat format{};
    std::string file_name;
};
RECORD(ExportFileBeginArgs, batch_id, format, file_name)

struct ExportFinishArgs {
    std::string batch_id;
    PreflightSummary preflight;
};
RECORD(ExportFinishArgs, batch_id, preflight)

struct ExportFinishResult {
    ExportManifest manifest;
    DeckExportFile manifest_file;
};
RECORD(ExportFinishResult, manifest, manifest_file)

ExportBatch begin_export(AppContext& context, DeckExports& batches, const ExportBeginArgs& args);
DeckExportFile receive_export_file(DeckExports& batches, const ReceivedFile& file);
std::vector<Capability> export_capabilities(const AppContext& context);
UploadTicket begin_export_file(DeckExports& batches, Uploads& uploads, const ExportFileBeginArgs& args);
ExportFinishResult finish_export(AppContext& context, DeckExports& batches, const ExportFinishArgs& args);
std::vector<DeckExportFile> exports_of_deck(AppContext& context, const IdArg& args);
// What a program left behind that was killed in the midst of an export.
void settle_unfinished_exports(AppContext& context);

}
