#include "privacy/pictures/picture_scan.h"

#include "core/hash.h"
#include "core/platform.h"

namespace vellamor::privacy
{

std::uint32_t effective_interval_ms(const std::optional<std::uint32_t>& every_ms)
{
    return std::clamp(every_ms.value_or(1000), 100U, 60'000U);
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
                return next.at_ns - one.at_ns > longest_gap_ns;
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

ScannedFinding PictureScan::merged(const std::span<const Seen>& run) const
{
    ScannedFinding finding = run.front().finding;
    finding.finding.detector = "ocr";
    auto& place = std::get<FrameLocation>(finding.finding.location);
    place.range = {run.front().at_ns, run.back().at_ns + std::int64_t{options.every_ms} * 1'000'000};
    for (const auto& [at_ns, seen, rect] : run) {
        place.rect = united(place.rect, rect);
        // Seen twice in one picture.
        if (!finding.track.empty() && finding.track.back().at_ns == at_ns)
            finding.track.back().rect = united(finding.track.back().rect, rect);
        else
            finding.track.push_back({at_ns, rect});
    }
    return finding;
}

}
