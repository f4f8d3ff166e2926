/*
 * Collects the readings of a video's pictures and makes findings of them that say where and how
 * long each datum was seen. add gets the pictures in the order of their time, chooses which are
 * read and notes the changes in all of them. findings then waits for the readings, looks again at
 * the stretches where something moved, and joins what belongs to one thing. A Seen is one match in
 * one picture; a Stay is a path with pointers to the Seen it is made of, so the list of all Seen
 * has to outlive the stays.
 */
#include "privacy/pictures/picture_scan.h"

#include "core/hash.h"
#include "core/platform.h"
#include "privacy/pictures/followed_places.h"

namespace vellamor::privacy
{

std::uint32_t effective_interval_ms(const std::optional<std::uint32_t>& every_ms)
{
    return std::clamp(every_ms.value_or(1000), 100U, 60'000U);
}

std::uint32_t look_every_ms(std::uint32_t every_ms)
{
    // A fifth of the interval within these bounds: 100 ms gives 40, 300 gives 60 and 1000 gives
    // 80.
    return std::clamp(every_ms / 5, 40U, 80U);
}

namespace
{

// As often as most films show a new picture.
constexpr std::uint32_t FOLLOW_EVERY_MS = 40;
constexpr std::int64_t SECOND_NS = 1'000'000'000;

// Words are framed a little otherwise in each picture, and some of them are read in one only. What stands in
// one line and what takes several are two things.
bool stand_alike(const NormRect& one, const NormRect& other)
{
    // Heights of 0.02 and 0.03 may be one thing, 0.02 and 0.035 not. The shared area is measured
    // against the smaller one, so a short reading inside a longer one of the same line still
    // counts.
    const auto [lower, higher] = std::minmax(one.h, other.h);
    return higher < 1.6 * lower && shared(one, other) > 0.6 * std::min(one.w * one.h, other.w * other.h);
}

// Needs at least one point and ascending times. Outside of them the first or last place holds,
// between two it moves evenly: from 0.1 at 0 to 0.3 at 100, it is at 0.15 at 25.
NormRect place_at(const std::vector<FrameTrackPoint>& points, std::int64_t at_ns)
{
    const auto next = std::ranges::upper_bound(points, at_ns, {}, &FrameTrackPoint::at_ns);
    if (next == points.begin())
        return points.front().rect;
    const FrameTrackPoint& from = *std::prev(next);
    if (next == points.end())
        return from.rect;
    const double share =
        static_cast<double>(at_ns - from.at_ns) / static_cast<double>(next->at_ns - from.at_ns);
    const auto between = [&](double NormRect::*side) {
        return from.rect.*side + (next->rect.*side - from.rect.*side) * share;
    };
    return {between(&NormRect::x), between(&NormRect::y), between(&NormRect::w), between(&NormRect::h)};
}

}

// The interval is taken from this->options because the parameter was moved from by then. A stop
// from outside is passed on to the scan's own source, which the destructor uses too, so that
// readings need to watch only one token.
PictureScan::PictureScan(PictureReader& reader, const Scanner& scanner, Options options,
                         const std::stop_token& stopped)
    : reader(reader), scanner(scanner), options(std::move(options)),
      interval_ns(std::int64_t{this->options.every_ms} * 1'000'000),
      on_stop(stopped, [this] { stop.request_stop(); }), most_at_a_time(2 * platform::processors())
{
}

PictureScan::~PictureScan()
{
    // The futures wait for their threads when they go, so the readings are told to give up first.
    stop.request_stop();
}

void PictureScan::add(std::int64_t at_ns, GreyPicture picture)
{
    // The former picture is read now, before it is replaced below: it is the last one that can
    // still show what has gone.
    if (unread.vanish(at_ns, picture))
        read(last_ns, std::move(last));
    changes.add(at_ns, picture);
    bool is_wanted = false;
    // Expects ascending times. Several that have passed since the last picture lead to one reading
    // only.
    for (; next_also < options.also_at.size() && options.also_at[next_also] <= at_ns; ++next_also)
        is_wanted = true;
    // The first picture of each interval is read: at 1000 ms, one at 960 is in interval 0 and one
    // at 1000 in interval 1. With a clock its time decides, and not that of the video.
    const std::int64_t interval = (options.clock ? options.clock(at_ns) : at_ns) / interval_ns;
    if (is_wanted || interval != last_interval) {
        last_interval = interval;
        read(at_ns, picture);
        unread.note_reading();
    }
    last_ns = at_ns;
    last = std::move(picture);
}

void PictureScan::read(std::int64_t at_ns, GreyPicture picture)
{
    // The same picture is read only once, however often it comes. The size is part of the key
    // because the same bytes can make pictures of different shapes. The number stored is the one
    // that the reading gets when it is added below.
    const auto [place, is_new] = readings_by_picture.emplace(
        fmt::format("{}x{} {}", picture.width, picture.height, sha256(picture.pixels)), readings.size());
    moments.push_back({at_ns, place->second});
    if (!is_new)
        return;
    // With 8 processors, the 17th reading waits until the first is done, so at most 16 are
    // unfinished and keep their pictures in memory. A failed or cancelled reading throws here.
    if (readings.size() >= most_at_a_time)
        readings[readings.size() - most_at_a_time].get();
    // Shared, since a plain future gives its result only once, and several moments may refer to
    // one reading.
    readings.push_back(reader.read_text(std::move(picture), stop.get_token()).share());
}

std::vector<ScannedFinding> PictureScan::findings(const PicturesAgain& again)
{
    // No reading follows the last picture.
    if (unread.are_left())
        read(last_ns, std::move(last));
    // Must stay in place until the findings are made, since the stays point into it.
    const std::vector<Seen> seen = all_seen();
    std::vector<Stay> stays;
    for (Stay& next : follow(seen, again)) {
        const auto joins = [&](Stay& before) { return join(before, next); };
        if (std::ranges::any_of(stays, joins))
            continue;
        // A place read once gets its length from the changes around it. Read at 5 s, with a change
        // from 3.20 to 3.28 s and the next one at 7.04 s, it stands from 3.20 to 7.04 s. With no
        // change before, it begins at 0; with none after, it lasts one look longer than the last
        // picture.
        if (next.points.size() == 1) {
            // It stood there as long as nothing changed, before it was read and afterwards.
            const auto [at_ns, rect] = next.points.front();
            next.points = {{changes.before(rect, at_ns).value_or(0), rect},
                           {changes.after(rect, at_ns)
                                .value_or(std::max(at_ns, changes.last_ns()) +
                                          std::int64_t{look_every_ms(options.every_ms)} * 1'000'000),
                            rect}};
            // Tried again because the stay now begins earlier and may reach one that the single
            // reading was too far from.
            if (std::ranges::any_of(stays, joins))
                continue;
        }
        stays.push_back(std::move(next));
    }
    std::vector<ScannedFinding> findings;
    for (const Stay& stay : stays)
        findings.push_back(finding_of(stay));
    return findings;
}

std::vector<PictureScan::Seen> PictureScan::all_seen()
{
    std::vector<std::vector<DetectorMatch>> matches;
    // Each reading is searched once, even when several moments share it. This waits for all that
    // are unfinished and passes on their errors.
    for (const auto& reading : readings)
        matches.push_back(scanner.matches(reading.get().text));
    std::vector<Seen> seen;
    for (const auto& [at_ns, reading] : moments) {
        const PictureText& picture = readings[reading].get();
        for (const DetectorMatch& match : matches[reading]) {
            if (!is_legible(picture, match) ||
                (options.is_discounted && options.is_discounted(at_ns, match.span.of(picture.text))))
                continue;
            const NormRect rect = place_of(picture, match);
            // The range stays empty here, since it is known only when the stay is complete.
            seen.push_back(
                {at_ns,
                 scanner.finding_of(options.subject, picture.text, match,
                                    FrameLocation{.range = {}, .rect = rect, .track_id = options.track_id}),
                 rect});
        }
    }
    return seen;
}

// When something changed where data was read, shortly before or after. In the rest of the video nothing is to
// be followed.
std::vector<TimeRange> PictureScan::changing(const std::vector<Seen>& seen) const
{
    constexpr std::int64_t BEFORE_NS = 3 * SECOND_NS;
    std::vector<TimeRange> stretches;
    for (const auto& [at_ns, finding, rect] : seen) {
        if (!changes.within(rect, {at_ns - interval_ns, at_ns + interval_ns}))
            continue;
        // Starts on a full second. For data at 7.4 s and an interval of 1 s, the stretch goes from
        // 4 to 9.4 s, if the video is that long.
        const TimeRange stretch = {std::max<std::int64_t>(at_ns - BEFORE_NS, 0) / SECOND_NS * SECOND_NS,
                                   std::min(at_ns + 2 * interval_ns, changes.last_ns() + SECOND_NS)};
        // Data come in the order of their time, so only the last stretch can be near. Those less
        // than a second apart become one, and no picture is fetched twice.
        if (!stretches.empty() && stretch.start_ns <= stretches.back().end_ns + SECOND_NS)
            stretches.back().end_ns = std::max(stretches.back().end_ns, stretch.end_ns);
        else
            stretches.push_back(stretch);
    }
    return stretches;
}

std::vector<PictureScan::Stay> PictureScan::follow(const std::vector<Seen>& seen,
                                                   const PicturesAgain& again) const
{
    std::vector<Stay> stays;
    std::vector<bool> is_followed(seen.size());
    for (const TimeRange& stretch : changing(seen)) {
        FollowedPlaces places;
        // The binary search relies on the order in which all_seen returns the data.
        std::size_t next = std::ranges::lower_bound(seen, stretch.start_ns, {}, &Seen::at_ns) - seen.begin();
        again(stretch, FOLLOW_EVERY_MS, [&](std::int64_t at_ns, const GreyPicture& picture) {
            std::vector<FollowedPlaces::Place> read;
            // What was read between two of these pictures goes with the later one. The index
            // serves as id and leads back to the datum below.
            for (; next < seen.size() && seen[next].at_ns <= at_ns; ++next)
                read.push_back({next, seen[next].rect});
            places.add(at_ns, picture, read);
        });
        for (auto& [ids, points, was_before, goes_on] : places.paths()) {
            Stay stay{.seen = {}, .points = std::move(points)};
            for (const std::size_t id : ids) {
                stay.seen.push_back(&seen[id]);
                // Keeps it from being added once more as a single reading further down.
                is_followed[id] = true;
            }
            // Where the pictures that were looked at end, nothing more moves.
            if (was_before)
                if (const auto came =
                        changes.before(stay.points.front().rect, stay.points.front().at_ns).value_or(0);
                    came < stay.points.front().at_ns)
                    stay.points.insert(stay.points.begin(), {came, stay.points.front().rect});
            // The same at the other end: the last place holds until it changes, or until one look
            // after the last picture. A point is added only if it is later, so that the times stay
            // ascending.
            if (goes_on)
                if (const auto went =
                        changes.after(stay.points.back().rect, stay.points.back().at_ns)
                            .value_or(changes.last_ns() +
                                      std::int64_t{look_every_ms(options.every_ms)} * 1'000'000);
                    went > stay.points.back().at_ns)
                    stay.points.push_back({went, stay.points.back().rect});
            stays.push_back(std::move(stay));
        }
    }
    for (std::size_t id = 0; id < seen.size(); ++id)
        if (!is_followed[id])
            stays.push_back({{&seen[id]}, {{seen[id].at_ns, seen[id].rect}}});
    // findings needs them by their beginning, since join refuses a stay that starts before the one
    // it should go into.
    std::ranges::stable_sort(stays, {}, [](const Stay& stay) { return stay.points.front().at_ns; });
    return stays;
}

// True when they are of one thing: the first has taken in the other.
bool PictureScan::join(Stay& before, const Stay& next) const
{
    const auto fingerprint = [](const Seen* seen) -> const std::string& { return seen->finding.fingerprint; };
    const auto& [start_ns, start] = next.points.front();
    // A copy, because the points are changed and added to below.
    const FrameTrackPoint end = before.points.back();
    const bool is_same =
        std::ranges::find(before.seen, fingerprint(next.seen.front()), fingerprint) != before.seen.end();
    // Either the same datum or at least the same category is needed. The start may lie up to one
    // and a half intervals after the end, which bridges the way to the next reading but not a
    // reading that is missing: at 1 s, a pause of 1.5 s is allowed and one of 2 s is not.
    if ((!is_same &&
         before.seen.front()->finding.finding.category != next.seen.front()->finding.finding.category) ||
        start_ns < before.points.front().at_ns || start_ns > end.at_ns + interval_ns * 3 / 2)
        return false;
    // At the same time and in the same place, another text of the same category passes for a
    // different reading of one thing. Without an overlap only the same fingerprint will do.
    if (start_ns <= end.at_ns) {
        if (!stand_alike(place_at(before.points, start_ns), start))
            return false;
        // Where both stays have a place at the same moment, the larger frame around both is kept,
        // so that neither reading sticks out.
        for (auto& [at_ns, rect] : before.points)
            if (const NormRect other = place_at(next.points, at_ns);
                start_ns <= at_ns && at_ns <= next.points.back().at_ns && stand_alike(rect, other))
                rect = united(rect, other);
    } else if (!is_same) {
        return false;
    } else if (!stand_alike(end.rect, start)) {
        // Nobody could follow it, so that it may have been anywhere between.
        const NormRect both = united(end.rect, start);
        // With an end at 1000 and a start at 2000, the area around both places holds from 1001 to
        // 1999. If the start follows at once, the second point still comes after the first.
        before.points.push_back({end.at_ns + 1, both});
        before.points.push_back({std::max(start_ns - 1, end.at_ns + 2), both});
    }
    // Compared with the newest point each time, which drops what the stay already covers and keeps
    // the times ascending.
    std::ranges::copy_if(next.points, std::back_inserter(before.points), [&](const FrameTrackPoint& point) {
        return point.at_ns > before.points.back().at_ns;
    });
    std::ranges::copy(next.seen, std::back_inserter(before.seen));
    return true;
}

// A datum isn't read alike each time: most readings are right.
ScannedFinding PictureScan::finding_of(const Stay& stay) const
{
    std::map<std::string_view, int> readings;
    for (const Seen* seen : stay.seen)
        ++readings[seen->finding.fingerprint];
    // Severity goes first and the number of like readings decides among equals: of 5 and 3 with
    // the same severity one of the 5 is taken, but a single more severe one beats them all.
    const auto weight = [&](const Seen* seen) {
        return std::pair(seen->finding.finding.severity, readings[seen->finding.fingerprint]);
    };
    ScannedFinding finding = (*std::ranges::max_element(stay.seen, {}, weight))->finding;
    finding.finding.detector = "ocr";
    auto& place = std::get<FrameLocation>(finding.finding.location);
    place.range = {stay.points.front().at_ns, stay.points.back().at_ns};
    // The rectangle grows to cover all places of the stay, while the track keeps the way between
    // them.
    place.rect = stay.points.front().rect;
    for (const auto& [at_ns, rect] : stay.points)
        place.rect = united(place.rect, rect);
    finding.track = simplified(stay.points);
    return finding;
}

}
