#include "media/edls/creation.h"

#include "core/error.h"
#include "core/id.h"
#include "core/store/store.h"
#include "core/text.h"
#include "core/time.h"
#include "domain/projects.h"
#include "domain/records/pieces.h"
#include "domain/sessions/timeline.h"
#include "domain/sessions/transcripts.h"
#include "domain/subtitle_script/visual_style.h"
#include "domain/time_ranges.h"
#include "domain/timeline/edits.h"
#include "domain/timeline/layout.h"
#include "domain/timeline/reading.h"
#include "media/edls/storage.h"
#include "media/edls/subtitles.h"
#include "media/formats.h"

#include <algorithm>

namespace vellamor::media
{

namespace
{

constexpr std::int64_t SHORTEST = 100'000'000;

std::vector<TimeRange> kept_ranges(const RecordingSession& session, const EdlCreateArgs& args)
{
    const TimeRange wanted = {std::max<std::int64_t>(args.range.start_ns, 0),
                              std::min(args.range.end_ns, sessions::media_end_ns(session))};
    if (wanted.end_ns < SHORTEST || wanted.end_ns - SHORTEST < wanted.start_ns)
        throw AppError::invalid_input("El tramo elegido es demasiado corto o queda fuera de la sesión.");
    std::vector<TimeRange> kept = {wanted};
    for (const auto& cuts : {args.cuts, session.pauses})
        for (const TimeRange& cut : ranges::merge(cuts))
            kept = ranges::subtract(kept, cut);
    std::erase_if(kept, [](const TimeRange& range) { return ranges::length(range) < SHORTEST; });
    return kept;
}

// Without the stretches of which the track recorded nothing, as after its device failed. A moment that is
// missing at an edge doesn't count.
std::vector<EdlItem> items_from(const Track& source, const std::vector<TimeRange>& kept)
{
    const auto recorded = sessions::recorded_ranges(source);
    std::vector<EdlItem> items;
    std::int64_t start = 0;
    for (const TimeRange& range : kept) {
        for (TimeRange part : ranges::clip(recorded, range)) {
            if (ranges::length(part) < SHORTEST / 2)
                continue;
            if (part.start_ns - range.start_ns < SHORTEST)
                part.start_ns = range.start_ns;
            if (range.end_ns - part.end_ns < SHORTEST)
                part.end_ns = range.end_ns;
            const std::int64_t at = start + part.start_ns - range.start_ns;
            items.push_back(timeline::new_item(
                {at, at + ranges::length(part)},
                MediaItem{.session_id = source.session_id, .track_id = source.id, .source = part}));
        }
        start += ranges::length(range);
    }
    return items;
}

struct Layer {
    const Track* source = nullptr;
    EdlTrack track;

    explicit operator bool() const { return source != nullptr; }
};

// From the first track of the kind that recorded some of it.
Layer layer(const RecordingSession& session, const std::vector<TimeRange>& kept, EdlTrackKind kind,
            std::string_view name, const std::function<bool(const Track&)>& wanted)
{
    for (const Track& source : session.tracks)
        if (wanted(source))
            if (auto items = items_from(source, kept); !items.empty()) {
                Layer found = {&source, timeline::new_track(kind, std::string(name))};
                found.track.items = std::move(items);
                return found;
            }
    return {};
}

void place(Layer& layer, const timeline::Look& look)
{
    for (EdlItem& item : layer.track.items) {
        auto& media = std::get<MediaItem>(item.kind);
        media.placement = look.placement;
        if (look.placement)
            media.shape = look.shape;
    }
}

std::vector<EdlTrack> media_tracks(const RecordingSession& session, const EditDecisionList& edl,
                                   const std::vector<TimeRange>& kept)
{
    const auto of_kind = [&](TrackKind source, EdlTrackKind kind, std::string_view name) {
        return layer(session, kept, kind, name,
                     [source](const Track& track) { return track.kind == source; });
    };
    Layer screen = of_kind(TrackKind::SCREEN, EdlTrackKind::SCREEN, "Pantalla");
    Layer camera = of_kind(TrackKind::CAMERA, EdlTrackKind::WEBCAM, "Cámara");
    if (screen) {
        const auto layout =
            timeline::layout({edl.width, edl.height}, Frame{screen.source->width.value_or(1920),
                                                            screen.source->height.value_or(1080)});
        place(screen, layout.screen);
        place(camera, layout.camera);
    }
    Layer microphone = of_kind(TrackKind::MICROPHONE, EdlTrackKind::AUDIO, "Micrófono");
    Layer system = of_kind(TrackKind::SYSTEM_AUDIO, EdlTrackKind::AUDIO, "Audio del sistema");
    Layer picture_sound;
    if (!microphone && !system)
        picture_sound = layer(session, kept, EdlTrackKind::AUDIO, "Audio", [](const Track& track) {
            return sessions::has_picture(track) && track.sample_rate;
        });
    std::vector<EdlTrack> tracks;
    // What comes later is drawn on top.
    for (Layer* found : {&screen, &camera, &microphone, &system, &picture_sound})
        if (*found)
            tracks.push_back(std::move(found->track));
    return tracks;
}

// The script that was in use then, also if it was opened a moment later.
std::optional<std::string> script_at(const RecordingSession& session, std::int64_t time)
{
    std::vector<SessionMarker> markers = session.markers;
    std::erase_if(markers, [](const SessionMarker& marker) { return !marker.script_id; });
    std::ranges::stable_sort(markers, {}, &SessionMarker::at_ns);
    std::optional<std::string> script;
    for (const SessionMarker& marker : markers)
        if (!script || marker.at_ns <= time + 1'500'000'000)
            script = marker.script_id;
    return script;
}

ContentPiece new_piece(const RecordingSession& session, const EdlCreateArgs& args,
                       const std::string& project_id)
{
    return {.id = new_id(),
            .project_id = project_id,
            .kind = args.aspect == AspectPreset::HORIZONTAL16X9 ? PieceKind::LONG_VIDEO_HORIZONTAL
                                                                : PieceKind::SHORT_VIDEO_VERTICAL,
            .title = std::string(text::trim(args.title)),
            .status = WorkflowStatus::EDITING,
            .review_status = ReviewStatus::NO_EVALUADO,
            .script_id = script_at(session, args.range.start_ns),
            .created_at = now_rfc3339()};
}

ContentPiece piece_without_list(Transaction& transaction, const EdlCreateArgs& args)
{
    ContentPiece piece = store::get<ContentPiece>(transaction, *args.piece_id);
    if (piece.edl_id && store::find<EditDecisionList>(transaction, *piece.edl_id))
        throw AppError::invalid_input("Esta pieza ya tiene línea de tiempo.");
    if (piece.session_id && piece.session_id != args.session_id)
        throw AppError::invalid_input("La pieza pertenece a otra sesión.");
    piece.title = text::trim(args.title);
    return piece;
}

}

EditDecisionList list_from_recording(const RecordingSession& session, const EdlCreateArgs& args)
{
    const auto kept = kept_ranges(session, args);
    if (kept.empty())
        throw AppError::invalid_input("Tras aplicar los cortes no queda material en el tramo elegido.");
    const Format& format = format_of(args.aspect);
    EditDecisionList edl = {.id = new_id(),
                            .piece_id = {},
                            .session_id = session.id,
                            .title = std::string(text::trim(args.title)),
                            .aspect = args.aspect,
                            .width = format.width,
                            .height = format.height,
                            .tracks = {},
                            .audio = {},
                            .clip_candidate_id = args.candidate_id,
                            .created_at = now_rfc3339(),
                            .updated_at = {}};
    edl.tracks = media_tracks(session, edl, kept);
    if (edl.tracks.empty())
        throw AppError::invalid_input("La sesión no tiene pistas de imagen ni de audio utilizables.");
    edl.duration_ns = timeline::duration_ns(edl);
    for (const EdlTrackKind kind : {EdlTrackKind::SUBTITLES, EdlTrackKind::TITLES, EdlTrackKind::CITATIONS,
                                    EdlTrackKind::OVERLAYS, EdlTrackKind::MASKS, EdlTrackKind::MARKERS})
        timeline::track_of(edl, kind);
    return edl;
}

EdlCreated create_list(AppContext& context, const EdlCreateArgs& args)
{
    if (text::trim(args.title).empty())
        throw AppError::invalid_input("La pieza necesita un título.");
    std::string project_id;
    if (!args.piece_id) {
        const auto session = store::get<RecordingSession>(context, args.session_id);
        project_id = session.project_id ? *session.project_id : projects::default_project(context).id;
    }
    return context.database.write([&](Transaction& transaction) {
        const auto session = store::get<RecordingSession>(transaction, args.session_id);
        ContentPiece piece =
            args.piece_id ? piece_without_list(transaction, args) : new_piece(session, args, project_id);
        EditDecisionList edl = list_from_recording(session, args);
        if (const auto transcript = sessions::latest_transcript(transaction, session.id))
            fill_subtitles(edl, *transcript,
                           subtitle_script::author_style(transaction).visual.subtitle_style);
        edl.piece_id = piece.id;
        piece.session_id = session.id;
        piece.edl_id = edl.id;
        store::save(context, transaction, piece);
        return EdlCreated{store::get<ContentPiece>(transaction, piece.id),
                          store_list(context, transaction, std::move(edl), "Pieza creada desde la sesión")};
    });
}

}
