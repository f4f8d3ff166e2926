#include "media/sessions/session_card.h"

#include "core/error.h"
#include "core/id.h"
#include "core/process/ffmpeg.h"
#include "core/store/store.h"
#include "core/text.h"
#include "domain/sessions/film_form.h"
#include "domain/sessions/session_folder.h"
#include "domain/sessions/timeline.h"
#include "media/sessions/session_media.h"
#include "media/sessions/session_state.h"

#include <spdlog/spdlog.h>

namespace vellamor::media
{

namespace
{

std::optional<std::string> middle_thumbnail(AppContext& context, const std::string& session_id)
{
    const auto copies = stored_state<Derivatives>(context.database, session_id);
    if (!copies || copies->thumbs.empty() || copies->thumbs.front().count == 0)
        return std::nullopt;
    const ThumbsRef& thumbs = copies->thumbs.front();
    const auto file = std::filesystem::path(thumbs.dir) / fmt::format("m_{:05}.jpg", thumbs.count / 2 + 1);
    std::error_code ignored;
    return std::filesystem::exists(file, ignored) ? std::optional(file.string()) : std::nullopt;
}

}

std::optional<std::string> session_picture(AppContext& context, const std::string& session_id)
{
    if (auto known = middle_thumbnail(context, session_id))
        return known;
    const SessionMedia media = open_session_media(context, session_id);
    const auto& tracks = media.session.tracks;
    const auto filmed = std::ranges::find_if(
        tracks, [](const Track& track) { return sessions::has_picture(track) && !track.segments.empty(); });
    if (filmed == tracks.end())
        return std::nullopt;
    const auto picture = media.derivados_dir / "portada.jpg";
    std::error_code ignored;
    if (std::filesystem::exists(picture, ignored))
        return picture;
    try {
        const Segment& middle = filmed->segments[filmed->segments.size() / 2];
        const auto file =
            context.folders.authorize_path(sessions::file_in_session(media.session, *filmed, middle.file));
        std::filesystem::create_directories(media.derivados_dir);
        // Several windows may ask at once.
        const auto made = media.derivados_dir / fmt::format("portada-{}.jpg", new_id());
        auto arguments = file_input_args(file);
        arguments.insert(arguments.end(), {"-frames:v", "1", "-vf",
                                           fmt::format("{},scale=-2:180:{}",
                                                       sessions::shown_picture(*filmed, 180), JPEG_COLORS),
                                           "-f", "image2", "-update", "1", made});
        run_ffmpeg({.arguments = std::move(arguments)});
        std::filesystem::rename(made, picture);
        return picture;
    } catch (const std::exception& failure) {
        spdlog::warn("no se pudo hacer la imagen de una grabación: {}", to_app_error(failure).text());
        return std::nullopt;
    }
}

RecordingSession rename_session(AppContext& context, const SessionRenameArgs& args)
{
    const std::string title(text::trim(args.title));
    if (title.empty())
        throw AppError::invalid_input("La grabación necesita un nombre.");
    const auto renamed =
        store::update<RecordingSession>(context, args.session_id, [&](RecordingSession& session) {
            if (session.state != SessionState::READY_TO_EDIT)
                throw AppError::conflict("Esta grabación aún no ha terminado.")
                    .with_recovery("Ponle otro nombre cuando esté lista para montar.");
            session.title = title;
        });
    try {
        if (std::filesystem::is_directory(renamed.root_dir))
            sessions::save_manifest(renamed);
    } catch (const std::exception& failure) {
        spdlog::warn("no se pudo escribir el manifiesto de sesión: {}", to_app_error(failure).text());
    }
    return renamed;
}

}
