#include "media/sessions/clock_drift.h"

#include <cmath>

namespace vellamor::media
{

namespace
{

// What lies beyond was measured wrongly.
constexpr double MOST_DRIFT_PPM = 20'000;
constexpr double LEAST_DRIFT_MS = 20;

const TrackSync* reliable_sync(const std::optional<SessionSync>& sync, const std::string& track_id)
{
    if (!sync)
        return nullptr;
    const auto found = std::ranges::find(sync->tracks, track_id, &TrackSync::track_id);
    return found != sync->tracks.end() && found->reliable ? &*found : nullptr;
}

}

std::optional<double> track_drift_ms(const std::optional<SessionSync>& sync, const std::string& track_id)
{
    const TrackSync* track = reliable_sync(sync, track_id);
    if (!track)
        return std::nullopt;
    const double drift = track->drift_ppm * 1e-6 * track->span_s * 1000;
    return std::isfinite(drift) && std::abs(track->drift_ppm) <= MOST_DRIFT_PPM ? drift : 0;
}

std::string resample_filter(const std::optional<SessionSync>& sync, const Track& track,
                            std::uint32_t sample_rate)
{
    if (std::abs(track_drift_ms(sync, track.id).value_or(0)) < LEAST_DRIFT_MS)
        return fmt::format("aresample={}:async=1:first_pts=0", sample_rate);
    const double drift_ppm = std::abs(reliable_sync(sync, track.id)->drift_ppm);
    const double recorded_rate = std::max(track.sample_rate.value_or(48'000), 8'000u);
    // Samples in a second by which the sound may be stretched or squeezed: room enough to follow.
    const double room = std::ceil(recorded_rate * std::max(4 * drift_ppm, 200.0) * 1e-6);
    return fmt::format("aresample={}:async={}:min_comp=0.001:first_pts=0:flags=res", sample_rate,
                       static_cast<std::uint32_t>(std::max(room, 2.0)));
}

}
