/*
 * Turns the findings of a subject that lie in a picture into masks for the recording. Each finding
 * becomes a path of rectangles over time, in_recording turns that into paths of the recording, and
 * each of these becomes a proposal with keys for position and size. The lists findings, beginnings
 * and paths grow together, so that one number means the same finding in all three. missed_rows
 * gets the same paths and names a row by that number, which is how its masks come by the finding,
 * the note and the format of the row beside them.
 */
#include "privacy/pictures/mask_proposals.h"

#include "domain/shown_data.h"
#include "privacy/findings.h"
#include "privacy/pictures/missed_rows.h"
#include "privacy/pictures/picture_text.h"

namespace vellamor::privacy
{

namespace
{

struct FrameRow {
    std::string format;
    std::uint32_t frame_width = 0;
    std::uint32_t frame_height = 0;
};
RECORD(FrameRow, format, frame_width, frame_height)

// Room on each side, of the width and the height.
constexpr double ROOM = 0.15;

std::string note_for(const std::optional<FrameRow>& frame)
{
    std::string note = "Propuesta a partir de fotogramas muestreados: comprueba que la máscara cubre el dato "
                       "durante todo el intervalo.";
    if (frame)
        note +=
            fmt::format(" Calculada sobre el formato {} ({}×{}): al exportar en otro formato el encuadre "
                        "cambia y esta máscara puede no coincidir con el dato; cada formato se reescanea al "
                        "exportarlo.",
                        frame->format, frame->frame_width, frame->frame_height);
    return note;
}

// The data was there before the first picture that showed it, for up to an interval, and after the last.
std::vector<FrameTrackPoint> whole_track(Queries& database, const PrivacyFinding& finding,
                                         const FrameLocation& place)
{
    auto track = frame_track(database, finding.id);
    // Without a track the finding is taken to stand in its one rectangle from the start of its
    // range.
    if (track.empty())
        track.push_back({place.range.start_ns, place.rect});
    // What is left of the range after the last reading serves as the interval. With readings at
    // 10, 11 and 12 s and an end at 13 s it is 1 s, so the track begins at 9 s. It never begins
    // before 0, and with nothing left no point is put in front.
    const std::int64_t interval_ns = place.range.end_ns - track.back().at_ns;
    if (const std::int64_t begin = std::max<std::int64_t>(track.front().at_ns - interval_ns, 0);
        begin < track.front().at_ns)
        track.insert(track.begin(), {begin, track.front().rect});
    if (track.back().at_ns < place.range.end_ns)
        track.push_back({place.range.end_ns, track.back().rect});
    return track;
}

NormRect with_room(const NormRect& rect)
{
    // An x of 0.5 and a width of 0.2 become 0.47 and 0.26. At the left edge x stops at 0 while the
    // width still grows by the room of both sides; at the right edge the width is cut so that x
    // and width add up to 1 at most.
    const double x = std::max(rect.x - ROOM * rect.w, 0.0);
    const double y = std::max(rect.y - ROOM * rect.h, 0.0);
    return {x, y, std::min((1 + 2 * ROOM) * rect.w, 1 - x), std::min((1 + 2 * ROOM) * rect.h, 1 - y)};
}

// What stands still is framed a little otherwise in each reading.
bool stands_still(const std::vector<FrameTrackPoint>& track, const NormRect& whole)
{
    // Seen 0.1 wide, with 0.115 for all points together, it stands still; with 0.13 it moves. One
    // point that is much smaller than the whole is enough to make it move.
    constexpr double MOST = 1.2;
    return std::ranges::all_of(track, [&](const FrameTrackPoint& point) {
        return whole.w <= MOST * point.rect.w && whole.h <= MOST * point.rect.h;
    });
}

// Needs a path with at least one point, since the union starts from the first.
void add_places(const timeline::SeenPath& path, MaskProposal& proposal)
{
    proposal.track_id = path.track_id;
    proposal.range = path.range;
    NormRect whole = path.points.front().rect;
    for (const FrameTrackPoint& point : path.points)
        whole = united(whole, point.rect);
    const auto add = [&](std::int64_t at_ns, const NormRect& seen) {
        const NormRect covered = with_room(seen);
        proposal.x.push_back({at_ns, covered.x});
        proposal.y.push_back({at_ns, covered.y});
        proposal.w.push_back({at_ns, covered.w});
        proposal.h.push_back({at_ns, covered.h});
    };
    // One key, so that the mask stays as large as somebody makes it.
    if (stands_still(path.points, whole))
        add(path.range.start_ns, whole);
    else
        for (const auto& [at_ns, seen] : path.points)
            add(at_ns, seen);
}

}

std::vector<MaskProposal> mask_proposals(Queries& database, const SubjectArgs& args)
{
    std::vector<PrivacyFinding> findings;
    std::vector<MaskProposal> beginnings;
    std::vector<timeline::SeenPath> paths;
    for (PrivacyFinding& finding :
         list_findings(database, {args.subject_type, args.subject_id, /*only_pending*/ true})) {
        const auto* const place = std::get_if<FrameLocation>(&finding.location);
        if (!place)
            continue;
        const auto frame = database.query_first<FrameRow>(
            "SELECT format, frame_width, frame_height FROM privacy_finding_meta WHERE finding_id = ? AND "
            "format "
            "IS NOT NULL AND frame_width IS NOT NULL AND frame_height IS NOT NULL",
            finding.id);
        // When a format is asked for, a finding whose format isn't known is left out as well.
        if (args.format && (!frame || frame->format != *args.format))
            continue;
        MaskProposal proposal{.finding_id = finding.id,
                              .track_id = place->track_id,
                              .effect = MaskEffect::BLUR,
                              .note = note_for(frame)};
        if (frame) {
            proposal.format = frame->format;
            proposal.frame_width = frame->frame_width;
            proposal.frame_height = frame->frame_height;
        }
        beginnings.push_back(std::move(proposal));
        auto track = whole_track(database, finding, *place);
        // Taken before the track is moved away in the next line.
        const TimeRange time = {track.front().at_ns, track.back().at_ns};
        paths.push_back({place->track_id, time, std::move(track)});
        // Moved last, because place points into this finding.
        findings.push_back(std::move(finding));
    }
    std::vector<MaskProposal> proposals;
    const auto add = [&](std::size_t number, const timeline::SeenPath& seen) {
        // There are as many proposals as in_recording returns paths, perhaps none, and each starts
        // as a copy of the same beginning.
        for (const timeline::SeenPath& path : in_recording(database, findings[number], seen)) {
            proposals.push_back(beginnings[number]);
            add_places(path, proposals.back());
        }
    };
    for (std::size_t number = 0; number < paths.size(); ++number)
        add(number, paths[number]);
    for (const auto& [beside, path] : missed_rows(paths))
        add(beside, path);
    return proposals;
}

}
