#include "media/assistant/screen_map.h"

#include "core/store/store.h"
#include "domain/sessions/click_log.h"
#include "domain/time_ranges.h"
#include "domain/timeline/reading.h"
#include "domain/wording.h"
#include "media/assistant/screen_reading.h"
#include "media/assistant/screen_samples.h"
#include "media/edls/storage.h"
#include "media/sessions/turns.h"

#include <spdlog/spdlog.h>

#include <deque>
#include <future>
#include <numeric>

namespace vellamor::media
{

namespace
{

// In the time of the recording.
std::vector<TimeRange> shown_ranges(const EditDecisionList& edl)
{
    std::vector<TimeRange> shown;
    for (const auto& [track, item, media] : timeline::items<MediaItem>(edl, timeline::Hidden::INCLUDED))
        if (track.kind == EdlTrackKind::SCREEN)
            shown.push_back(media.source);
    return ranges::merge(std::move(shown));
}

std::vector<ScreenClick> clicks_in(const std::vector<TimeRange>& shown, const std::vector<ClickEvent>& clicks,
                                   const Track& screen)
{
    constexpr std::size_t MOST = 60;
    const double width = std::max(screen.width.value_or(1920), 1U);
    const double height = std::max(screen.height.value_or(1080), 1U);
    std::vector<ScreenClick> found;
    for (const ClickEvent& click : clicks) {
        const double x = click.x_physical / width;
        const double y = click.y_physical / height;
        const bool is_on_screen = 0 <= x && x <= 1 && 0 <= y && y <= 1;
        if (is_on_screen && found.size() < MOST && std::ranges::any_of(shown, [&](const TimeRange& range) {
                return ranges::contains(range, click.at_ns);
            }))
            found.push_back({fmt::format("c{}", found.size() + 1), click.at_ns, x, y});
    }
    return found;
}

// What has been read of a recorded screen, and where.
struct ReadScreen {
    std::string session_id;
    std::vector<TimeRange> shown;
    std::vector<ReadFrame> frames;
    std::size_t failed = 0;
};

std::int64_t length(const std::vector<TimeRange>& shown)
{
    return std::transform_reduce(shown.begin(), shown.end(), std::int64_t{0}, std::plus(), ranges::length);
}

// Whoever goes on cutting needs no new reading, as long as enough is left of the old one.
bool is_enough(const ReadScreen& read, const std::string& session_id, const std::vector<TimeRange>& shown)
{
    const auto was_shown = [&](const TimeRange& range) {
        return std::ranges::any_of(read.shown, [&](const TimeRange& whole) {
            return whole.start_ns <= range.start_ns && range.end_ns <= whole.end_ns;
        });
    };
    return read.session_id == session_id && std::ranges::all_of(shown, was_shown) &&
           2 * length(shown) >= length(read.shown);
}

class Screens
{
public:
    ScreenMap map_of(AppContext& context, const EditDecisionList& edl)
    {
        const auto shown = shown_ranges(edl);
        if (shown.empty())
            return {};
        const SessionMedia media = open_session_media(context, edl.session_id);
        const Track* screen = screen_track(media.session);
        if (!screen)
            return {};
        ScreenMap map = {.clicks = clicks_in(shown, sessions::read_clicks(context, media.session), *screen)};
        const auto reader = context.services.find<ScreenTextReader>();
        if (!reader) {
            map.note = "En este equipo no se puede leer el texto de la pantalla: en ella el asistente solo "
                       "conoce los clics.";
            return map;
        }
        if (context.recording_active) {
            map.note = "Mientras se graba no se lee la pantalla: en ella el asistente solo conoce los clics.";
            return map;
        }
        const ReadScreen read =
            reader->is_available() ? read_once(context, media, shown, map.clicks, *reader) : ReadScreen();
        map.elements = merge_elements(read.frames, shown);
        map.frames_read = static_cast<std::uint32_t>(read.frames.size());
        map.available = !read.frames.empty();
        if (!map.available)
            map.note = "No se ha podido leer el texto de la pantalla (¿falta Tesseract?): en la pantalla el "
                       "asistente solo conoce los clics.";
        else if (read.failed > 0)
            map.note = wording::count(read.failed, "imagen de la pantalla no se ha podido leer.",
                                      "imágenes de la pantalla no se han podido leer.");
        return map;
    }

private:
    ReadScreen read_once(AppContext& context, const SessionMedia& media, const std::vector<TimeRange>& shown,
                         const std::vector<ScreenClick>& clicks, ScreenTextReader& reader)
    {
        const std::string& session_id = media.session.id;
        // Who asks for the same screen meanwhile finds it read.
        const Turns::Turn turn(turns, session_id, context.closing);
        if (auto known = find(session_id, shown))
            return *std::move(known);
        ScreenReading reading(context, media, context.closing);
        auto changes = std::async(std::launch::async, [&] { return reading.changes(joined(shown)); });
        reading.begin(click_times(shown, clicks), reader);
        const auto times = sample_times(shown, clicks, changes.get());
        reading.begin(times, reader);
        ReadScreen read = {session_id, shown, reading.frames()};
        read.failed = times.size() - read.frames.size();
        if (!read.frames.empty())
            keep(read);
        return read;
    }

    std::optional<ReadScreen> find(const std::string& session_id, const std::vector<TimeRange>& shown)
    {
        const std::lock_guard lock(mutex);
        const auto found = std::ranges::find_if(
            known, [&](const ReadScreen& read) { return is_enough(read, session_id, shown); });
        return found == known.end() ? std::nullopt : std::optional(*found);
    }

    void keep(const ReadScreen& read)
    {
        constexpr std::size_t MOST = 16;
        const std::lock_guard lock(mutex);
        known.push_front(read);
        if (known.size() > MOST)
            known.pop_back();
    }

    Turns turns;
    std::mutex mutex;
    // The last one first.
    std::deque<ReadScreen> known;
};

}

ScreenMap screen_map(AppContext& context, const EditDecisionList& edl)
{
    try {
        return context.services.find<Screens>()->map_of(context, edl);
    } catch (const AppError& failure) {
        if (failure.code == ErrorCode::CANCELLED)
            throw;
        spdlog::warn("no se pudo leer el mapa de pantalla: {}", failure.what());
        return {.note = "No se ha podido leer el texto de la pantalla en este equipo."};
    }
}

void remember_screens(AppContext& context)
{
    context.services.provide(std::make_shared<Screens>());
}

}
