/*
 * Estimates where a list on the screen has rows that were not found, and returns rectangles over
 * these places. The time of each track is cut wherever a path starts or ends, so that the same
 * rows are there throughout a stretch. In each stretch the rows are sorted into columns, and a
 * column that is long and dense enough gets a band above its first row, one below its last and one
 * in each suitable gap. A band moves with the row beside it, and bands of adjoining stretches are
 * joined into one path.
 */
#include "privacy/pictures/missed_rows.h"

#include "privacy/pictures/picture_text.h"

#include <algorithm>
#include <map>
#include <set>

namespace vellamor::privacy
{

namespace
{

// From so many rows on it is a list.
constexpr std::size_t FEWEST_ROWS = 3;
// How far the beginnings of its rows may lie apart, of the picture's width.
constexpr double ALIGNED = 0.008;
// Of a row's height: what lies farther apart belongs to no list.
constexpr double MOST_PITCH = 5;
// Between two that were read: more is room that the list leaves.
constexpr double MOST_MISSED = 4.5;

struct Row {
    std::size_t number = 0;
    NormRect rect;
};

// Of rows in their order from above: the usual way from one to the next.
double pitch_of(const std::vector<Row>& rows)
{
    // Needs two rows at least, which FEWEST_ROWS ensures before the call. Of an even number of
    // ways the lower middle one counts: 0.04 and 0.08 give 0.04, so that a single gap isn't taken
    // for the usual way.
    std::vector<double> ways;
    for (std::size_t row = 1; row < rows.size(); ++row)
        ways.push_back(rows[row].rect.y - rows[row - 1].rect.y);
    const auto middle = ways.begin() + static_cast<std::ptrdiff_t>((ways.size() - 1) / 2);
    std::ranges::nth_element(ways, middle);
    return *middle;
}

// Rows that begin below each other, each group from above.
std::vector<std::vector<Row>> columns_of(std::vector<Row> rows)
{
    std::ranges::sort(rows, {}, [](const Row& row) { return row.rect.x; });
    std::vector<std::vector<Row>> columns;
    // Each row is compared with the one added before it, not with the first of its column:
    // beginnings at 0.100, 0.106 and 0.112 make one column, though the outer two are more than
    // ALIGNED apart.
    for (const Row& row : rows)
        if (columns.empty() || row.rect.x > columns.back().back().rect.x + ALIGNED)
            columns.push_back({row});
        else
            columns.back().push_back(row);
    for (auto& column : columns) {
        std::ranges::sort(column, {}, [](const Row& row) { return row.rect.y; });
        // One that was read in two ways
        const auto again = std::ranges::unique(column, [](const Row& one, const Row& other) {
            // With a height of 0.02, tops at 0.200 and 0.205 are one row. If both stayed, the tiny
            // way between them would pull the pitch down.
            return other.rect.y < one.rect.y + one.rect.h / 2;
        });
        column.erase(again.begin(), again.end());
    }
    return columns;
}

class MissedRows
{
public:
    // At one moment, until the next one.
    void add(const std::vector<Row>& column, const TimeRange& time,
             const std::vector<timeline::SeenPath>& found)
    {
        if (column.size() < FEWEST_ROWS)
            return;
        const double pitch = pitch_of(column);
        double left = 1;
        double right = 0;
        double height = 1;
        for (const auto& [number, rect] : column) {
            left = std::min(left, rect.x);
            right = std::max(right, rect.x + rect.w);
            height = std::min(height, rect.h);
        }
        if (pitch > MOST_PITCH * height)
            return;
        const auto hide = [&](const Row& beside, bool is_below, double top, double bottom) {
            const timeline::SeenPath& path = found[beside.number];
            const auto point = [&](std::int64_t at_ns) {
                // What the row has moved since the start of the stretch is added to both edges of
                // the band. The lower edge is never let above the upper one, so that a band
                // outside the picture gets a height of 0 and not a negative one.
                const double moved = rect_at(path, at_ns).y - beside.rect.y;
                const double from = std::clamp(top + moved, 0.0, 1.0);
                return FrameTrackPoint{
                    at_ns, {left, from, right - left, std::clamp(bottom + moved, from, 1.0) - from}};
            };
            timeline::SeenPath& hidden = begin(beside.number, is_below, path.track_id, time);
            hidden.points.push_back(point(time.start_ns));
            for (const auto& [at_ns, rect] : path.points)
                if (time.start_ns < at_ns && at_ns < time.end_ns - 1)
                    hidden.points.push_back(point(at_ns));
            // The end belongs to the next stretch, whose first point has that very time. Stopping
            // 1 ns earlier keeps the times ascending when both are joined.
            hidden.points.push_back(point(time.end_ns - 1));
        };
        const NormRect& first = column.front().rect;
        hide(column.front(), false, first.y - pitch, first.y);
        for (std::size_t row = 1; row < column.size(); ++row) {
            const NormRect& above = column[row - 1].rect;
            // With a pitch of 0.04, a way of 0.08 leaves room for one row and 0.16 for three, and
            // both are hidden; 0.2 is not.
            const double way = column[row].rect.y - above.y;
            if (way > 1.5 * pitch && way < MOST_MISSED * pitch)
                hide(column[row - 1], true, above.y + above.h, column[row].rect.y);
        }
        const NormRect& last = column.back().rect;
        hide(column.back(), true, last.y + last.h, last.y + last.h + pitch);
    }

    std::vector<MissedRow> all;

private:
    // Goes on with the one that ends there.
    timeline::SeenPath& begin(std::size_t beside, bool is_below, const std::string& track_id,
                              const TimeRange& time)
    {
        // The first row can have a band above and another below at the same time, so the side is
        // part of the key.
        const auto [known, is_new] = latest.try_emplace({beside, is_below}, all.size());
        if (is_new || all[known->second].path.range.end_ns != time.start_ns) {
            known->second = all.size();
            all.push_back({beside, {track_id, time, {}}});
        }
        // The reference holds only until the next row is added to all, so the caller has to finish
        // with it before it calls again.
        timeline::SeenPath& path = all[known->second].path;
        path.range.end_ns = time.end_ns;
        return path;
    }

    std::map<std::pair<std::size_t, bool>, std::size_t> latest;
};

}

std::vector<MissedRow> missed_rows(const std::vector<timeline::SeenPath>& found)
{
    // Paths from 0 to 10 and from 5 to 20 are cut into 0 to 5, 5 to 10 and 10 to 20. The keys are
    // views into found, which outlives the map.
    std::map<std::string_view, std::set<std::int64_t>> moments;
    for (const timeline::SeenPath& path : found)
        moments[path.track_id].insert({path.range.start_ns, path.range.end_ns});
    MissedRows missed;
    for (const auto& [track_id, times] : moments)
        for (auto start = times.begin(), end = std::next(start); end != times.end(); ++start, ++end) {
            std::vector<Row> rows;
            // The number is the index in found and comes back to the caller as beside.
            for (std::size_t number = 0; number < found.size(); ++number)
                if (const timeline::SeenPath& path = found[number];
                    path.track_id == track_id && path.range.start_ns <= *start && *end <= path.range.end_ns)
                    rows.push_back({number, rect_at(path, *start)});
            for (const auto& column : columns_of(std::move(rows)))
                missed.add(column, {*start, *end}, found);
        }
    // Above the first row there may be no picture any more.
    std::erase_if(missed.all, [](const MissedRow& row) {
        return std::ranges::all_of(row.path.points,
                                   [](const FrameTrackPoint& point) { return point.rect.h <= 0; });
    });
    // A member isn't moved by a plain return; it would be copied.
    return std::move(missed.all);
}

}
