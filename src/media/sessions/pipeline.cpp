#include "media/sessions/pipeline.h"

#include "core/records/events.h"
#include "core/store/store.h"
#include "domain/records/analysis.h"
#include "domain/records/arguments.h"
#include "domain/records/kinds.h"
#include "domain/sessions/session_jobs.h"
#include "domain/sessions/transcripts.h"
#include "domain/wording.h"
#include "media/sessions/session_media.h"
#include "media/sessions/session_state.h"

#include <set>

namespace vellamor::media
{

namespace
{

struct Step {
    std::string_view id;
    std::string_view label;
    std::string_view job_kind;
    // Without it nothing that follows can be done.
    bool is_required = false;
    bool needs_transcript = false;
};

constexpr Step STEPS[] = {
    {"ingest", "Comprobar originales", CHECK_ORIGINALS.name, true},
    {"derivatives", "Copias ligeras y forma de onda", LIGHT_COPIES.name, true},
    {"transcribe", "Transcripción", TRANSCRIBE.name},
    {"cuts", "Silencios y muletillas", DETECT_CUTS.name, false, true},
    {"clips", "Propuestas de clip", PROPOSE_CLIPS.name, false, true},
};

PipelineStatus new_status(const std::string& session_id)
{
    PipelineStatus status = {.session_id = session_id, .updated_at = now_rfc3339()};
    for (const Step& step : STEPS)
        status.steps.push_back({.id = std::string(step.id), .label = std::string(step.label)});
    return status;
}

void store_status(AppContext& context, Transaction& transaction, PipelineStatus& status)
{
    status.updated_at = now_rfc3339();
    store_state(transaction, status);
    transaction.after_commit(
        [&context, id = status.session_id] { entity_changed(context.events, EntityKind::PIPELINE, id); });
}

std::string damage_of(const IngestReport& report)
{
    std::vector<std::string> damage;
    const auto add = [&](const auto& segments, std::string_view one, std::string_view several) {
        if (!segments.empty())
            damage.push_back(wording::count(segments.size(), one, several));
    };
    add(report.segments_hash_mismatch, "archivo cambiado", "archivos cambiados");
    add(report.segments_missing, "archivo perdido", "archivos perdidos");
    add(report.segments_unreadable, "archivo ilegible", "archivos ilegibles");
    return fmt::format("De la grabación original: {}. Se continúa con el resto.", fmt::join(damage, ", "));
}

bool has_readable_media(const RecordingSession& session, const IngestReport& report)
{
    std::set<std::string> lost(report.segments_missing.begin(), report.segments_missing.end());
    lost.insert(report.segments_unreadable.begin(), report.segments_unreadable.end());
    return std::ranges::any_of(session.tracks, [&](const Track& track) {
        return track.kind != TrackKind::CLICKS &&
               std::ranges::any_of(track.segments, [&](const Segment& segment) {
                   return !lost.contains(segment_label(track, segment));
               });
    });
}

std::optional<std::string> active_job(Queries& database, std::string_view kind, const std::string& session_id)
{
    return database.query_first<std::string>(
        "SELECT id FROM jobs WHERE kind = ? AND subject = ? AND state IN ('QUEUED', 'RUNNING') LIMIT 1", kind,
        sessions::job_subject(session_id));
}

// What works on a step, or has worked on it last.
std::optional<std::string> newest_job(Queries& database, const std::string& session_id,
                                      const PipelineStep& step)
{
    return database.query_first<std::string>(
        // By the order in which they came: the clock may have been set back.
        "SELECT id FROM jobs WHERE kind = ? AND subject = ? ORDER BY rowid DESC LIMIT 1",
        std::ranges::find(STEPS, step.id, &Step::id)->job_kind, sessions::job_subject(session_id));
}

// What failed may have been done alone since.
bool was_done_later(Queries& database, const PipelineStatus& status, const PipelineStep& step)
{
    return step.state == PipelineStepState::FAILED &&
           database.query_first<std::string>(
               "SELECT id FROM jobs WHERE id = ? AND state = 'SUCCEEDED' AND finished_at > ?",
               newest_job(database, status.session_id, step), status.updated_at);
}

class Pipeline
{
public:
    Pipeline(AppContext& context, const JobHandle& job, const std::string& session_id)
        : context(context), job(job), session(store::get<RecordingSession>(context, session_id)),
          status(new_status(session_id))
    {
        status.running = true;
        status.job_id = job.id;
        store();
    }

    PipelineStatus run()
    {
        const auto known_kinds = context.jobs.result_types();
        for (std::size_t index = 0; index < std::size(STEPS); ++index) {
            const Step& step = STEPS[index];
            job.progress(static_cast<double>(index) / std::size(STEPS), std::string(step.label));
            PipelineStep& shown = status.steps[index];
            if (step.needs_transcript && !expects_transcript) {
                end(shown, PipelineStepState::SKIPPED,
                    "Requiere una transcripción. Puedes cortar y montar a mano.");
            } else if (!known_kinds.contains(std::string(step.job_kind))) {
                end(shown, PipelineStepState::SKIPPED,
                    "El módulo de análisis local no está disponible en esta instalación.");
            } else {
                shown.state = PipelineStepState::RUNNING;
                store();
                try {
                    run(step, shown);
                } catch (...) {
                    // What is cut off by the end of the program is told of at the next start.
                    if (context.closing.stop_requested())
                        throw;
                    fail(step, shown, current_app_error());
                }
            }
            if (step.id == "transcribe")
                expects_transcript = shown.state == PipelineStepState::DONE ||
                                     sessions::latest_transcript_id(context, session.id).has_value();
        }
        status.running = false;
        store();
        job.progress(1, "Sesión procesada");
        return status;
    }

private:
    void store()
    {
        context.database.write([&](Transaction& transaction) { store_status(context, transaction, status); });
    }

    void end(PipelineStep& shown, PipelineStepState state, std::optional<std::string> message = {})
    {
        if (shown.state == PipelineStepState::RUNNING)
            shown.job_id = newest_job(context, session.id, shown);
        shown.state = state;
        shown.message = std::move(message);
        store();
    }

    NewJob job_for(const Step& step) const
    {
        return {.title = fmt::format("{} · {}", step.label, session.title),
                .project_id = session.project_id,
                .subject = sessions::job_subject(session.id)};
    }

    void run(const Step& step, PipelineStep& shown)
    {
        if (step.job_kind != CHECK_ORIGINALS.name) {
            context.jobs.run(job, JobKind<SessionArg>{step.job_kind}, job_for(step), {session.id});
            end(shown, PipelineStepState::DONE);
            return;
        }
        const IngestReport report =
            context.jobs.run(job, CHECK_ORIGINALS, job_for(step), SessionArg{session.id});
        if (!has_readable_media(session, report)) {
            status.running = false;
            const AppError failure = nothing_readable(session);
            end(shown, PipelineStepState::FAILED,
                fmt::format("Ninguna pista de la sesión es legible. Los originales no se han tocado. {}",
                            *failure.recovery));
            throw failure;
        }
        if (report.passed)
            end(shown, PipelineStepState::DONE);
        else
            end(shown, PipelineStepState::WARNING,
                report.segments_short.empty()
                    ? damage_of(report)
                    : "El archivo importado está cortado: acaba antes de lo que dice. Se continúa con lo que "
                      "contiene.");
    }

    void fail(const Step& step, PipelineStep& shown, const AppError& error)
    {
        if (shown.state != PipelineStepState::RUNNING)
            throw error;
        const bool is_cancelled = error.code == ErrorCode::CANCELLED;
        status.running = !is_cancelled && !step.is_required;
        if (is_cancelled)
            end(shown, PipelineStepState::CANCELLED);
        else
            end(shown, PipelineStepState::FAILED,
                error.recovery ? error.message + " " + *error.recovery : error.message);
        if (!status.running)
            throw error;
    }

    AppContext& context;
    const JobHandle& job;
    const RecordingSession session;
    PipelineStatus status;
    bool expects_transcript = true;
};

bool is_as_stored(Queries& database, const PipelineStatus& status)
{
    return !status.running || active_job(database, PIPELINE.name, status.session_id) == status.job_id;
}

}

PipelineStatus run_pipeline(AppContext& context, const JobHandle& job, const std::string& session_id)
{
    return Pipeline(context, job, session_id).run();
}

PipelineStatus pipeline_status(AppContext& context, const std::string& session_id)
{
    const auto read = [&](Queries& database) {
        return stored_state<PipelineStatus>(database, session_id).value_or(new_status(session_id));
    };
    PipelineStatus status = read(context);
    if (is_as_stored(context, status)) {
        for (PipelineStep& step : status.steps)
            if (step.state == PipelineStepState::RUNNING) {
                step.job_id = newest_job(context, session_id, step);
            } else if (was_done_later(context, status, step)) {
                step.state = PipelineStepState::DONE;
                step.message.reset();
            }
        return status;
    }
    return context.database.write([&](Transaction& transaction) {
        // It may just have ended by itself.
        status = read(transaction);
        if (is_as_stored(transaction, status))
            return status;
        status.running = false;
        for (PipelineStep& step : status.steps)
            if (step.state == PipelineStepState::RUNNING) {
                step.state = PipelineStepState::CANCELLED;
                step.message = "Interrumpido al cerrarse la aplicación. Vuelve a procesar la sesión.";
            }
        store_status(context, transaction, status);
        return status;
    });
}

PipelineStatus cancel_pipeline(AppContext& context, const std::string& session_id)
{
    if (const auto job = active_job(context, PIPELINE.name, session_id))
        context.jobs.cancel(*job);
    return pipeline_status(context, session_id);
}

}
