#include "media/edls/imported_films.h"

#include "core/store/store.h"
#include "domain/records/session_media.h"
#include "domain/records/sessions.h"
#include "domain/sessions/film_form.h"
#include "domain/sessions/session_folder.h"
#include "domain/sessions/timeline.h"
#include "domain/timeline/edits.h"
#include "domain/timeline/layout.h"
#include "media/edls/storage.h"
#include "media/sessions/session_state.h"

#include <spdlog/spdlog.h>

#include <algorithm>
#include <cmath>

namespace vellamor::media
{

namespace
{

constexpr std::int64_t MARKED_NS = 1'000'000'000;

bool is_unknown(const Track& track)
{
    return track.backend == CaptureBackend::IMPORTED && !track.film && !track.segments.empty();
}

struct Resized {
    std::string track_id;
    Frame before;
    Frame after;
};

bool is_same(const NormRect& a, const NormRect& b)
{
    return std::abs(a.x - b.x) + std::abs(a.y - b.y) + std::abs(a.w - b.w) + std::abs(a.h - b.h) < 1e-6;
}

// Says whether the piece shows such a film.
bool frame_anew(EditDecisionList& edl, const std::vector<Resized>& films)
{
    const Frame frame = {edl.width, edl.height};
    bool is_shown = false;
    for (EdlTrack& track : edl.tracks)
        for (EdlItem& item : track.items)
            if (auto* media = std::get_if<MediaItem>(&item.kind); media && track.kind != EdlTrackKind::AUDIO)
                for (const Resized& film : films)
                    if (media->track_id == film.track_id) {
                        is_shown = true;
                        if (media->placement &&
                            is_same(*media->placement, timeline::whole_in(frame, film.before)))
                            media->placement = timeline::whole_in(frame, film.after);
                    }
    return is_shown;
}

void want_review(EditDecisionList& edl)
{
    for (EdlTrack& track : edl.tracks)
        for (EdlItem& item : track.items) {
            if (auto* mask = std::get_if<MaskItem>(&item.kind))
                mask->needs_manual_review = true;
            else if (auto* zoom = std::get_if<ZoomItem>(&item.kind))
                zoom->needs_manual_review = true;
            else if (auto* region = std::get_if<RegionHighlightItem>(&item.kind))
                region->needs_manual_review = true;
        }
    // It tells why, and what is signed is no longer what was signed.
    timeline::add_item(timeline::track_of(edl, EdlTrackKind::MARKERS),
                       timeline::new_item({0, std::min(MARKED_NS, edl.duration_ns)},
                                          MarkerItem{"La película se veía mal encuadrada: revisa el encuadre "
                                                     "y las máscaras"}));
}

}

void look_at_films(AppContext& context, const std::string& session_id)
{
    const auto session = store::get<RecordingSession>(context, session_id);
    std::map<std::string, Track> seen;
    for (const Track& track : session.tracks) {
        if (!is_unknown(track))
            continue;
        const auto file = sessions::file_in_session(session, track, track.segments.front().file);
        // Its disk may come back.
        std::error_code unreachable;
        if (!std::filesystem::exists(file, unreachable))
            continue;
        Track looked_at = track;
        sessions::take_form(looked_at, probe_file(context.folders.authorize_path(file), context.closing));
        seen.emplace(track.id, std::move(looked_at));
    }
    if (seen.empty())
        return;
    context.database.write([&](Transaction& transaction) {
        std::vector<Resized> resized;
        bool has_new_look = false;
        store::update<RecordingSession>(context, transaction, session_id, [&](RecordingSession& stored) {
            for (Track& track : stored.tracks) {
                const auto found = seen.find(track.id);
                if (found == seen.end() || !is_unknown(track))
                    continue;
                const Track& film = found->second;
                const Frame before = {track.width.value_or(0), track.height.value_or(0)};
                const Frame after = {film.width.value_or(0), film.height.value_or(0)};
                if (sessions::has_picture(track) &&
                    (before.width != after.width || before.height != after.height))
                    resized.push_back({track.id, before, after});
                // Its light copy stood upright already.
                const bool was_turned = before.width == after.height && before.height == after.width;
                has_new_look |= sessions::has_many_colors(film) || (!resized.empty() && !was_turned);
                track.width = film.width;
                track.height = film.height;
                track.film = film.film;
            }
        });
        if (has_new_look)
            clear_state<Derivatives>(transaction, session_id);
        if (resized.empty())
            return;
        // Also those in the trash, which may come back approved.
        for (const std::string& text :
             transaction.query<std::string>("SELECT data FROM edls WHERE session_id = ?", session_id)) {
            auto edl = from_json<EditDecisionList>(text);
            if (!frame_anew(edl, resized))
                continue;
            want_review(edl);
            store_list(context, transaction, std::move(edl), "La película, derecha y entera");
        }
    });
}

void look_at_all_films(AppContext& context)
{
    for (const std::string& id : context.database.query<std::string>(
             fmt::format("SELECT id FROM recording_sessions WHERE data LIKE '%\"backend\":\"IMPORTED\"%' AND "
                         "data NOT LIKE '%\"film\":%' AND {}",
                         store::shown<RecordingSession>())))
        try {
            if (context.closing.stop_requested())
                return;
            look_at_films(context, id);
        } catch (const std::exception& failure) {
            // One damaged film must not leave the others as they are.
            spdlog::warn("no se pudo mirar cómo es una película importada: {}", to_app_error(failure).text());
        }
}

}
