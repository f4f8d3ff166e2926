#include "privacy/pictures/picture_scan.h"

#include "core/hash.h"
#include "core/platform.h"

namespace vellamor::privacy
{

std::uint32_t effective_interval_ms(const std::optional<std::uint32_t>& every_ms)
{
    return std::clamp(every_ms.value_or(1000), 100U, 60'000U);
}

std::uint32_t look_every_ms(std::uint32_t every_ms)
{
    return std::max(every_ms / 5, 100U);
}

PictureScan::PictureScan(PictureReader& reader, const Scanner& scanner, Options options,
                         const std::stop_token& stopped)
    : reader(reader), scanner(scanner), options(std::move(options)),
      on_stop(stopped, [this] { stop.request_stop(); }), most_at_a_time(2 * platform::processors())
{
}

PictureScan::~PictureScan()
{
    stop.request_stop();
}

void PictureScan::add(std::int64_t at_ns, GreyPicture picture)
{
    changes.add(at_ns, picture);
    const std::int64_t interval_ns = std::int64_t{options.every_ms} * 1'000'000;
    if (!moments.empty() && moments.back().at_ns / interval_ns == at_ns / interval_ns)
        return;
    const auto [place, is_new] = readings_by_picture.emplace(
        fmt::format("{}x{} {}", picture.width, picture.height, sha256(picture.pixels)), readings.size());
    moments.push_back({at_ns, place->second});
    if (!is_new)
        return;
    if (readings.size() >= most_at_a_time)
        readings[readings.size() - most_at_a_time].get();
    readings.push_back(reader.read_text(std::move(picture), stop.get_token()).share());
}

std::vector<ScannedFinding> PictureScan::findings()
{
    std::vector<std::vector<DetectorMatch>> matches;
    for (const auto& reading : readings)
        matches.push_back(scanner.matches(reading.get().text));
    std::map<std::string, std::vector<Seen>> by_fingerprint;
    for (const auto& [at_ns, reading] : moments)
        for (Seen& seen : seen_at(at_ns, readings[reading].get(), matches[reading]))
            by_fingerprint[seen.finding.fingerprint].push_back(std::move(seen));

    // Whoever disappears for longer comes back as another finding.
    const std::int64_t longest_gap_ns = std::int64_t{options.every_ms} * 1'500'000;
    std::vector<ScannedFinding> findings;
    for (const auto& [fingerprint, all] : by_fingerprint)
        for (auto begin = all.begin(); begin != all.end();) {
            const auto last = std::adjacent_find(begin, all.end(), [&](const Seen& one, const Seen& next) {
                return next.at_ns - one.at_ns > longest_gap_ns && !is_still_there(one, next);
            });
            const auto end = last == all.end() ? last : last + 1;
            findings.push_back(merged({begin, end}));
            begin = end;
        }
    return findings;
}

std::vector<PictureScan::Seen> PictureScan::seen_at(std::int64_t at_ns, const PictureText& picture,
                                                    const std::vector<DetectorMatch>& matches) const
{
    std::vector<Seen> seen;
    for (const DetectorMatch& match : matches) {
        if (!is_legible(picture, match) ||
            (options.is_discounted && options.is_discounted(at_ns, match.span.of(picture.text))))
            continue;
        const NormRect rect = place_of(picture, match);
        seen.push_back(
            {at_ns,
             scanner.finding_of(options.subject, picture.text, match,
                                FrameLocation{.range = {}, .rect = rect, .track_id = options.track_id}),
             rect});
    }
    return seen;
}

// Words are framed a little otherwise in each picture.
static bool stand_alike(const NormRect& one, const NormRect& other)
{
    const double room = std::min(one.h, other.h) / 3;
    return std::abs(one.x - other.x) < room && std::abs(one.y - other.y) < room &&
           std::abs(one.x + one.w - other.x - other.w) < room &&
           std::abs(one.y + one.h - other.y - other.h) < room;
}

// Letters that stand still are read in one picture and not in the next.
bool PictureScan::is_still_there(const Seen& one, const Seen& next) const
{
    return stand_alike(one.rect, next.rect) && !changes.within(one.rect, {one.at_ns, next.at_ns});
}

ScannedFinding PictureScan::merged(const std::span<const Seen>& run) const
{
    struct Stay {
        TimeRange time;
        NormRect rect;
    };

    const std::int64_t interval_ns = std::int64_t{options.every_ms} * 1'000'000;
    std::vector<Stay> stays;
    for (const auto& [at_ns, seen, rect] : run) {
        // It may be seen twice in one picture.
        if (stays.empty() || (at_ns > stays.back().time.end_ns && !stand_alike(stays.back().rect, rect)))
            stays.push_back({{at_ns, at_ns}, rect});
        stays.back().time.end_ns = at_ns;
        stays.back().rect = united(stays.back().rect, rect);
    }
    for (std::size_t index = 1; index < stays.size(); ++index) {
        Stay& before = stays[index - 1];
        Stay& after = stays[index];
        const TimeRange between = {before.time.end_ns, after.time.start_ns};
        const TimeRange change = changes.within(united(before.rect, after.rect), between).value_or(between);
        before.time.end_ns = change.start_ns;
        after.time.start_ns = change.end_ns;
    }
    // Before it was read for the first time, and after the last, it was there as long as nothing changed.
    std::int64_t& start_ns = stays.front().time.start_ns;
    const auto came = changes.within(stays.front().rect, {start_ns - interval_ns, start_ns});
    start_ns = came ? came->start_ns : changes.before(stays.front().rect, start_ns).value_or(0);
    std::int64_t& end_ns = stays.back().time.end_ns;
    const auto went = changes.within(stays.back().rect, {end_ns, end_ns + interval_ns});
    end_ns = went ? went->end_ns
                  : changes.after(stays.back().rect, end_ns)
                        .value_or(std::max(end_ns, changes.last_ns()) +
                                  std::int64_t{look_every_ms(options.every_ms)} * 1'000'000);

    ScannedFinding finding = run.front().finding;
    finding.finding.detector = "ocr";
    auto& place = std::get<FrameLocation>(finding.finding.location);
    place.range = {start_ns, end_ns};
    for (const auto& [time, rect] : stays) {
        place.rect = united(place.rect, rect);
        for (const std::int64_t at_ns : {time.start_ns, time.end_ns})
            if (finding.track.empty() || finding.track.back().at_ns < at_ns)
                finding.track.push_back({at_ns, rect});
            else
                finding.track.back().rect = united(finding.track.back().rect, rect);
    }
    return finding;
}

}
