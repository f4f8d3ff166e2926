#pragma once

#include "core/context.h"
#include "domain/records/session_media.h"
#include "media/sessions/session_media.h"

namespace vellamor::media
{

// What tells one recording from another, or from itself once segments were recovered. The fingerprint of the
// light copies begins with it, and goes on with what could not be read and how the clocks ran.
std::string recording_fingerprint(const RecordingSession& session);
std::string source_fingerprint(const SessionMedia& media, const RecordingSession& readable);

// The light copies that count: all there, and made from the recording as it is stored.
std::optional<Derivatives> valid_copies(Queries& database, const RecordingSession& session);

// Makes the copies with which the recording is played, searched and cut, unless they are there. Their second
// 0 is that of the recording.
Derivatives build_light_copies(AppContext& context, const JobHandle& job, const std::string& session_id);

// Returns how many bytes that has freed. Refused while something works on the recording.
std::uint64_t remove_light_copies(AppContext& context, const std::string& session_id);

}
