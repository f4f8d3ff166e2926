/*
 * Keeps one track going through a chain of processes. watch() is called again and again: it
 * follows the source, replaces a process that has ended, retries once retry_at has come, and then
 * settles picture rate, silence and health in that order. last_data is the measure of silence from
 * which gaps, health and loss are judged. What a run has counted moves into earlier_frames and
 * earlier_missing when it ends, so the totals outlive each process.
 */
#include "capture/track_recorder.h"

#include "core/error.h"

#include <fmt/format.h>
#include <spdlog/spdlog.h>

#include <algorithm>
#include <cmath>

namespace vellamor::capture
{

namespace
{

using namespace std::chrono_literals;

// Silence that opens a gap. MOMENT, which closes one, is much shorter, so a pause between 400 ms
// and 2.5 s neither opens nor closes anything.
constexpr auto LONGEST_SILENCE = 2500ms;
// Used twice: as the wait before the next attempt, and as the age an attempt must have before its
// failure is answered at once.
constexpr auto BETWEEN_ATTEMPTS = 2s;
constexpr std::chrono::milliseconds PATIENCE_WITH_A_BROKEN_RUN{1000};
constexpr auto MOMENT = 400ms;
constexpr auto LONGEST_DELAY = 2s;
constexpr auto BETWEEN_WARNINGS = 60s;
// What a computer that keeps up has not written yet.
constexpr std::int64_t USUAL_DELAY_NS = 500'000'000;
// A length of recording, not time on the clock, so a run that stands still isn't taken for one
// with few pictures.
constexpr std::int64_t PICTURES_COUNTED_NS = 10'000'000'000;
// Of those that are wanted. Who was told of too few hears nothing more until nearly all are there again.
constexpr double TOO_FEW_PICTURES = 2.0 / 3;
// At 30 wanted pictures a second the warning comes below 20, and within one run it can come again
// only after 28.5 has been reached. A rate that wavers around 20 is told once.
constexpr double ENOUGH_PICTURES = 0.95;

}

bool is_due(Deadline& moment, std::chrono::nanoseconds interval)
{
    const Deadline now = std::chrono::steady_clock::now();
    if (now < moment)
        return false;
    // Counted from now and not from the old moment, so late calls don't pile up: due at 100 s with
    // an interval of 60 s but asked at 130 s, it is next due at 190 s.
    moment = now + interval;
    return true;
}

// The plan is moved away first, so the later members read track_plan and not the parameter. This
// relies on track_plan being declared before first_input, gaps and device.
TrackRecorder::TrackRecorder(AppContext& context, SessionRecord& record, TrackPlan plan, bool has_old_vsync)
    : context(context), record(record), track_plan(std::move(plan)), first_input(track_plan.input),
      has_old_vsync(has_old_vsync), gaps(record, track_plan.track_id, track_plan.kind),
      device(track_plan.label)
{
}

void TrackRecorder::show()
{
    hide();
    if (!has_device())
        return;
    const std::filesystem::path folder = record.session.root_dir;
    const auto levels = folder / level_file(track_plan.kind, 0);
    std::error_code ignored;
    // Previews share the level file of number 0. What an earlier one left there would otherwise be
    // read as new levels.
    std::filesystem::remove(levels, ignored);
    level_lines = GrowingFile(levels);
    is_preview_lost = false;
    preview.emplace(context, folder, preview_arguments(track_plan),
                    preview_id(record.session.id, track_plan.kind));
}

std::optional<CaptureFailure> TrackRecorder::watch_preview()
{
    if (follow_source()) {
        show();
        // Without a device show() returns before it touches the flag, so the loss has to be set
        // here.
        is_preview_lost = !has_device();
    }
    level.read(level_lines.read_new_lines(), std::chrono::steady_clock::now());
    if (!preview)
        return std::nullopt;
    // Asked before the lines are taken. If the process ends in between, the next call deals with
    // it, and its last words aren't thrown away by the reset.
    const bool has_ended = preview->has_ended();
    auto failure = classify_failure(preview->take_lines());
    if (has_ended) {
        preview.reset();
        is_preview_lost = true;
        // What the source says about its end outranks whatever the lines were taken for.
        if (const auto end = end_of_source())
            failure = end;
        if (!failure)
            failure = {IncidentKind::OTHER, "El proceso de vista previa se ha detenido de forma inesperada.",
                       "Vuelve a comprobar los dispositivos."};
    }
    return failure;
}

void TrackRecorder::launch(std::uint32_t number)
{
    // Set before the process is made: if that throws, try_again() finds this number without a
    // start and uses it once more.
    run_number = number;
    is_preview_lost = false;
    run = std::make_unique<TrackRun>(
        context, record, track_plan,
        RunPlan{.run = number,
                .segment_ms = record.session.segment_ms,
                .first_index = next_segment_index(record.session, record.track(track_plan.track_id)),
                .has_old_vsync = has_old_vsync});
    level_lines =
        GrowingFile(record.session.root_dir / std::filesystem::path(level_file(track_plan.kind, number)));
    // A new run counts from zero. Measured against an old count of 40 s, its first 5 s would give
    // a length of -35 s, and the rate would go unchecked until it had passed 50 s.
    counted = {};
    has_few_pictures = false;
}

void TrackRecorder::start(std::uint32_t number)
{
    retry_at = NEVER;
    // Silence is counted from here, so the device has the full 2.5 s to give its first data before
    // a gap can open.
    last_data = std::chrono::steady_clock::now();
    // Nothing is heard before the device gives something again.
    level = {};
    // Each run asks for it anew.
    if (!substitute)
        note_device(track_plan.label, record.now_ns());
    // Kept even when no process is launched, as a microphone that comes later is recorded under
    // this number by try_again().
    run_number = number;
    if (has_device())
        launch(number);
    // A change of size seen during the preview has waited in is_resized until there is a recording
    // to tell it in.
    note_size();
}

void TrackRecorder::close(TrackRun& ended)
{
    // Finishing reads the counters one last time, so they must be added afterwards or the final
    // pictures would be missing from the totals.
    ended.finish(PATIENCE_WITH_A_BROKEN_RUN);
    earlier_frames += ended.progress().frames;
    earlier_missing += ended.progress().missing_frames(track_plan.fps);
}

// Says whether there is now a screen of another size, or a microphone in place of the one that is gone.
bool TrackRecorder::follow_source()
{
    // An answer that is present but empty is a change too: it replaces the input, and has_device()
    // turns false.
    auto wanted = track_plan.source ? track_plan.source->reopening() : std::nullopt;
    if (!wanted || *wanted == track_plan.input)
        return false;
    track_plan.input = *std::move(wanted);
    track_plan.is_reopened = true;
    is_resized = is_picture(track_plan.kind);
    return true;
}

void TrackRecorder::reopen()
{
    // The old process may still be running and holding the device, so it is closed before another
    // is launched, unlike in replace_broken_run().
    if (const auto ended = std::exchange(run, nullptr))
        close(*ended);
    note_size();
    if (has_device()) {
        try_again();
        return;
    }
    // Time alone brings nothing back here. The next attempt comes when follow_source() reports
    // another input.
    retry_at = NEVER;
    interrupt(IncidentKind::DEVICE_DISCONNECTED,
              fmt::format("«{}» se ha desconectado y no queda otro micrófono: tu voz no se graba.", device));
}

void TrackRecorder::watch(bool is_starting)
{
    if (follow_source())
        reopen();
    if (run && run->has_ended()) {
        replace_broken_run();
    } else if (run) {
        const auto failure = classify_failure(run->read_lines());
        is_disk_full = is_disk_full || (failure && failure->kind == IncidentKind::DISK_FULL);
        run->look();
        // The preview is kept until the recording has data, for the sound systems that make_way()
        // leaves open. The first moment stays the same for the whole run, so the maximum keeps it
        // from setting last_data back.
        if (const auto first = run->first_data()) {
            hide();
            last_data = std::max(last_data, *first);
        }
        // A run sets its time of last data to the moment of its own creation. Without this check
        // each fruitless attempt would look like data, and the silence would never grow long
        // enough to be told.
        if (run->progress().length_ns > 0)
            last_data = std::max(last_data, run->last_data());
    }
    if (!run && std::chrono::steady_clock::now() >= retry_at)
        try_again();
    level.read(level_lines.read_new_lines(), std::chrono::steady_clock::now());
    watch_pictures();
    note_substitute();
    note_silence(is_starting);
    Track& track = record.track(track_plan.track_id);
    const TrackHealth health = judge(is_starting);
    if (std::exchange(track.health, health) == health)
        return;
    record.change();
    // The interval is looked at last, so a change to another health doesn't use up the warning of
    // this minute.
    if (health == TrackHealth::DEGRADED && is_due(overload_due, BETWEEN_WARNINGS))
        record.add_incident(IncidentKind::ENCODER_OVERLOAD, track.id,
                            "El equipo no da abasto: la grabación se está retrasando.",
                            "Se sigue grabando. Cierra otros programas ahora: si el retraso sigue, puede "
                            "faltar el final.");
}

// What the broken run has left can wait, the speaker can't.
void TrackRecorder::replace_broken_run()
{
    // Fetches the last words of the process into last_lines(), from which the cause is read next.
    run->read_lines();
    const auto& lines = run->last_lines();
    const auto end = end_of_source();
    // The cause is sought in order: the end of the source, what the last lines say, a process that
    // was killed, and at last a device that fell silent.
    const CaptureFailure failure =
        (end ? end : classify_failure({lines.begin(), lines.end()}))
            .value_or(run->was_killed()
                          ? CaptureFailure{IncidentKind::PROCESS_CRASHED,
                                           "El proceso de captura se ha detenido de forma inesperada.",
                                           {}}
                          : CaptureFailure{IncidentKind::DEVICE_DISCONNECTED, silent_text(), {}});
    // Taken out of run before the retry, so that the new process is in place while this one still
    // waits to be closed. If the launch fails, run stays null and watch() tries again.
    const auto broken = std::exchange(run, nullptr);
    const bool gave_something = broken->first_data().has_value();
    is_disk_full = is_disk_full || failure.kind == IncidentKind::DISK_FULL;
    // Neither a full disk nor a source that has ended is helped by waiting. A run that gave data
    // is replaced at once if the last attempt is over 2 s old. Otherwise there is a pause, or a
    // device that fails immediately would start one process after another.
    if (is_disk_full || end)
        retry_at = NEVER;
    else if (gave_something && std::chrono::steady_clock::now() - tried_at > BETWEEN_ATTEMPTS)
        try_again();
    else
        retry_at = std::chrono::steady_clock::now() + BETWEEN_ATTEMPTS;
    interrupt(failure.kind, failure.message);
    close(*broken);
}

void TrackRecorder::try_again()
{
    tried_at = std::chrono::steady_clock::now();
    try {
        // A run in which nothing came leaves its number to the next.
        const bool is_new = record.starts.tracks.contains({run_number, track_plan.track_id});
        // A start is on record once data has come. If run 3 has recorded, the next is given a new
        // number, say 4; if 4 gives nothing, the attempt after it is 4 again. After a success
        // retry_at may stay in the past, as it counts only while run is null.
        launch(is_new ? record.next_run() : run_number);
        if (is_new)
            record.tell_run(run_number, run->process_id());
    } catch (const std::exception& failure) {
        spdlog::warn("no se pudo reanudar una pista: {}", to_app_error(failure).text());
        retry_at = std::chrono::steady_clock::now() + BETWEEN_ATTEMPTS;
    }
}

void TrackRecorder::note_silence(bool is_starting)
{
    if (is_starting)
        return;
    // A live process isn't enough to close the gap: it must have recorded something, and just now.
    if (gaps.is_open() && run && run->progress().length_ns > 0 && silence() < MOMENT)
        gaps.close();
    else if (!gaps.is_open() && !has_device())
        interrupt(IncidentKind::DEVICE_DISCONNECTED,
                  "No hay ningún micrófono conectado: tu voz no se graba.");
    else if (!gaps.is_open() && silence() > LONGEST_SILENCE)
        interrupt(IncidentKind::DEVICE_DISCONNECTED, silent_text());
}

void TrackRecorder::note_size()
{
    // Cleared as it is read, so each change is told once. Comparing with first_input tells a
    // return to the first size from another new one.
    if (std::exchange(is_resized, false))
        gaps.note_change(IncidentKind::DISPLAY_CHANGED, std::string(SCREEN_RESIZED),
                         track_plan.input == first_input
                             ? "Desde entonces se ve otra vez como al principio."
                             : "Desde entonces se ve entera dentro de la imagen, más pequeña o con bordes.");
}

void TrackRecorder::note_substitute()
{
    const auto now = track_plan.source ? track_plan.source->substitute() : std::nullopt;
    if (now == substitute)
        return;
    substitute = now;
    // One moment for the message and the label, so that both show the same time.
    const std::int64_t moment = record.now_ns();
    if (now) {
        gaps.note_change(
            IncidentKind::DEVICE_CHANGED,
            fmt::format("«{}» se ha desconectado: ahora se graba con «{}».", track_plan.label, *now),
            fmt::format("Se oirá distinto desde {}. Si no es lo que quieres, haz una pausa, vuelve a "
                        "conectarlo y repite la frase.",
                        record.shown_time(moment)));
        note_device(*now, moment);
        return;
    }
    // Some systems go back to it by themselves, and others don't.
    gaps.note_change(IncidentKind::DEVICE_CHANGED,
                     fmt::format("«{}» vuelve a estar conectado.", track_plan.label),
                     track_plan.is_reopened ? "Se graba otra vez con él."
                                            : "Para que se grabe otra vez con él, haz una pausa y reanuda.");
    // Without a reopening the label goes on naming the substitute. The next start() puts the
    // device back into it.
    if (track_plan.is_reopened)
        note_device(track_plan.label, moment);
}

void TrackRecorder::note_device(const std::string& label, std::int64_t moment)
{
    // Names are added and not replaced: a track of "A" that moves to "B" reads "A; desde ..., B".
    // The same name again adds nothing.
    if (std::exchange(device, label) != label)
        record.track(track_plan.track_id).device_label +=
            fmt::format("; desde {}, {}", record.shown_time(moment), label);
}

std::string TrackRecorder::silent_text() const
{
    return fmt::format("La pista de {} ha dejado de recibir datos (¿dispositivo desconectado?).",
                       spanish_name(track_plan.kind));
}

std::optional<CaptureFailure> TrackRecorder::end_of_source() const
{
    return track_plan.source ? track_plan.source->end() : std::nullopt;
}

void TrackRecorder::interrupt(IncidentKind kind, std::string message)
{
    const bool is_alone = record.session.tracks.size() == 1;
    std::string advice = is_alone ? "Lo anterior se conserva" : "Las demás pistas siguen grabando";
    if (!has_device())
        // A recording in which nothing comes at all ends by itself.
        advice += is_alone ? ". Conecta un micrófono antes de 15 segundos y la grabación sigue con él."
                           : ". Conecta un micrófono: la grabación sigue con él.";
    else if (end_of_source())
        advice += ".";
    else
        advice += fmt::format(", y {} sigue en cuanto el dispositivo responda.",
                              is_alone ? "la grabación" : "esta");
    // The gap begins with the last data and not with its discovery, which after a silence comes
    // 2.5 s later.
    gaps.open(kind, std::move(message), record.ns_at(last_data), advice);
}

void TrackRecorder::tell_missing(const TimeRange& stretch, std::string_view its_end)
{
    const std::int64_t lost = gaps.tell(stretch, its_end);
    // Those pictures are in no counter, as the process that counts fell behind.
    if (is_picture(track_plan.kind))
        earlier_missing += std::llround(static_cast<double>(lost) * 1e-9 * track_plan.fps);
    watch_pictures();
}

TrackHealth TrackRecorder::judge(bool is_starting) const
{
    // Loss goes first, because a lost track usually has an open gap as well and would otherwise be
    // shown as stalled.
    if (is_lost())
        return TrackHealth::LOST;
    if (gaps.is_open())
        return TrackHealth::STALLED;
    // One that receives nothing at the moment isn't slow.
    const auto delay =
        std::chrono::nanoseconds(record.now_ns() - (run ? run->held_until() : record.now_ns())) -
        std::chrono::milliseconds(record.session.segment_ms);
    // A track turns slow only while data is coming, but stays so through a short pause. One
    // segment of delay is normal, as a segment counts when it is complete: with segments of 6 s
    // held until 60 s, the delay at 69 s is 3 s and too long, at 67 s it is 1 s.
    const bool was_slow = record.track(track_plan.track_id).health == TrackHealth::DEGRADED;
    return !is_starting && delay > LONGEST_DELAY && (silence() < MOMENT || was_slow) ? TrackHealth::DEGRADED
                                                                                     : TrackHealth::OK;
}

bool TrackRecorder::is_lost() const
{
    // Eight segments, but at least 16 s: segments of 1 s give 16 s, segments of 4 s give 32 s.
    return silence() >
           std::max<std::chrono::nanoseconds>(8 * std::chrono::milliseconds(record.session.segment_ms), 16s);
}

bool TrackRecorder::is_behind(std::int64_t time_ns)
{
    if (!run || run->has_ended())
        return false;
    run->look();
    // A device that has fallen silent will not catch up, so nobody should wait for it. Asked about
    // 10 s, a run written until 9.4 s is behind, one written until 9.6 s is not.
    const bool goes_on = std::chrono::steady_clock::now() - run->last_data() < LONGEST_SILENCE;
    return goes_on && run->written_until() + USUAL_DELAY_NS < time_ns;
}

std::optional<pid_t> TrackRecorder::process_id() const
{
    return run ? std::optional(run->process_id()) : std::nullopt;
}

void TrackRecorder::ask_to_end()
{
    if (run)
        run->ask_to_end();
}

TrackRun::End TrackRecorder::finish(std::chrono::milliseconds patience)
{
    retry_at = NEVER;
    if (!run)
        return {};
    // Taken out of run first, so that watch_pictures() below doesn't count its pictures twice,
    // once here and once as earlier ones.
    const auto ended = std::exchange(run, nullptr);
    // A device that gives nothing holds its process up.
    const auto end =
        ended->finish(gaps.is_open() ? std::min(patience, PATIENCE_WITH_A_BROKEN_RUN) : patience);
    earlier_frames += ended->progress().frames;
    earlier_missing += ended->progress().missing_frames(track_plan.fps);
    watch_pictures();
    // Force is expected against a process whose device hangs, and the open gap already accounts
    // for it, so it isn't reported.
    return {.was_forced = end.was_forced && !gaps.is_open(), .rescued = end.rescued};
}

std::uint64_t TrackRecorder::pictures() const
{
    return run ? run->pictures() : preview ? preview->pictures() : 0;
}

std::int64_t TrackRecorder::missing_frames() const
{
    if (!is_picture(track_plan.kind))
        return 0;
    return earlier_missing + (run ? run->progress().missing_frames(track_plan.fps) : 0);
}

void TrackRecorder::watch_pictures()
{
    if (!is_picture(track_plan.kind))
        return;
    Track& track = record.track(track_plan.track_id);
    // The totals are written before the check for a run, so they are right between two processes
    // as well.
    track.frames_captured = earlier_frames + (run ? run->progress().frames : 0);
    track.frames_dropped = missing_frames();
    if (!run)
        return;
    const CaptureProgress& progress = run->progress();
    const std::int64_t length = progress.length_ns - counted.length_ns;
    if (length < PICTURES_COUNTED_NS)
        return;
    // The rate since the last count: 150 pictures in 10 s are 15 a second, which is under the 20
    // needed of 30.
    const double fps =
        static_cast<double>(progress.frames - counted.frames) / static_cast<double>(length) * 1e9;
    counted = progress;
    const double fewest = has_few_pictures ? ENOUGH_PICTURES : TOO_FEW_PICTURES;
    const bool had_few = std::exchange(has_few_pictures, fps < track_plan.fps * fewest);
    if (has_few_pictures && !had_few)
        record.add_incident(IncidentKind::DROPPED_FRAMES, track.id,
                            fmt::format("La pista de {} solo recibe {} por segundo, en lugar de {:.0f}.",
                                        spanish_name(track.kind),
                                        fps < 1.5 ? "una imagen" : fmt::format("{:.0f} imágenes", fps),
                                        track_plan.fps),
                            "Se sigue grabando, pero la imagen irá a saltos. Cierra otros programas; si es "
                            "la cámara, puede que "
                            "le falte luz.");
}

}
