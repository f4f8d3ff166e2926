#pragma once

#include "core/records/events.h"
#include "domain/records/sessions.h"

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

struct ReviewInvalidated {
    std::vector<std::string> piece_ids;
    std::string reason;
};
RECORD(ReviewInvalidated, piece_ids, reason)

struct GuardianAlertRaised {
    std::string alert_id;
};
RECORD(GuardianAlertRaised, alert_id)

VARIANT(DomainEvent, "type", (RECORDING_STATE_CHANGED, RecordingStateChanged),
        (CAPTURE_METERS, CaptureMeters), (CAPTURE_INCIDENT, IncidentRecorded),
        (PROMPTER_PROGRESS, PrompterProgress), (REVIEW_INVALIDATED, ReviewInvalidated),
        (GUARDIAN_ALERT_RAISED, GuardianAlertRaised))

inline std::string to_event_json(const DomainEvent& event)
{
    return event_json(description<DomainEvent>, &event);
}

inline void publish(EventBus& bus, const DomainEvent& event)
{
    bus.publish(to_event_json(event));
}

}
