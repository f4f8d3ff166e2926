#pragma once

#include "capture/session_record.h"

namespace vellamor::capture
{

// What a track lacks while others are recorded. The user is told at once that something doesn't come, and
// once the run has ended how much is missing and why.
class TrackGaps
{
public:
    TrackGaps(SessionRecord& record, std::string track_id, TrackKind kind);

    // Whether nothing comes at this moment.
    bool is_open() const { return !known.empty() && !known.back().is_over; }

    // Unless there is one already. The advice says when it will go on.
    void open(IncidentKind kind, std::string message, std::int64_t from_ns, std::string_view advice);
    void close();

    // From now on the track has another device or another size, which may have cost a moment. If that was the
    // reason for the open gap, it is told with it.
    void note_change(IncidentKind kind, std::string message, std::string afterwards);

    // Tells of all that lie in a stretch that has been recorded, and was ended by "la pausa". Returns how
    // much is missing for no other reason than a busy computer.
    std::int64_t tell(const TimeRange& stretch, std::string_view its_end);

private:
    struct Gap {
        std::size_t incident = 0;
        TimeRange time;
        // What is told behind its length.
        std::string afterwards = "Después ha seguido grabando.";
        bool is_over = false;
        // Perhaps nothing is missing.
        bool is_change = false;
    };

    std::string lacks(const TimeRange& time, std::string_view afterwards) const;
    void tell(const Gap& gap, const TimeRange* missing, const TimeRange& stretch, std::string_view its_end);
    void tell_unexplained(const TimeRange& missing, const TimeRange& stretch, std::string_view its_end);

    SessionRecord& record;
    const std::string track_id;
    const TrackKind kind;
    // An open one is the last.
    std::vector<Gap> known;
};

// "cámara", as in "la pista de cámara".
std::string_view spanish_name(TrackKind kind);

}
