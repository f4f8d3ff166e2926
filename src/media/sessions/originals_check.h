#pragma once

#include "core/context.h"
#include "domain/records/session_media.h"

namespace vellamor::media
{

// Whether the original files of a recording are all there, unchanged and readable. Changes none of them, and
// stores what it has found.
IngestReport check_originals(AppContext& context, const JobHandle& job, const std::string& session_id);

}
