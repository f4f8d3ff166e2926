#include "domain/sessions/film_form.h"
#include "domain/time_ranges.h"
#include "domain/timeline/windows.h"
#include "media/render/graph_writer.h"
#include "media/render/reels.h"
#include "media/sessions/clock_drift.h"

#include <algorithm>
#include <cmath>

namespace vellamor::media
{

namespace
{

// The sound is cut between blocks of so many samples, less than three milliseconds.
constexpr std::int64_t BLOCK = 128;
constexpr std::int64_t LONGEST_FADE_NS = 80'000'000;

double seconds(std::int64_t ns)
{
    return static_cast<double>(ns) / 1e9;
}

// Where a crossfade brings two sounds together, the one goes and the other comes.
std::string fades(const Take& take)
{
    const TimeRange& time = take.item->timeline;
    const auto length = [&](std::int64_t still) {
        return std::min({still, ranges::length(time) / 2, LONGEST_FADE_NS});
    };
    std::string filters;
    if (const std::int64_t in = length(take.still.before); in > 0)
        filters +=
            fmt::format(",afade=t=in:st={:.6f}:d={:.6f}:curve=qsin", seconds(time.start_ns), seconds(in));
    if (const std::int64_t out = length(take.still.after); out > 0)
        filters += fmt::format(",afade=t=out:st={:.6f}:d={:.6f}:curve=qsin", seconds(time.end_ns - out),
                               seconds(out));
    return filters;
}

// Which blocks of a reel are taken, and where they come to stand.
struct Selection {
    // Over the number "n" of a block. Empty when it is all that is read from the beginning on.
    std::string taken;
    // Over the count "N" of the samples that were taken before.
    std::string place;
    std::int64_t blocks = 0;
};

Selection select(const Reel& reel, const Grid& blocks)
{
    std::vector<Span> taken;
    std::vector<Step> places;
    std::int64_t length = 0;
    for (const Take& take : reel.takes) {
        const double start_s = seconds(take.source_ns - reel.takes.front().source_ns);
        // None can be taken twice: where next to nothing was cut out, the next take begins one later.
        const std::int64_t start = std::max<std::int64_t>(std::llround(start_s * blocks.per_second),
                                                          taken.empty() ? 0 : taken.back().end);
        if (!taken.empty() && taken.back().end == start)
            taken.back().end = start + take.place.length();
        else
            taken.push_back({start, start + take.place.length()});
        const std::string shift = fmt::format("{}", (take.place.start - length) * BLOCK);
        if (places.empty() || places.back().value != shift)
            places.push_back({static_cast<double>(length * BLOCK), shift});
        length += take.place.length();
    }
    const bool is_all = taken.size() == 1 && taken.front().start == 0;
    return {is_all ? "" : within("n", taken), "N+" + stepwise("N", places), length};
}

std::string add_reel(GraphWriter& writer, const Draft& draft, const Reel& reel, const Grid& blocks,
                     std::uint32_t rate)
{
    const Selection selection = select(reel, blocks);
    const std::string taken = selection.taken.empty()
                                  ? fmt::format("atrim=end_sample={}", selection.blocks * BLOCK)
                                  : fmt::format("asetnsamples={}:p=0,aselect='{}'", BLOCK, selection.taken);
    // The last filter fills with silence what comes before and between.
    return writer.add(
        writer.read(*reel.track, reel.source(blocks)) + sessions::heard_stream(*reel.track) + "]",
        fmt::format("{},aformat=sample_fmts=fltp:channel_layouts=stereo,{},asetpts='{}',volume={:.6f}dB{},"
                    "aresample=async=1:min_hard_comp=0.001:first_pts=0",
                    resample_filter(draft.material.sync, *reel.track, rate), taken, selection.place,
                    std::clamp(reel.look().gain_db, -60.0, 24.0), fades(reel.takes.front())));
}

// How loud it is while a transition goes through black. Nothing for a crossfade.
std::optional<std::string> loudness(const timeline::TransitionWindow& window, std::int64_t total)
{
    if (window.style == TransitionStyle::CROSSFADE)
        return {};
    const double start = seconds(window.start_ns);
    const double end = seconds(window.end_ns);
    const double length = std::max(end - start, 0.001);
    if (window.style == TransitionStyle::FADE && window.start_ns == 0)
        return fmt::format("min(1,t/{:.6f})", length);
    if (window.style == TransitionStyle::FADE && window.end_ns >= total)
        return fmt::format("clip(({:.6f}-t)/{:.6f},0,1)", end, length);
    return fmt::format("min(1,abs(t-{:.6f})/{:.6f})", (start + end) / 2, length / 2);
}

std::string master(const Draft& draft, std::uint32_t rate)
{
    const AudioProcessing& audio = draft.edl.audio;
    std::vector<std::string> filters;
    // Two of the filters give out what came in a little later.
    double delay_s = 0;
    if (audio.noise_reduction > 0.01) {
        delay_s += 0.025;
        filters.push_back(
            fmt::format("afftdn=nr={:.6f}:nf=-30", std::min(audio.noise_reduction, 1.0) * 24 + 6));
    }
    if (audio.normalize)
        filters.push_back(fmt::format("loudnorm=I={:.6f}:TP={:.6f}:LRA=11",
                                      std::clamp(audio.target_lufs, -30.0, -9.0),
                                      std::clamp(audio.limiter_ceiling_db, -9.0, -0.5)));
    filters.push_back(fmt::format("aresample={},aformat=channel_layouts=stereo", rate));
    if (audio.limiter) {
        delay_s += 0.005;
        filters.push_back(fmt::format("alimiter=limit={:.6f}:level=disabled:attack=5:release=60",
                                      std::pow(10, std::clamp(audio.limiter_ceiling_db, -9.0, -0.1) / 20)));
    }
    if (delay_s > 0)
        filters.push_back(fmt::format("atrim=start={:.3f},asetpts=PTS-STARTPTS", delay_s));
    std::vector<std::string> changes;
    for (const auto& window : timeline::transition_windows(draft.edl))
        if (auto change = loudness(window, draft.edl.duration_ns))
            changes.push_back(*std::move(change));
    // The loudness changes once a block.
    if (!changes.empty())
        filters.push_back(fmt::format("asetnsamples=256,volume='{}':eval=frame", product(changes)));
    const double length = seconds(draft.edl.duration_ns);
    filters.push_back(fmt::format("aformat=sample_fmts=fltp:sample_rates={}:channel_layouts=stereo,"
                                  "apad=whole_dur={:.6f},atrim=end={:.6f}",
                                  rate, length, length));
    return fmt::format("{}", fmt::join(filters, ","));
}

}

void add_sound(GraphWriter& writer, const Draft& draft)
{
    const std::uint32_t rate = std::max(draft.settings.audio_sample_rate, 8000U);
    const Grid blocks(static_cast<double>(rate) / BLOCK);
    const auto still_times = timeline::crossfades(draft.edl);
    std::string sounds;
    std::size_t count = 0;
    for (const EdlTrack& track : draft.edl.tracks) {
        if (track.muted || track.kind != EdlTrackKind::AUDIO)
            continue;
        for (const Reel& reel : reels_of(track, draft.material.session, blocks, still_times)) {
            if (reel.look().muted)
                continue;
            sounds += add_reel(writer, draft, reel, blocks, rate);
            ++count;
        }
    }
    if (count == 0)
        sounds = writer.add("", fmt::format("anullsrc=r={}:cl=stereo,atrim=end={:.6f}", rate,
                                            seconds(draft.edl.duration_ns)));
    if (count > 1)
        sounds = writer.add(sounds, fmt::format("amix=inputs={}:normalize=0:dropout_transition=0", count));
    writer.add(sounds, master(draft, rate), "[aout]");
}

}
