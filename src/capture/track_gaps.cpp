#include "capture/track_gaps.h"

#include "capture/capture_arguments.h"
#include "domain/sessions/timeline.h"
#include "domain/time_ranges.h"

#include <fmt/format.h>

#include <algorithm>

namespace vellamor::capture
{

namespace
{

// Nobody misses less.
constexpr std::int64_t LONGEST_UNTOLD_NS = 500'000'000;

std::string length_of(const TimeRange& time)
{
    return sessions::length_text(static_cast<double>(ranges::length(time)) * 1e-9);
}

std::string_view contents(TrackKind kind)
{
    return is_picture(kind) ? "imagen" : "sonido";
}

}

std::string_view spanish_name(TrackKind kind)
{
    switch (kind) {
    case TrackKind::CAMERA:
        return "cámara";
    case TrackKind::SCREEN:
        return "pantalla";
    case TrackKind::MICROPHONE:
        return "micrófono";
    case TrackKind::SYSTEM_AUDIO:
        return "audio del sistema";
    case TrackKind::CLICKS:
        return "clics";
    }
    return "";
}

TrackGaps::TrackGaps(SessionRecord& record, std::string track_id, TrackKind kind)
    : record(record), track_id(std::move(track_id)), kind(kind)
{
}

void TrackGaps::open(IncidentKind reason, std::string message, std::int64_t from_ns, std::string_view advice)
{
    if (is_open())
        return;
    const std::size_t incident = record.add_incident(
        reason, track_id, std::move(message),
        fmt::format("Sin {} desde {}. {}", contents(kind), record.shown_time(from_ns), advice), from_ns);
    known.push_back({.incident = incident, .time = {from_ns, from_ns}});
}

void TrackGaps::close()
{
    Gap& last = known.back();
    last.is_over = true;
    last.time.end_ns = record.now_ns();
    record.change_outcome(last.incident, lacks(last.time, last.afterwards));
}

void TrackGaps::note_change(IncidentKind reason, std::string message, std::string afterwards)
{
    // How long the system took to change over, and the program to notice.
    constexpr std::int64_t LONGEST_CHANGE_NS = 1'500'000'000;
    if (is_open() && record.session.incidents[known.back().incident].kind == reason) {
        known.back().afterwards = std::move(afterwards);
        return;
    }
    const std::int64_t moment = record.now_ns();
    const std::size_t incident =
        record.add_incident(reason, track_id, std::move(message), afterwards, moment);
    known.insert(is_open() ? std::prev(known.end()) : known.end(),
                 {.incident = incident,
                  .time = {moment - LONGEST_CHANGE_NS, moment},
                  .afterwards = std::move(afterwards),
                  .is_over = true,
                  .is_change = true});
}

std::string TrackGaps::lacks(const TimeRange& time, std::string_view afterwards) const
{
    return fmt::format("Sin {} de {} a {} ({}). {}", contents(kind), record.shown_time(time.start_ns),
                       record.shown_time(time.end_ns), length_of(time), afterwards);
}

std::int64_t TrackGaps::tell(const TimeRange& stretch, std::string_view its_end)
{
    std::vector<TimeRange> missing = {stretch};
    for (const TimeRange& recorded : sessions::recorded_ranges(record.track(track_id)))
        missing = ranges::subtract(missing, recorded);
    std::erase_if(missing, [](const TimeRange& range) { return ranges::length(range) <= LONGEST_UNTOLD_NS; });
    std::vector<TimeRange> unexplained = missing;
    for (Gap& gap : known) {
        if (gap.is_over && gap.time.end_ns < stretch.start_ns)
            continue;
        if (!std::exchange(gap.is_over, true))
            gap.time.end_ns = stretch.end_ns;
        // What the files hold counts, not when it was noticed.
        const TimeRange noticed = {gap.time.start_ns - LONGEST_UNTOLD_NS,
                                   gap.time.end_ns + LONGEST_UNTOLD_NS};
        const auto found = std::ranges::find_if(
            missing, [&](const TimeRange& range) { return ranges::overlap(range, noticed); });
        tell(gap, found == missing.end() ? nullptr : &*found, stretch, its_end);
        if (found != missing.end())
            std::erase_if(unexplained,
                          [&](const TimeRange& range) { return ranges::overlap(range, *found); });
    }
    for (const TimeRange& range : unexplained)
        // Who waits for a device to begin is told so, and speaks only then.
        if (range.start_ns != stretch.start_ns)
            tell_unexplained(range, stretch, its_end);
    return ranges::total_length(unexplained);
}

void TrackGaps::tell(const Gap& gap, const TimeRange* missing, const TimeRange& stretch,
                     std::string_view its_end)
{
    if (missing && missing->end_ns == stretch.end_ns) {
        // The others may have gone on for a moment.
        const TimeRange rest = {missing->start_ns,
                                std::max(missing->end_ns, sessions::media_end_ns(record.session))};
        record.change_outcome(gap.incident,
                              fmt::format("Sin {} desde {} hasta {} ({}). Lo anterior se conserva.",
                                          contents(kind), record.shown_time(rest.start_ns), its_end,
                                          length_of(rest)));
    } else if (missing) {
        record.change_outcome(gap.incident, lacks(*missing, gap.afterwards));
    } else if (!gap.is_change) {
        record.change_outcome(gap.incident,
                              fmt::format("La pista de {} se ha interrumpido en {} y ha seguido enseguida: "
                                          "falta menos de medio segundo.",
                                          spanish_name(kind), record.shown_time(gap.time.start_ns)));
    }
}

void TrackGaps::tell_unexplained(const TimeRange& missing, const TimeRange& stretch, std::string_view its_end)
{
    record.add_incident(
        IncidentKind::ENCODER_OVERLOAD, track_id,
        fmt::format("A la pista de {} le faltan {} {}.", spanish_name(kind), length_of(missing),
                    missing.end_ns == stretch.end_ns
                        ? fmt::format("antes de {}", its_end)
                        : fmt::format("desde {}", record.shown_time(missing.start_ns))),
        "El equipo no ha dado abasto para guardarlo. El resto se conserva. Antes de volver a grabar, "
        "cierra otros programas.",
        missing.start_ns);
}

}
