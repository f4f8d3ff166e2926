#pragma once

#include "core/records/jobs.h"
#include "core/records/sessions.h"

#include <condition_variable>
#include <deque>
#include <memory>
#include <mutex>
#include <stop_token>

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

// Which word of the script the speaker has reached. The mode is "voice", or "fixed" once the speaker was lost
// and the text goes on at a fixed speed.
struct PrompterProgress {
    std::string session_id;
    std::string script_id;
    std::uint32_t word_index = 0;
    double confidence = 0;
    std::string mode;
};
RECORD(PrompterProgress, session_id, script_id, word_index, confidence, mode)

// A stored record was written or deleted.
struct EntityChanged {
    std::string entity;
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

// Tells everybody who listens at this moment. Nobody is waited for: a listener that falls too far behind
// misses the oldest events, is told how many, and goes on.
class EventBus
{
    struct Listener;

public:
    struct Received {
        std::shared_ptr<const AppEvent> event;
        std::uint64_t missed = 0;
    };

    class Subscription
    {
    public:
        explicit Subscription(std::shared_ptr<Listener> listener) : listener(std::move(listener)) {}

        // Waits; nothing comes back once a stop is asked for, the bus is closed or the time is up.
        std::optional<Received> next(std::stop_token stop,
                                     std::chrono::milliseconds longest = std::chrono::hours(24));
        bool is_closed() const;

    private:
        std::shared_ptr<Listener> listener;
    };

    ~EventBus() { close(); }

    void publish(AppEvent event);
    Subscription subscribe();
    void close();

private:
    std::mutex mutex;
    std::vector<std::weak_ptr<Listener>> listeners;
    bool closed = false;
};

inline void entity_changed(EventBus& bus, std::string entity, std::string id)
{
    bus.publish(EntityChanged{std::move(entity), std::move(id)});
}

}
