#pragma once

#include "media/exports/requests.h"

namespace vellamor::media
{

struct BatchItem {
    std::string edl_id;
    std::vector<AspectPreset> aspects;
};
RECORD(BatchItem, edl_id, aspects)

// Several pieces, each in some formats. The settings are those of all, apart from the format.
struct BatchRequest {
    std::string name;
    std::vector<BatchItem> items;
    bool final_export = false;
    ExportSettings options;
};
RECORD(BatchRequest, name, items, final_export, options)

struct BatchRejection {
    std::string edl_id;
    std::string title;
    std::string reason;
    std::optional<Remedy> remedy;
};
RECORD(BatchRejection, edl_id, title, reason, LEFT_OUT(remedy))

struct ExportBatchResult {
    std::string batch_id;
    std::string output_dir;
    std::vector<Job> jobs;
    std::vector<BatchRejection> rejected;
    // Several when some of them were on their way already.
    std::vector<std::string> folders;
};
RECORD(ExportBatchResult, batch_id, output_dir, jobs, rejected, folders)

// Whatever is refused stops none of the others.
ExportBatchResult request_batch(AppContext& context, const BatchRequest& request);

struct ExportBatch {
    std::string id;
    std::string name;
    std::string output_dir;
    bool final_export = false;
    std::string created_at;
};
RECORD(ExportBatch, id, name, output_dir, final_export, created_at)

std::optional<ExportBatch> find_batch(Queries& database, const std::string& id);

// Tells in the batch's folder how its exports stand. Does nothing when there is no such batch.
void write_batch_file(AppContext& context, const std::string& id);

}
