/*
 * Finds out whether a recording can work as wanted, and makes it ready if so.
 * Recorder::prepare_now() clears away an earlier session, then lets Preparation look at the tools,
 * devices and disk; each look adds checks to the report and may add to the plan. An error there
 * ends it before anything but the folder exists. Otherwise the folder is filled, the plan
 * installed for preview, and check_devices() waits for real signals. The live session is touched
 * just inside run(), while the slow looks and the waiting happen outside it.
 */
#include "capture/preparation.h"

#include "capture/recorder.h"
#include "core/error.h"
#include "core/id.h"
#include "core/process/ffmpeg.h"
#include "core/process/tools.h"
#include "core/text.h"
#include "core/version.h"
#include "domain/projects.h"
#include "domain/sessions/journal.h"
#include "domain/sessions/session_folder.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

namespace vellamor::capture
{

namespace
{

using namespace std::chrono_literals;

constexpr std::uint32_t USUAL_SEGMENT_MS = 2000;
constexpr std::uint32_t USUAL_VIDEO_KBPS = 8000;
// 48'000 samples of 3 bytes for 2 channels over 60 s: 17'280'000 bytes.
constexpr std::int64_t SOUND_BYTES_PER_MINUTE = 48'000 * 3 * 2 * 60;
// Below this there is an error, below ENOUGH_MINUTES a warning.
constexpr double FEWEST_MINUTES = 2;
constexpr double ENOUGH_MINUTES = 35;
constexpr double MOST_MINUTES = 9999;
// The messages in check_devices() name these 6 seconds in words, so both must change together.
constexpr auto PATIENCE_WITH_DEVICES = 6s;
constexpr auto BETWEEN_LOOKS = 150ms;
// Some microphones begin with nothing.
constexpr auto PATIENCE_WITH_SILENCE = 1500ms;

// The id and label go into the checks; the devices tell in which lists of an adapter to search for
// the one that was chosen.
struct KindTexts {
    std::string_view id;
    std::string_view label;
    std::vector<DeviceKind> devices;
};

KindTexts texts_of(TrackKind kind)
{
    // Both kinds of sound track look through both lists, so a microphone track may also name an
    // output.
    const std::vector<DeviceKind> sound = {DeviceKind::MICROPHONE, DeviceKind::AUDIO_OUTPUT};
    switch (kind) {
    case TrackKind::CAMERA:
        return {"camera", "Cámara", {DeviceKind::CAMERA}};
    case TrackKind::SCREEN:
        return {"screen", "Pantalla", {DeviceKind::SCREEN, DeviceKind::WINDOW}};
    case TrackKind::MICROPHONE:
        return {"microphone", "Micrófono", sound};
    case TrackKind::SYSTEM_AUDIO:
        return {"system-audio", "Audio del sistema", sound};
    case TrackKind::CLICKS:
        break;
    }
    return {"clicks", "Clics", sound};
}

// Collects what is found on the way, and makes of it what is to be recorded.
class Preparation
{
public:
    Preparation(AppContext& context, const Adapters& adapters, RecordingConfig& config)
        : context(context), adapters(adapters), config(config)
    {
        // Set first, because each track copies the id of its session.
        plan.session.id = new_id();
        plan.session.title = config.title;
        plan.session.segment_ms = config.segment_ms;
        plan.session.state = SessionState::PREFLIGHT;
        plan.session.app_version = APP_VERSION;
        plan.session.platform = "linux/n/a";
        // From MiB to bytes. The cap of 2^30 MiB keeps the shifted number at 2^50 at most, well
        // within 64 bits. 500 MiB become 524'288'000 bytes.
        plan.reserved_bytes =
            static_cast<std::int64_t>(std::min<std::uint64_t>(config.min_free_disk_mib, 1 << 30)) << 20;
    }

    PreflightReport report;
    LiveSession::Plan plan;

    // Warnings don't count, so a recording with them goes on.
    bool has_errors() const
    {
        return std::ranges::find(report.checks, CheckOutcome::ERROR, &PreflightCheck::outcome) !=
               report.checks.end();
    }

    void look_at_ffmpeg();
    void look_at_tracks();
    void look_at_sound();
    void look_at_adapters();
    void look_at_screen();
    void look_at_destination();
    void write_folder() const;
    void give_up();

private:
    void check(std::string_view id, std::string_view label, CheckOutcome outcome, std::string message,
               std::optional<std::string> recovery = {})
    {
        report.checks.push_back(
            {std::string(id), std::string(label), outcome, std::move(message), std::move(recovery)});
    }

    void add_track(const TrackRequest& request);
    std::filesystem::path choose_folder();
    void look_at_disk();

    AppContext& context;
    const Adapters& adapters;
    RecordingConfig& config;
    std::filesystem::path folder;
};

void Preparation::look_at_ffmpeg()
{
    // On a busy computer it may not answer in time, which says nothing about what is installed.
    constexpr const char* NO_ANSWER = "FFmpeg está en este equipo, pero no ha respondido a tiempo.";
    constexpr const char* ASK_AGAIN =
        "El equipo puede estar muy ocupado: cierra otros programas y vuelve a comprobar. Si sigue igual, "
        "instala FFmpeg otra vez.";

    // Without a version there are two cases: the program is found but gave no answer, or it isn't
    // there. They need different advice, so find_tool() tells them apart.
    const auto version = ffmpeg_version();
    if (!version && find_tool("ffmpeg"))
        return check("ffmpeg", "Motor de captura", CheckOutcome::ERROR, NO_ANSWER, ASK_AGAIN);
    if (!version)
        return check("ffmpeg", "Motor de captura", CheckOutcome::ERROR,
                     "No se ha encontrado FFmpeg en este equipo.",
                     "Instala FFmpeg (versión 5 o posterior) y vuelve a comprobar.");
    check("ffmpeg", "Motor de captura", CheckOutcome::OK, "FFmpeg está listo para grabar.");
    plan.has_old_vsync = has_old_vsync(*version);
    // The encoder is needed for pictures alone; a recording of sound isn't held up by an FFmpeg
    // without libx264.
    if (std::ranges::none_of(config.tracks, is_picture, &TrackRequest::kind))
        return;
    const auto encoders = ffmpeg_encoders();
    if (!encoders)
        check("encoder", "Codificador de vídeo", CheckOutcome::ERROR, NO_ANSWER, ASK_AGAIN);
    else if (std::ranges::find(*encoders, "libx264") == encoders->end())
        check("encoder", "Codificador de vídeo", CheckOutcome::ERROR,
              "La instalación de FFmpeg no incluye libx264, necesario para grabar el vídeo original.",
              "Instala una compilación completa de FFmpeg.");
}

void Preparation::look_at_tracks()
{
    // The predicate does the work: it adds the track to the plan and tells whether to drop the
    // request. A refused device is dropped, so that later looks don't see it. After another
    // failure the request stays, which does no harm, as its error ends the preparation.
    std::erase_if(config.tracks, [&](const TrackRequest& request) {
        const KindTexts texts = texts_of(request.kind);
        try {
            add_track(request);
        } catch (const DeviceRefused& refusal) {
            const bool is_only_one = config.tracks.size() == 1;
            check(texts.id, texts.label, is_only_one ? CheckOutcome::ERROR : CheckOutcome::WARNING,
                  refusal.message + (is_only_one ? "" : " Se grabará todo lo demás."), refusal.recovery);
            return true;
        } catch (const AppError& failure) {
            check(texts.id, texts.label, CheckOutcome::ERROR, failure.message, failure.recovery);
        }
        return false;
    });
}

void Preparation::look_at_sound()
{
    // Comes after look_at_tracks(), so it also warns when the wanted microphone was refused there.
    if (std::ranges::none_of(config.tracks, is_sound, &TrackRequest::kind))
        check("sound", "Sonido", CheckOutcome::WARNING, "Se grabará sin sonido.",
              "Si vas a hablar, elige un micrófono y vuelve a comprobar.");
}

void Preparation::add_track(const TrackRequest& request)
{
    // Both calls can throw, and they come before anything is added to the plan, so a refused track
    // leaves no trace in it.
    const DeviceAdapter& adapter = adapter_for(adapters, request.device_id);
    const DeviceInput input = adapter.input(request);
    const KindTexts texts = texts_of(request.kind);
    std::optional<CaptureDevice> device;
    for (const DeviceKind kind : texts.devices) {
        // Once the device is found, the other lists are no longer asked for. If it is in none of
        // them, the track goes on with the device id as its label.
        const auto devices = device ? std::vector<CaptureDevice>() : adapter.devices(kind);
        if (const auto found = std::ranges::find(devices, request.device_id, &CaptureDevice::id);
            found != devices.end())
            device = *found;
    }
    Track track = {.id = new_id(),
                   .session_id = plan.session.id,
                   .kind = request.kind,
                   .backend = adapter.backend(),
                   .device_id = request.device_id,
                   .device_label = device ? device->label : request.device_id,
                   .dir = std::string(sessions::track_folder(request.kind)),
                   .codec = is_picture(request.kind) ? "h264" : "pcm_s24le",
                   .container = "matroska",
                   .clock_source = input.clock_source,
                   .health = TrackHealth::OK,
                   .synthetic = input.synthetic};
    // The plan has a rate for each track, 30 unless a mode was chosen, but the stored track
    // carries it just for pictures. Sound carries a sample rate instead.
    const double fps = request.video_mode ? request.video_mode->fps : 30;
    if (request.video_mode) {
        track.width = request.video_mode->width;
        track.height = request.video_mode->height;
    }
    if (is_picture(request.kind))
        track.fps = fps;
    else
        track.sample_rate = 48'000;
    plan.tracks.push_back({.track_id = track.id,
                           .kind = track.kind,
                           .input = input.arguments,
                           .fps = fps,
                           .source = input.source,
                           .learns_delay = input.learns_delay,
                           .label = track.device_label,
                           .fitting = input.fitting});
    // Moved away only now, since the plan above still takes its id, kind and label from it.
    plan.session.tracks.push_back(std::move(track));
    if (device && device->latency_uncalibrated)
        check("latency", texts.label, CheckOutcome::WARNING,
              "Este dispositivo (Bluetooth) hace que la voz llegue tarde, y ese retraso no se puede corregir "
              "solo.",
              "Para una sincronía fiable entre voz e imagen usa un micrófono por cable o USB.");
}

void Preparation::look_at_adapters()
{
    // An adapter is asked for its checks if one of the remaining tracks uses it, so nobody is
    // bothered with troubles of devices he didn't choose.
    for (const auto& adapter : adapters)
        if (std::ranges::any_of(config.tracks,
                                [&](const TrackRequest& track) { return adapter->owns(track.device_id); }))
            std::ranges::move(adapter->checks(), std::back_inserter(report.checks));
}

void Preparation::look_at_screen()
{
    // A track holds the screen or a window under the same kind, so both get these checks. They are
    // at most warnings: missing clicks don't prevent a recording.
    const auto screen = std::ranges::find(config.tracks, TrackKind::SCREEN, &TrackRequest::kind);
    if (screen == config.tracks.end())
        return;
    const bool is_synthetic = screen->device_id.starts_with("synthetic:");
    if (config.record_clicks && is_synthetic)
        check("clicks", "Clics del ratón", CheckOutcome::NOT_APPLICABLE,
              "Con la pantalla sintética no hay clics que registrar.");
    else if (config.record_clicks)
        check("clicks", "Clics del ratón", CheckOutcome::WARNING,
              "En este equipo no se puede registrar dónde haces clic: se grabará sin ello.",
              "En Montaje no habrá zoom automático para esta sesión; podrás añadirlo a mano.");
    if (!is_synthetic)
        check("screen-privacy", "Contenido de la pantalla", CheckOutcome::WARNING,
              "Todo lo que se vea en la zona elegida quedará grabado. Cierra historias clínicas, correo y "
              "notificaciones antes de empezar.",
              "Podrás difuminar zonas en Montaje, pero la revisión final de privacidad es tuya.");
}

std::filesystem::path Preparation::choose_folder()
{
    const Project project = config.project_id ? projects::get(context.database, *config.project_id)
                                              : projects::default_project(context);
    plan.session.project_id = project.id;
    // The folder of the project matters just when no destination was chosen. With one, a project
    // whose disk is unplugged doesn't stop the recording, though the session still belongs to it.
    const bool is_chosen = !text::trim(config.destination_dir.value_or("")).empty();
    if (!is_chosen && !projects::is_own_folder(project.id, project.root_dir))
        throw AppError(ErrorCode::NOT_FOUND, "No se encuentra la carpeta del proyecto.")
            .with_detail(project.root_dir)
            .with_recovery("Devuélvela a su sitio, conecta el disco en el que está o elige otra carpeta para "
                           "esta grabación.");
    // A destination from outside has to pass authorize_path(); otherwise the recording goes below
    // the project's own folder.
    const std::filesystem::path base = is_chosen ? context.folders.authorize_path(*config.destination_dir)
                                                 : std::filesystem::path(project.root_dir) / "originales";
    return base /
           sessions::folder_name(config.title, plan.session.id,
                                 std::chrono::floor<std::chrono::seconds>(std::chrono::system_clock::now()));
}

void Preparation::look_at_destination()
{
    constexpr std::string_view LABEL = "Carpeta de destino";
    try {
        // If this throws, the folder stays empty, and give_up() then has nothing to remove. These
        // failures bring their own advice, while those of creating the folder below all get the
        // same one.
        folder = choose_folder();
    } catch (const std::exception& problem) {
        const AppError failure = to_app_error(problem);
        return check("destination", LABEL, CheckOutcome::ERROR, failure.message, failure.recovery);
    }
    try {
        // Must exist before look_at_disk(), as the free space is asked for by this path.
        std::filesystem::create_directories(folder);
    } catch (const std::exception& failure) {
        return check("destination", LABEL, CheckOutcome::ERROR, to_app_error(failure).message,
                     "Elige una carpeta en la que puedas escribir.");
    }
    plan.session.root_dir = folder;
    look_at_disk();
}

// As the page shows it while recording.
std::string shown_time(double minutes)
{
    // Cuts off parts of a minute, so it never promises more than there is: 129.4 gives "2 h 9
    // min".
    const auto whole = static_cast<int>(minutes);
    return whole < 60 ? fmt::format("{} min", whole) : fmt::format("{} h {} min", whole / 60, whole % 60);
}

void Preparation::look_at_disk()
{
    constexpr std::string_view LABEL = "Espacio en disco";
    DiskWatch disk;
    disk.measure(folder);
    report.disk_free_bytes = disk.free_bytes;
    // Space that couldn't be measured is -1 and counts as none, which leads to the error below.
    const auto usable = static_cast<double>(std::max<std::int64_t>(disk.free_bytes - plan.reserved_bytes, 0));
    const auto per_minute = static_cast<double>(report.estimated_bytes_per_minute);
    // A camera at the usual rate with a microphone takes 60'000'000 + 17'280'000 bytes a minute,
    // so 10'000'000'000 usable bytes last about 129 minutes. Without a rate there is nothing to
    // divide by, and MOST_MINUTES stands in.
    const double minutes = per_minute > 0 ? usable / per_minute : MOST_MINUTES;
    report.estimated_minutes_available = minutes;
    const std::string size = fmt::format("{:.0f} MB por minuto", per_minute / (1 << 20));
    if (minutes < FEWEST_MINUTES)
        check("disk", LABEL, CheckOutcome::ERROR,
              fmt::format("No hay espacio suficiente en el destino: caben unos {} (≈ {}), contando con {} MB "
                          "que quedan siempre libres.",
                          shown_time(minutes), size, plan.reserved_bytes >> 20),
              "Libera espacio o elige otra carpeta de destino.");
    else if (minutes < ENOUGH_MINUTES)
        check("disk", LABEL, CheckOutcome::WARNING,
              fmt::format("Espacio justo: caben unos {} (≈ {}). Una sesión de 30 min podría no entrar.",
                          shown_time(minutes), size),
              "Libera espacio o elige otro destino antes de una sesión larga. Si el espacio se agota, la "
              "grabación se detiene de forma segura.");
    else
        check("disk", LABEL, CheckOutcome::OK,
              fmt::format("Caben unos {} de grabación (≈ {}).", shown_time(std::min(minutes, MOST_MINUTES)),
                          size));
}

void Preparation::write_folder() const
{
    // The folders come first, then the journal and the manifest. The session must have its
    // started_at by now, because the header of the journal takes it over.
    std::filesystem::create_directories(folder / sessions::WORK_FOLDER);
    for (const Track& track : plan.session.tracks)
        std::filesystem::create_directories(folder / track.dir);
    sessions::append_journal(
        folder, JournalHeader{.session_id = plan.session.id, .created_at = plan.session.started_at});
    sessions::save_manifest(plan.session);
}

void Preparation::give_up()
{
    // Removes the folder only if it is empty, and ignores the failure otherwise. So files that
    // were in it already are kept, and so are the folders above it.
    std::error_code ignored;
    if (!folder.empty())
        std::filesystem::remove(folder, ignored);
}

RecordingConfig checked(RecordingConfig config)
{
    // 0 means the usual length. Others are brought into the range: 500 becomes 1000, and 60'000
    // becomes 10'000.
    config.segment_ms =
        std::clamp(config.segment_ms == 0 ? USUAL_SEGMENT_MS : config.segment_ms, 1000U, 10'000U);
    config.title = text::trim(config.title);
    if (config.title.empty())
        config.title = "Sesión sin título";
    if (config.tracks.empty())
        throw AppError::invalid_input("Elige al menos una cámara, un micrófono o una pantalla.");
    // The folder of a track follows from its kind alone, so two of one kind would share it.
    for (const TrackKind kind :
         {TrackKind::CAMERA, TrackKind::MICROPHONE, TrackKind::SCREEN, TrackKind::SYSTEM_AUDIO})
        if (std::ranges::count(config.tracks, kind, &TrackRequest::kind) > 1)
            throw AppError::invalid_input("Solo se admite una pista de cada tipo por sesión.");
    return config;
}

std::int64_t bytes_per_minute(const RecordingConfig& config)
{
    // One kbps is 1000 bits a second, thus 125 bytes a second and 7500 a minute. A screen is
    // reckoned at 4500, three fifths of that, for the same setting.
    const std::int64_t kbps = config.video_kbps_estimate == 0 ? USUAL_VIDEO_KBPS : config.video_kbps_estimate;
    std::int64_t bytes = 0;
    for (const TrackRequest& track : config.tracks) {
        if (track.kind == TrackKind::CAMERA)
            bytes += kbps * 7500;
        else if (track.kind == TrackKind::SCREEN)
            bytes += kbps * 4500;
        else if (is_sound(track.kind))
            bytes += SOUND_BYTES_PER_MINUTE;
    }
    return bytes;
}

}

PreflightReport Recorder::prepare(const RecordingConfig& config)
{
    return run_on(preparing, [&] { return prepare_now(config); });
}

void Recorder::make_room()
{
    run([this] {
        // Checked before anything is changed, so a recording that is going on stays untouched when
        // this throws. A session that merely waits for its start is cancelled, and one that is
        // over is just let go.
        if (live && live->is_recording())
            throw AppError::conflict("Ya hay una grabación en curso.")
                .with_recovery("Detén la grabación actual antes de preparar otra.");
        if (live && live->is_prepared())
            live->cancel();
        live.reset();
    });
}

PreflightReport Recorder::prepare_now(RecordingConfig wanted)
{
    make_room();
    // Works on its own copy, which look_at_tracks() may shorten.
    RecordingConfig config = checked(std::move(wanted));
    Preparation preparation(context, *adapters, config);
    PreflightReport& report = preparation.report;
    // Needed before look_at_destination(), whose look at the disk divides by it.
    report.estimated_bytes_per_minute = bytes_per_minute(config);
    preparation.look_at_ffmpeg();
    // Comes before the looks at sound, adapters and screen, which go by the tracks that are left.
    preparation.look_at_tracks();
    preparation.look_at_sound();
    preparation.look_at_adapters();
    preparation.look_at_screen();
    preparation.look_at_destination();
    // Up to here nothing but the folder itself was made, so give_up() is enough.
    if (preparation.has_errors()) {
        preparation.give_up();
        return report;
    }
    // Has to be set before write_folder(), which writes it down, and before the plan is installed.
    preparation.plan.session.started_at = now_rfc3339();
    preparation.write_folder();
    run([&] { install(preparation.plan); });
    check_devices(report, config);
    return report;
}

bool Recorder::is_silent()
{
    const Deadline until = std::chrono::steady_clock::now() + PATIENCE_WITH_SILENCE;
    // One look at which something is heard ends this with false; for true, the silence must last
    // through all of the 1.5 s. The session is asked for anew at each look, and no reference to it
    // is kept while sleeping.
    while (run([&] { return prepared_session().has_silent_microphone(); })) {
        if (std::chrono::steady_clock::now() >= until)
            return true;
        sleep_until(std::chrono::steady_clock::now() + BETWEEN_LOOKS, closing.get_token());
    }
    return false;
}

// The devices must give picture and sound before anybody stands in front of them.
void Recorder::check_devices(PreflightReport& report, const RecordingConfig& config)
{
    // A copy of what the session shows at one moment, so that the messages can be made outside
    // run().
    struct Signs {
        std::optional<CaptureFailure> failure;
        bool has_picture = false;
        bool has_sound = false;
    };

    const bool wants_picture = std::ranges::any_of(config.tracks, is_picture, &TrackRequest::kind);
    const bool wants_sound = std::ranges::any_of(config.tracks, is_sound, &TrackRequest::kind);
    // Begins as an error, and just the branch in which all devices answer changes that.
    PreflightCheck check = {
        .id = "devices", .label = "Apertura de dispositivos", .outcome = CheckOutcome::ERROR};
    const Deadline until = std::chrono::steady_clock::now() + PATIENCE_WITH_DEVICES;
    // The message ends the loop, so each branch that settles the matter has to set it. A failure
    // goes before signs of life, and both go before the time limit, so devices that answer at the
    // last look still count.
    while (check.message.empty()) {
        sleep_until(std::chrono::steady_clock::now() + BETWEEN_LOOKS, closing.get_token());
        const Signs signs = run([&] {
            const LiveSession& session = prepared_session();
            return Signs{session.preview_failure(), session.has_pictures(), session.has_sound()};
        });
        if (signs.failure) {
            check.message = signs.failure->message;
            check.recovery = signs.failure->recovery;
        } else if (signs.has_picture && signs.has_sound) {
            check.outcome = CheckOutcome::OK;
            check.message = fmt::format("Los dispositivos responden: hay {}.",
                                        !wants_sound     ? "imagen"
                                        : !wants_picture ? "señal de audio"
                                                         : "imagen y señal de audio");
        } else if (std::chrono::steady_clock::now() >= until) {
            // When picture and sound are both missing, the picture is named.
            check.message = signs.has_picture
                                ? "El micrófono no ha entregado señal en 6 segundos."
                                : "La cámara o la pantalla no han entregado imagen en 6 segundos.";
            check.recovery =
                "Comprueba que el dispositivo no esté en uso por otra aplicación y vuelve a comprobar.";
        }
    }
    // Worked out before the check is moved into the report. Silence is looked for just when the
    // devices answer, so a failed check doesn't wait any longer for it.
    report.ready = check.outcome == CheckOutcome::OK;
    const bool has_silence = report.ready && is_silent();
    if (has_silence)
        check.message = "Los dispositivos responden, pero el micrófono no oye nada.";
    // Silence leaves this check at OK and the session ready, and adds a warning of its own: the
    // user may have muted the microphone on purpose or can still switch it on.
    report.checks.push_back(std::move(check));
    if (has_silence)
        report.checks.push_back(
            {.id = "silence",
             .label = "Micrófono",
             .outcome = CheckOutcome::WARNING,
             .message = "El micrófono responde, pero está en completo silencio.",
             .recovery = "Mira si está silenciado en el propio micrófono o en los ajustes de sonido del "
                         "equipo, di algo y comprueba que el nivel se mueve."});
    // The report copies the session after set_ready(), so it shows it as it is from then on. In
    // the other case the folder has been filled already, and give_up() could no longer remove it,
    // so the session is cancelled; it is let go in the same run(), and no later call finds it.
    run([&] {
        LiveSession& session = prepared_session();
        if (report.ready) {
            session.set_ready();
            report.session = session.session();
            report.preview_streams = preview_streams(session.session());
        } else {
            session.cancel();
            live.reset();
        }
    });
}

}
