#include "media/exports/export_run.h"

#include "core/audit.h"
#include "core/id.h"
#include "core/process/ffmpeg.h"
#include "core/store/history.h"
#include "core/store/store.h"
#include "core/taken_name.h"
#include "core/time.h"
#include "domain/pieces.h"
#include "domain/projects.h"
#include "domain/records/assets.h"
#include "domain/records/export_scans.h"
#include "domain/records/kinds.h"
#include "domain/records/pieces.h"
#include "media/edls/side_texts.h"
#include "media/exports/batches.h"
#include "media/exports/clearance.h"
#include "media/exports/companion_text.h"
#include "media/exports/manifest.h"
#include "media/exports/output_check.h"
#include "media/formats.h"
#include "media/render/render.h"

#include <fmt/format.h>
#include <spdlog/spdlog.h>

#include <algorithm>

namespace vellamor::media
{

namespace
{

constexpr std::string_view VIDEO = ".mp4";
constexpr std::string_view MANIFEST = ".manifiesto.json";
const std::vector<std::string_view> ENDINGS = {VIDEO, ".srt", ".vtt", ".jpg", ".txt", MANIFEST};

std::filesystem::path output_folder(AppContext& context, const ExportRequest& request,
                                    const Exportable& asked)
{
    if (request.output_dir)
        return context.folders.authorize_path(*request.output_dir);
    if (request.batch_id) {
        const auto batch = find_batch(context, *request.batch_id);
        if (!batch)
            throw AppError::not_found("lote de exportación");
        return context.folders.authorize_path(batch->output_dir);
    }
    return context.folders.authorize_path(asked.media.exports_dir / projects::folder_name(asked.edl.title));
}

class ExportRun
{
public:
    ExportRun(AppContext& context, const JobHandle& job, const ExportRequest& request)
        : context(context), job(job), request(request), asked(open_exportable(context, request)),
          folder(output_folder(context, request, asked))
    {
        take_name();
        record = {.id = new_id(),
                  .job_id = job.id,
                  .piece_id = asked.piece.id,
                  .edl_id = asked.edl.id,
                  .edl_revision = asked.edl.revision,
                  .batch_id = request.batch_id,
                  .settings = request.settings,
                  .output_dir = folder,
                  .review_status_at_export = asked.clearance.review_status,
                  .created_at = now_rfc3339()};
        context.database.write([&](Transaction& transaction) {
            store::save(context, transaction, record);
            // What the video will show can be told from this one only, however the list changes.
            const auto stored = store::find<EditDecisionList>(transaction, asked.edl.id);
            if (stored && stored->revision == asked.edl.revision)
                store::keep_replaced(transaction, store::kind_of<EditDecisionList>(), asked.edl.id,
                                     "Exportación");
        });
    }

    ExportResult run()
    {
        try {
            make_video();
            job.progress(0.95, "Escribiendo los archivos que acompañan al vídeo");
            ask_for_scan();
            make_side_files();
            complete();
        } catch (...) {
            close();
            throw;
        }
        if (request.batch_id)
            write_batch_file(context, *request.batch_id);
        job.progress(1, "Exportación validada");
        return {.export_id = record.id,
                .file = *record.output_file,
                .sha256 = record.validation->sha256,
                .draft = !is_final};
    }

private:
    // Free for the video and for all that may lie beside it.
    void take_name()
    {
        const std::string number = request.ordinal ? fmt::format("{:02} - ", *request.ordinal) : "";
        name.emplace(
            folder, number + projects::folder_name(asked.edl.title),
            fmt::format(" [{}]{}", format_of(request.settings.aspect).name, is_final ? "" : "-BORRADOR"),
            ENDINGS);
    }

    void make_video()
    {
        const auto rendered = name->hidden_file(VIDEO);
        // Takes it away unless it has got its name.
        const PendingFile unfinished(name->file(VIDEO), rendered);
        render_list(context, job.stretch(0, 0.88), asked.edl, request.settings, rendered, preset,
                    request.piece ? std::optional(request.piece->visual) : std::nullopt);
        job.check_cancelled();
        job.progress(0.9, "Validando el archivo exportado");
        record.validation = check_output(rendered, request.settings, asked.edl, job.token);
        if (!record.validation->passed)
            throw AppError(ErrorCode::INTEGRITY,
                           "La exportación no ha superado la validación y se ha descartado.")
                .with_detail(fmt::format("{}", fmt::join(record.validation->failures, " · ")))
                .with_recovery("Revisa la línea de tiempo y vuelve a exportar. Los originales no se han "
                               "modificado.");
        ask_again();
        put_in_place(rendered);
    }

    // Before the video gets its name: what is printed beside it has to be what was signed with it. Says
    // whether it is.
    bool read_references()
    {
        const auto hooks = context.services.find<EvidenceExportHooks>();
        if (!hooks || !request.settings.write_companion_text)
            return true;
        ReviewedReferences found = hooks->companion_references(asked.piece.id);
        references = std::move(found.references);
        return found.are_signed;
    }

    // The video took its time, and what it shows may have been excluded or changed since.
    void ask_again()
    {
        bool is_same = read_references() || !is_final;
        const auto compare = [&](Queries& database) {
            is_same &= store::get<ContentPiece>(database, asked.piece.id).title == asked.piece.title &&
                       shows_the_same(store::get<EditDecisionList>(database, asked.edl.id), asked.edl);
        };
        clearance = export_clearance(context, asked.piece, asked.edl, compare);
        compare(context);
        if (!is_same)
            clearance.draft_only_reasons.emplace_back(
                "La pieza ha cambiado mientras se exportaba: el vídeo muestra cómo era antes.");
        record.review_status_at_export = clearance.review_status;
        // What may not leave at all leaves no file behind.
        require_clearance(context, asked.piece, clearance, false);
        if (!is_final || may_be_final(clearance))
            return;
        is_final = false;
        record.validation->warnings.push_back(fmt::format("Se ha guardado como borrador de trabajo: {}",
                                                          fmt::join(clearance.draft_only_reasons, " ")));
    }

    void put_in_place(const std::filesystem::path& rendered)
    {
        if (is_final != request.final_export)
            take_name();
        while (!has_name) {
            // The record knows the name first, so that a kill in between leaves no video that nobody knows.
            record.output_file = name->file(VIDEO);
            store::save(context, record);
            has_name = put_in_place_if_free(rendered, *record.output_file);
            // Another program was faster.
            if (!has_name)
                take_name();
        }
    }

    void ask_for_scan()
    {
        const auto texts =
            burned_texts(asked.edl, request.settings.burn_subtitles && asked.edl.burn_subtitles);
        burned_text_count = texts.size();
        try {
            scan_job_id = context.jobs
                              .enqueue(SCAN_EXPORT,
                                       {.title = "Reescaneo de privacidad · " + asked.edl.title,
                                        .project_id = asked.piece.project_id,
                                        .subject = fmt::format("export:{}:{}", asked.piece.id, record.id)},
                                       {.piece_id = asked.piece.id,
                                        .file = *record.output_file,
                                        .export_id = record.id,
                                        .edl_id = asked.edl.id,
                                        .edl_revision = asked.edl.revision,
                                        .draft = !is_final,
                                        .burned_text = texts})
                              .id;
        } catch (const std::exception&) {
            // Nobody is there to do it. The manifest tells so.
        }
    }

    void make_side_files()
    {
        const ExportSettings& settings = request.settings;
        if (settings.write_srt)
            write_side_file(".srt", srt_text(asked.edl));
        if (settings.write_vtt)
            write_side_file(".vtt", vtt_text(asked.edl));
        if (settings.write_cover)
            make_cover();
        if (settings.write_companion_text)
            write_side_file(".txt", companion_text(asked.edl, settings, clearance, references, !is_final));
        write_side_file(MANIFEST, manifest({.edl = asked.edl,
                                            .piece = asked.piece,
                                            .clearance = clearance,
                                            .record = record,
                                            .preset = preset,
                                            .is_draft = !is_final,
                                            .scan_job_id = scan_job_id,
                                            .burned_texts = burned_text_count,
                                            .side_files = side_files}));
    }

    void write_side_file(std::string_view ending, std::string_view text)
    {
        PendingFile file(name->file(ending), name->hidden_file(ending));
        file.write(text);
        finish(file, ending);
    }

    // A frame of the video, one second in.
    void make_cover()
    {
        const auto made = name->hidden_file(".jpg");
        PendingFile file(name->file(".jpg"), made);
        const double seconds = std::min(static_cast<double>(asked.edl.duration_ns) / 1e9 * 0.5, 1.0);
        std::vector<std::string> arguments = {"-y", "-ss", fmt::format("{:.3f}", seconds)};
        std::ranges::move(file_input_args(*record.output_file), std::back_inserter(arguments));
        // Without -update a "%d" in the name would be a counter.
        arguments.insert(arguments.end(), {"-vf", fmt::format("scale={}", JPEG_COLORS), "-frames:v", "1",
                                           "-q:v", "2", "-update", "1", made});
        const ToolOutput run = run_ffmpeg({.arguments = std::move(arguments), .job = JobHandle(job.token)});
        if (std::filesystem::is_empty(made))
            throw tool_error("FFmpeg", run);
        finish(file, ".jpg");
    }

    void finish(PendingFile& file, std::string_view ending)
    {
        const auto place = name->file(ending);
        if (!file.put_in_place_if_free())
            throw AppError::conflict(fmt::format("Ya existe el archivo «{}».", place.filename().string()));
        side_files.push_back(place.filename());
    }

    void complete()
    {
        ExportJob completed = record;
        completed.completed = true;
        completed.finished_at = now_rfc3339();
        const ExportValidation& validation = *record.validation;
        context.database.write([&](Transaction& transaction) {
            store::save(context, transaction, completed);
            store::save(context, transaction,
                        Asset{.id = new_id(),
                              .project_id = asked.piece.project_id,
                              .class_ = AssetClass::EXPORT,
                              .kind = AssetKind::VIDEO,
                              .path = *record.output_file,
                              .size_bytes = validation.size_bytes,
                              .sha256 = validation.sha256,
                              .mime = "video/mp4",
                              .duration_ms = validation.duration_ms,
                              .width = validation.width,
                              .height = validation.height});
            // As it stands now: the video took its time.
            auto piece = store::find<ContentPiece>(transaction, asked.piece.id);
            if (piece && is_final) {
                pieces::mark_exported(*piece);
                store::save(context, transaction, *piece);
            }
            audit::record(transaction, {.kind = AuditKind::EXPORT_COMPLETED,
                                        .project_id = asked.piece.project_id,
                                        .subject = "piece:" + asked.piece.id,
                                        .detail = {{"export_id", record.id},
                                                   {"edl_rev", record.edl_revision},
                                                   {"sha256", validation.sha256},
                                                   {"final", is_final},
                                                   {"aspecto", format_of(request.settings.aspect).name}}});
        });
        record = std::move(completed);
    }

    void close()
    {
        if (!has_name)
            record.output_file.reset();
        record.finished_at = now_rfc3339();
        try {
            store::save(context, record);
            if (request.batch_id)
                write_batch_file(context, *request.batch_id);
        } catch (const std::exception& failure) {
            // The failure that has ended the export is the one to tell. The next start closes the record.
            spdlog::error("una exportación fallida no se ha podido cerrar: {}", failure.what());
        }
    }

    AppContext& context;
    const JobHandle& job;
    const ExportRequest& request;
    const Exportable asked;
    // As it is when the video is whole: it may end as a draft.
    ExportClearance clearance = asked.clearance;
    bool is_final = request.final_export;
    std::optional<CompanionReferences> references;
    const std::filesystem::path folder;
    const std::string_view preset = export_preset();
    std::optional<TakenName> name;
    ExportJob record;
    bool has_name = false;
    std::optional<std::string> scan_job_id;
    std::size_t burned_text_count = 0;
    std::vector<std::string> side_files;
};

void remove_unfinished_files(const std::filesystem::path& folder)
{
    remove_hidden_files(folder);
    std::vector<std::filesystem::path> work_folders;
    for (const auto& entry : std::filesystem::directory_iterator(folder))
        if (entry.path().filename().string().starts_with(".trabajo-"))
            work_folders.push_back(entry.path());
    for (const auto& work_folder : work_folders)
        std::filesystem::remove_all(work_folder);
}

void close_interrupted(AppContext& context, const std::string& id)
{
    const auto interrupted = store::get<ExportJob>(context, id);
    try {
        remove_unfinished_files(interrupted.output_dir);
    } catch (const std::exception& failure) {
        // Such as a drive that isn't plugged in.
        spdlog::warn("no se ha podido limpiar tras una exportación interrumpida: {}", failure.what());
    }
    std::error_code ignored;
    const bool has_video =
        interrupted.output_file && std::filesystem::exists(*interrupted.output_file, ignored);
    store::update<ExportJob>(context, id, [&](ExportJob& record) {
        if (!has_video)
            record.output_file.reset();
        record.finished_at = now_rfc3339();
    });
}

}

ExportResult run_export(AppContext& context, const JobHandle& job, const ExportRequest& request)
{
    // Who tries again wants the piece as it is by then.
    const auto attempt =
        context.database.query_first<int>("SELECT attempt FROM jobs WHERE id = ?", job.id).value_or(1);
    ExportRequest wanted = request;
    if (attempt > 1)
        wanted.piece = piece_as_asked(context, request.edl_id);
    return ExportRun(context, job, wanted).run();
}

void close_interrupted_exports(AppContext& context)
{
    for (const std::string& id : context.database.query<std::string>(
             "SELECT id FROM export_jobs WHERE iif(json_valid(data), data ->> 'finished_at', '') IS NULL")) {
        try {
            close_interrupted(context, id);
        } catch (const std::exception& failure) {
            // One damaged record must not keep the program from starting.
            spdlog::error("no se ha podido cerrar una exportación interrumpida: {}", failure.what());
        }
    }
}

}
