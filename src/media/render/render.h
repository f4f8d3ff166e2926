#pragma once

#include "core/context.h"
#include "core/process/ffmpeg.h"
#include "domain/records/exports.h"
#include "domain/records/visual_identity.h"

#include <string_view>

namespace vellamor::media
{

// How thoroughly x264 compresses what is exported: "medium", or what VELLAMOR_X264_PRESET says.
std::string_view export_preset();

// Makes the video of a list in a format: an MP4 with H.264 and AAC. Works in a hidden folder beside the
// output, which is gone at the end, whatever happens. After a failure a part of the output may be left. The
// texts look as the author's style says now, unless another is given.
void render_list(AppContext& context, const JobHandle& job, const EditDecisionList& edl,
                 const ExportSettings& settings, const std::filesystem::path& output, std::string_view preset,
                 const std::optional<VisualIdentity>& visual = {});

// The run of ffmpeg that does so. Writes what it reads into the folder in which it runs.
FfmpegRun prepare_render(AppContext& context, const JobHandle& job, const EditDecisionList& edl,
                         const ExportSettings& settings, const std::filesystem::path& output,
                         std::string_view preset, const std::filesystem::path& folder,
                         const std::optional<VisualIdentity>& visual = {});

}
