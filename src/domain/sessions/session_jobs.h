#pragma once

#include "core/jobs/job_kind.h"
#include "core/store/database.h"

namespace vellamor::sessions
{

// What works on one recording. The title takes the recording's own where it says {}:
//
//     context.jobs.enqueue(DETECT_CUTS, sessions::job_for(context, id, "Detectar silencios: {}"), {id})
NewJob job_for(Queries& database, const std::string& session_id, std::string_view title);

// What such jobs have as their subject.
std::string job_subject(const std::string& session_id);

}
