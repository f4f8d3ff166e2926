#pragma once

#include "core/events.h"
#include "core/records/jobs.h"
#include "core/records/sessions.h"

namespace vellamor
{

struct RecordingStateChanged {
    std::string session_id;
    SessionState state{};
};
RECORD(RecordingStateChanged, session_id, state)

struct IncidentRecorded {
    std::string session_id;
    CaptureIncident incident;
};
RECORD(IncidentRecorded, session_id, incident)

// What moves the text that is read aloud.
CHOICE(PrompterMode, (VOICE, "voice"), (FIXED, "fixed"))

// Which word of the script the text shows now. The mode is fixed once nobody listens to the speaker any more.
struct PrompterProgress {
    std::string session_id;
    std::string script_id;
    std::uint32_t word_index = 0;
    float confidence = 0;
    PrompterMode mode{};
};
RECORD(PrompterProgress, session_id, script_id, word_index, confidence, mode)

// Something that is stored was written or deleted.
struct EntityChanged {
    EntityKind entity{};
    std::string id;
};
RECORD(EntityChanged, entity, id)

struct ReviewInvalidated {
    std::vector<std::string> piece_ids;
    std::string reason;
};
RECORD(ReviewInvalidated, piece_ids, reason)

struct GuardianAlertRaised {
    std::string alert_id;
};
RECORD(GuardianAlertRaised, alert_id)

struct ConnectivityChanged {
    bool online = false;
};
RECORD(ConnectivityChanged, online)

struct Notice {
    std::string level;
    std::string message;
};
RECORD(Notice, level, message)

VARIANT(AppEvent, "type", (JOB_UPDATED, Job), (RECORDING_STATE_CHANGED, RecordingStateChanged),
        (CAPTURE_METERS, CaptureMeters), (CAPTURE_INCIDENT, IncidentRecorded),
        (PROMPTER_PROGRESS, PrompterProgress), (ENTITY_CHANGED, EntityChanged),
        (REVIEW_INVALIDATED, ReviewInvalidated), (GUARDIAN_ALERT_RAISED, GuardianAlertRaised),
        (CONNECTIVITY_CHANGED, ConnectivityChanged), (NOTICE, Notice))

// {"type": "ENTITY_CHANGED", "payload": {…}}, as the page receives it.
std::string to_event_json(const AppEvent& event);

// The same form as a TypeScript type.
std::string event_typescript(TypeScript& types);

// publish(context.events, ConnectivityChanged{.online = true})
inline void publish(EventBus& bus, const AppEvent& event)
{
    bus.publish(to_event_json(event));
}

}
