#pragma once

#include "core/context.h"
#include "domain/records/arguments.h"
#include "domain/records/session_media.h"

namespace vellamor::media
{

inline constexpr JobKind<SessionArg, IngestReport> CHECK_ORIGINALS = {"media.ingest", JobClass::HEAVY};
inline constexpr JobKind<SessionArg, Derivatives> LIGHT_COPIES = {"media.derivatives", JobClass::HEAVY};
inline constexpr JobKind<SessionArg, PipelineStatus> PIPELINE = {"media.pipeline", JobClass::LIGHT, true};

// Everything that follows a recording, one step after the other. Each is a job of its own; those of
// components that this installation lacks are left out.
PipelineStatus run_pipeline(AppContext& context, const JobHandle& job, const std::string& session_id);

// How far it has come. Where the program was closed meanwhile, that is said.
PipelineStatus pipeline_status(AppContext& context, const std::string& session_id);
PipelineStatus cancel_pipeline(AppContext& context, const std::string& session_id);

}
