#include "media/exports/batches.h"

#include "core/id.h"
#include "core/store/store.h"
#include "core/taken_name.h"
#include "core/text.h"
#include "core/time.h"
#include "domain/projects.h"
#include "domain/services/text_scanner.h"
#include "media/formats.h"

#include <fmt/chrono.h>

#include <algorithm>

namespace vellamor::media
{

namespace
{

void require_harmless_name(AppContext& context, const std::string& name)
{
    const auto scanner = context.services.find<TextScanner>();
    if (scanner && scanner->scan({"batch", name}, name).critical_pending > 0)
        throw AppError(ErrorCode::PRIVACY_BLOCKED, "El nombre del lote parece nombrar a un paciente.")
            .with_recovery("Ponle otro: así se llama la carpeta que se exporta.");
}

ExportBatch make_batch(AppContext& context, const BatchRequest& request)
{
    const auto first = store::get<EditDecisionList>(context, request.items.front().edl_id);
    const auto media = open_session_media(context, first.session_id);
    const std::string_view name = text::trim(request.name);
    ExportBatch batch = {.id = new_id(),
                         .name = std::string(name.empty() ? "Lote" : name),
                         .final_export = request.final_export,
                         .created_at = now_rfc3339()};
    // The user's own, who looks for it by that.
    const std::string day = fmt::format("{:%Y-%m-%d}", fmt::localtime(std::time(nullptr)));
    const std::string folder = fitting_file_name(fmt::format("{} {}", day, projects::folder_name(batch.name)),
                                                 fmt::format(" [{}]", batch.id.substr(batch.id.size() - 6)));
    batch.output_dir = context.folders.authorize_path(media.exports_dir / folder);
    std::filesystem::create_directories(batch.output_dir);
    context.database.insert("media_export_batches", batch);
    return batch;
}

// The folder of the batch that a job belongs to, or that of all exports.
std::string folder_of(AppContext& context, const Job& job)
{
    if (const auto batch =
            context.database.query_first<std::string>("SELECT output_dir FROM media_export_batches JOIN jobs "
                                                      "ON payload ->> 'batch_id' = media_export_batches.id "
                                                      "WHERE jobs.id = ?",
                                                      job.id))
        return *batch;
    const auto edl = context.database.query_first<std::string>(
        "SELECT payload ->> 'edl_id' FROM jobs WHERE id = ?", job.id);
    const auto list = edl ? store::find<EditDecisionList>(context, *edl) : std::nullopt;
    return list ? text::valid_utf8(open_session_media(context, list->session_id).exports_dir.string()) : "";
}

// Where all of it will lie. What is on its way already stays where it is, and a new folder that would stay
// empty goes.
std::vector<std::string> folders_of(AppContext& context, const ExportBatch& batch,
                                    const std::vector<Job>& jobs)
{
    std::vector<std::string> folders;
    for (const Job& job : jobs)
        if (std::string folder = folder_of(context, job); std::ranges::find(folders, folder) == folders.end())
            folders.push_back(std::move(folder));
    if (!folders.empty() && std::ranges::find(folders, batch.output_dir) == folders.end()) {
        context.database.execute("DELETE FROM media_export_batches WHERE id = ?", batch.id);
        std::filesystem::remove(context.folders.authorize_path(batch.output_dir));
    }
    return folders;
}

BatchRejection rejection(AppContext& context, const std::string& edl_id, const AppError& reason)
{
    BatchRejection rejected = {.edl_id = edl_id, .reason = reason.message, .remedy = reason.remedy};
    if (reason.detail)
        rejected.reason += " " + *reason.detail;
    try {
        rejected.title = store::get<EditDecisionList>(context, edl_id).title;
    } catch (const std::exception&) {
        // The reason tells of it.
    }
    return rejected;
}

Json entry(const ExportJob& record)
{
    return {
        {"export_id", record.id},
        {"pieza", record.piece_id},
        {"edl", record.edl_id},
        {"revision_edl", record.edl_revision},
        {"estado_revision", to_text(record.review_status_at_export)},
        {"archivo",
         record.output_file ? Json(std::filesystem::path(*record.output_file).filename().string()) : Json()},
        {"sha256", record.validation ? Json(record.validation->sha256) : Json()},
        {"completada", record.completed},
    };
}

}

ExportBatchResult request_batch(AppContext& context, const BatchRequest& request)
{
    if (std::ranges::all_of(request.items, [](const BatchItem& item) { return item.aspects.empty(); }))
        throw AppError::invalid_input("El lote no contiene ninguna pieza con formato elegido.");
    require_harmless_name(context, request.name);
    const ExportBatch batch = make_batch(context, request);
    ExportBatchResult result = {.batch_id = batch.id, .output_dir = batch.output_dir};
    std::uint32_t ordinal = 0;
    for (const BatchItem& item : request.items) {
        ++ordinal;
        std::optional<AskedPiece> piece;
        for (const AspectPreset aspect : item.aspects) {
            const Format& format = format_of(aspect);
            ExportSettings settings = request.options;
            settings.aspect = aspect;
            settings.width = format.width;
            settings.height = format.height;
            try {
                if (!piece)
                    piece = piece_as_asked(context, item.edl_id);
                result.jobs.push_back(request_export(context, {.edl_id = item.edl_id,
                                                               .settings = settings,
                                                               .final_export = request.final_export,
                                                               .batch_id = batch.id,
                                                               .ordinal = ordinal,
                                                               .piece = piece}));
            } catch (const std::exception& refusal) {
                result.rejected.push_back(rejection(context, item.edl_id, to_app_error(refusal)));
            }
        }
    }
    result.folders = folders_of(context, batch, result.jobs);
    if (!result.folders.empty() && !find_batch(context, batch.id)) {
        result.output_dir = result.folders.front();
        result.batch_id =
            context.database
                .query_first<std::string>("SELECT id FROM media_export_batches WHERE output_dir = ?",
                                          result.output_dir)
                .value_or("");
        return result;
    }
    write_batch_file(context, batch.id);
    return result;
}

std::optional<ExportBatch> find_batch(Queries& database, const std::string& id)
{
    return database.query_first<ExportBatch>("SELECT * FROM media_export_batches WHERE id = ?", id);
}

void write_batch_file(AppContext& context, const std::string& id)
{
    // Held across the file on purpose: of two exports that end together the later must write what both have
    // stored.
    static std::mutex mutex;
    const std::lock_guard lock(mutex);
    const auto batch = find_batch(context, id);
    if (!batch)
        return;
    auto records = store::list_by<ExportJob>(context, "batch_id", id);
    std::ranges::stable_sort(records, {}, &ExportJob::created_at);
    boost::json::array entries;
    for (const ExportJob& record : records)
        entries.push_back(entry(record));
    const std::string text = to_indented_json(Json{
        {"schema_version", 1},
        {"lote",
         {{"id", batch->id},
          {"nombre", batch->name},
          {"creado", batch->created_at},
          {"exportacion_final", batch->final_export}}},
        {"completadas", std::ranges::count(records, true, &ExportJob::completed)},
        {"piezas", std::move(entries)},
        {"nota", "Ninguna pieza se publica desde Vellamor. Los archivos marcados como BORRADOR no están "
                 "aprobados."},
    });
    const auto folder = context.folders.authorize_path(batch->output_dir);
    PendingFile file(folder / "lote.json", folder / ".lote.parcial.json");
    file.write(text);
    file.put_in_place();
}

}
