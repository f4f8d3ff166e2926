#pragma once

#include "core/jobs/job_kind.h"
#include "media/exports/requests.h"

namespace vellamor::media
{

struct ExportResult {
    std::string export_id;
    std::string file;
    std::string sha256;
    bool draft = false;
};
RECORD(ExportResult, export_id, file, sha256, draft)

inline constexpr JobKind<ExportRequest, ExportResult> EXPORT = {"media.export", JobClass::HEAVY};

// Makes the video, checks it, and only then gives it its name. What belongs beside it follows.
ExportResult run_export(AppContext& context, const JobHandle& job, const ExportRequest& request);

// Tidies up after exports that a kill has cut off. Only to be called while none runs.
void close_interrupted_exports(AppContext& context);

}
