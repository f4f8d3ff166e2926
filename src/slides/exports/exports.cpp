#include "slides/exports/exports.h"

#include "core/audit.h"
#include "core/platform.h"
#include "core/records/arguments.h"
#include "core/store/history.h"
#include "core/store/store.h"
#include "core/text.h"
#include "domain/pieces.h"
#include "domain/projects.h"
#include "domain/records/kinds.h"
#include "domain/services/text_scanner.h"
#include "domain/wording.h"
#include "slides/decks/contents.h"
#include "slides/decks/patient_data.h"

#include <fmt/format.h>
#include <spdlog/spdlog.h>

#include <fcntl.h>

namespace vellamor::slides
{

namespace
{

using namespace std::string_view_literals;

constexpr std::uint64_t MOST_BYTES = 256 << 20;
constexpr BatchRules RULES = {"deck_exports", "exportaciones/laminas"};
constexpr std::string_view DRAFT = "-BORRADOR";

std::string subject_of(const Deck& deck)
{
    return fmt::format("deck:{}", deck.id);
}

void require_revision(std::uint32_t stored, std::uint32_t drawn)
{
    if (stored != drawn)
        throw AppError::conflict("Hay cambios sin guardar en el mazo; no se exporta una versión distinta de "
                                 "la que ves.")
            .with_detail(fmt::format("revisión guardada {}, renderizada {}", stored, drawn))
            .with_recovery("Espera a que termine el guardado automático y vuelve a exportar.");
}

PrivacyCheck check_privacy(AppContext& context, const Deck& deck)
{
    const DeckSearch search = search_for_patients(context, deck);
    if (search.is_missing)
        return {false, "El detector local de privacidad no está disponible: el texto de las láminas NO se ha "
                       "analizado. Revísalo a mano."};
    if (search.critical_pending == 0 && !search.unsearched.empty())
        return {false, fmt::format("En el texto de las láminas no hay datos personales críticos pendientes, "
                                   "pero {} NO se han analizado: revísalas a mano.",
                                   wording::count(search.unsearched.size(), "imagen", "imágenes"))};
    if (search.critical_pending == 0)
        return {true, "El detector local no encontró datos personales críticos pendientes. No garantiza "
                      "anonimato."};
    audit::record(
        context, {.kind = AuditKind::PRIVACY_BLOCKED,
                  .project_id = deck.project_id,
                  .subject = subject_of(deck),
                  .detail = {{"critical_pending", search.critical_pending}, {"operation", "slides.export"}}});
    throw AppError(ErrorCode::PRIVACY_BLOCKED,
                   fmt::format("Hay {} sin revisar en las láminas. No se exporta.",
                               wording::critical_data(search.critical_pending)))
        .with_recovery(
            "Vuelve a pulsar «Exportar», donde aparecen: corrige el texto o di que no es un dato personal.");
}

ExportDecision check_review(AppContext& context, const Deck& deck, bool final_export)
{
    const DeckClearance clearance = clearance_of(context, deck);
    try {
        return decide(clearance, final_export);
    } catch (const AppError&) {
        audit::record(context,
                      {.kind = AuditKind::EXPORT_BLOCKED,
                       .project_id = deck.project_id,
                       .subject = subject_of(deck),
                       .detail = {{"kind", "slides"},
                                  {"final", final_export},
                                  {"piece_id", clearance.piece_id ? Json(*clearance.piece_id) : Json()},
                                  {"blocking", clearance.blocking.size()},
                                  {"draft_only_reasons", clearance.draft_only_reasons.size()}}});
        throw;
    }
}

BatchFolder make_folder(AppContext& context, const Deck& deck, bool is_draft)
{
    constexpr std::size_t ID_END = 8;
    const std::string deck_folder =
        fmt::format("{} [{}]", projects::folder_name(deck.title),
                    deck.id.substr(deck.id.size() - std::min(deck.id.size(), ID_END)));
    return {context, RULES, projects::folder_of(projects::get(context, deck.project_id)),
            std::filesystem::path(deck_folder) /
                fmt::format("{}{}", batch_name(deck.revision), is_draft ? " BORRADOR" : "")};
}

struct FormatRule {
    std::string_view ending;
    std::string_view first_bytes;
};

const FormatRule& rule_of(ExportFormat format)
{
    static constexpr FormatRule rules[] = {
        {".png", "\x89PNG\r\n\x1A\n"sv}, {".pdf", "%PDF-"sv}, {".pptx", "PK\x03\x04"sv}, {".json", "{"sv}};
    return entry_of(rules, format);
}

void check_format(const ReceivedFile& file, ExportFormat format)
{
    const std::string_view expected = rule_of(format).first_bytes;
    std::string bytes(expected.size(), '\0');
    bytes.resize(FileHandle(file.path, O_RDONLY).read(bytes.data(), bytes.size()));
    if (bytes != expected)
        throw AppError(ErrorCode::INTEGRITY,
                       "El archivo recibido no corresponde al formato indicado y se ha descartado.")
            .with_detail(fmt::format("formato declarado: {}", to_text(format)));
}

// Slides are called what the user likes: only an ending of the format itself is none of the name.
std::string title_of(const ExportFileBeginArgs& announced, bool is_draft)
{
    std::string_view name = announced.file_name;
    if (const std::string_view ending = rule_of(announced.format).ending; text::lower(name).ends_with(ending))
        name.remove_suffix(ending.size());
    std::string title = text::trim(name).empty() ? "lamina" : projects::folder_name(name);
    if (is_draft && title.ends_with(DRAFT))
        title.resize(title.size() - DRAFT.size());
    return title;
}

NewBatchFile new_file(const DeckExport& batch, ExportFormat format, std::string title)
{
    return {.title = std::move(title),
            .ending = rule_of(format).ending,
            .own_columns = {{"deck_id", Json(batch.deck.id)},
                            {"deck_revision", Json(batch.deck.revision)},
                            {"format", Json(to_text(format))}}};
}

DeckExportFile listed(const DeckExport& batch, ExportFormat format, BatchFile file)
{
    return {.id = std::move(file.id),
            .deck_id = batch.deck.id,
            .batch_id = std::move(file.batch_id),
            .deck_revision = batch.deck.revision,
            .format = format,
            .file_name = std::move(file.file_name),
            .path = std::move(file.path),
            .size_bytes = file.size_bytes,
            .sha256 = std::move(file.sha256),
            .created_at = std::move(file.created_at),
            .present = true};
}

std::vector<DeckExportFile> list(Queries& database, std::string_view column, const std::string& id,
                                 std::string_view order)
{
    auto files = database.query<DeckExportFile>(
        fmt::format("SELECT *, 0 AS present FROM deck_exports WHERE {} = ? ORDER BY {}", column, order), id);
    for (DeckExportFile& file : files) {
        std::error_code unreachable;
        const auto status = std::filesystem::status(file.path, unreachable);
        file.present = std::filesystem::exists(status) && !std::filesystem::is_directory(status);
    }
    return files;
}

AuditEvent completion(const ExportManifest& manifest, const std::string& manifest_sha256)
{
    boost::json::array formats;
    for (const DeckExportFile& file : manifest.files)
        formats.emplace_back(to_text(file.format));
    return {.kind = AuditKind::EXPORT_COMPLETED,
            .project_id = manifest.project_id,
            .subject = fmt::format("deck:{}", manifest.deck_id),
            .detail = {{"kind", "slides"},
                       {"batch_id", manifest.batch_id},
                       {"deck_revision", manifest.deck_revision},
                       {"files", manifest.files.size()},
                       {"formats", formats},
                       {"manifest_sha256", manifest_sha256},
                       {"privacy_checked", manifest.privacy_checked},
                       {"draft", manifest.draft},
                       {"piece_id", manifest.review ? Json(manifest.review->piece_id) : Json()},
                       {"preflight_errors", manifest.preflight.errors},
                       {"preflight_acknowledged", manifest.preflight.acknowledged}}};
}

void remove_files(AppContext& context, const DeckExport& batch, const std::vector<DeckExportFile>& files)
{
    std::error_code ignored;
    for (const DeckExportFile& file : files)
        std::filesystem::remove(file.path, ignored);
    // Only when nobody has put anything else there.
    std::filesystem::remove(batch.folder.path, ignored);
    context.database.execute("DELETE FROM deck_exports WHERE batch_id = ?", batch.folder.id);
}

// Drawing the slides took its time. What may not leave like this any more doesn't stay.
void ask_again(AppContext& context, const DeckExport& batch, const std::vector<DeckExportFile>& files)
{
    try {
        const Deck deck = store::get<Deck>(context, batch.deck.id);
        require_revision(deck.revision, batch.deck.revision);
        // The manifest names the piece whose review it has.
        if (deck.piece_id != batch.deck.piece_id)
            throw AppError::conflict("El mazo ha pasado a otra pieza, o a ninguna, mientras se exportaba.")
                .with_recovery("Vuelve a exportarlo.");
        check_privacy(context, deck);
        check_review(context, deck, !batch.decision.draft);
    } catch (const AppError&) {
        remove_files(context, batch, files);
        throw;
    }
}

void mark_as_exported(AppContext& context, Transaction& transaction, const std::string& piece_id)
{
    auto piece = store::find<ContentPiece>(transaction, piece_id);
    if (!piece)
        return;
    pieces::mark_exported(*piece);
    store::save(context, transaction, *piece);
}

ExportFinishResult close(AppContext& context, const DeckExport& batch, const PreflightSummary& preflight)
{
    auto files = list(context, "batch_id", batch.folder.id, "file_name");
    if (files.empty())
        throw AppError::invalid_input("El lote no contiene ningún archivo exportado.");
    if (const auto missing = std::ranges::find(files, false, &DeckExportFile::present);
        missing != files.end())
        throw AppError(ErrorCode::INTEGRITY,
                       "Falta en disco un archivo del lote; la exportación no se da por válida.")
            .with_detail(missing->file_name);
    ask_again(context, batch, files);
    const ExportManifest manifest = manifest_of(context, batch, std::move(files), preflight);
    NewBatchFile wanted = new_file(batch, ExportFormat::MANIFEST, "manifiesto");
    wanted.also = [&](Transaction& transaction, const BatchFile& file) {
        audit::record(transaction, completion(manifest, file.sha256));
        if (!manifest.draft && manifest.review)
            mark_as_exported(context, transaction, manifest.review->piece_id);
    };
    // Beside the files, which go to others with it: nobody else has this computer's folders.
    ExportManifest written = manifest;
    for (DeckExportFile& exported : written.files)
        exported.path = exported.file_name;
    BatchFile file = batch.folder.add(wanted, to_indented_json(written));
    entity_changed(context.events, EntityKind::DECK_EXPORT, batch.deck.id);
    return {manifest, listed(batch, ExportFormat::MANIFEST, std::move(file))};
}

// Whoever finds some slides of a carousel in a folder may take them for all.
void mark_unfinished(AppContext& context)
{
    constexpr std::string_view NOTE = "EXPORTACIÓN INCOMPLETA.txt";
    constexpr std::string_view TEXT = "Esta exportación de láminas se interrumpió: pueden faltar archivos.\n"
                                      "No la publiques. Vuelve a exportar el mazo.\n";
    const auto paths = context.database.query<std::string>(
        "SELECT path FROM deck_exports WHERE batch_id NOT IN (SELECT batch_id FROM deck_exports WHERE format "
        "= 'MANIFEST')");
    for (const std::filesystem::path path : paths)
        try {
            const auto folder = context.folders.authorize_path(path.parent_path());
            if (std::filesystem::exists(path) && !std::filesystem::exists(folder / NOTE))
                write_file_atomic(folder / NOTE, TEXT);
        } catch (const std::exception& failure) {
            spdlog::warn("no se ha podido señalar una exportación incompleta: {}", failure.what());
        }
}

}

ExportBatch begin_export(AppContext& context, DeckExports& batches, const ExportBeginArgs& args)
{
    Deck deck = store::get<Deck>(context, args.deck_id);
    require_revision(deck.revision, args.revision);
    if (count_visible(deck) == 0)
        throw AppError::invalid_input("El mazo no tiene láminas visibles que exportar.");
    const PrivacyCheck privacy = check_privacy(context, deck);
    const ExportDecision decision = check_review(context, deck, args.final_export);
    context.database.write([&](Transaction& transaction) {
        // What is kept is what is exported.
        require_revision(store::get<Deck>(transaction, deck.id).revision, deck.revision);
        store::keep_version<Deck>(transaction, deck.id,
                                  fmt::format("Exportación (revisión {})", deck.revision));
    });
    const BatchFolder folder = make_folder(context, deck, decision.draft);
    ExportBatch begun = {.batch_id = folder.id,
                         .deck_id = deck.id,
                         .deck_revision = deck.revision,
                         .dir = folder.path,
                         .privacy_checked = privacy.is_done,
                         .privacy_note = privacy.note,
                         .draft = decision.draft};
    batches.open(folder.id, {std::move(deck), folder, privacy, decision});
    return begun;
}

DeckExportFile receive_export_file(DeckExports& batches, const ReceivedFile& file)
{
    const auto* announced = std::any_cast<ExportFileBeginArgs>(&file.details);
    if (!announced)
        throw AppError::invalid_input("La transferencia no corresponde a una exportación.");
    return batches.use(announced->batch_id, [&](const DeckExport& batch) {
        check_format(file, announced->format);
        const bool is_draft = batch.decision.draft;
        NewBatchFile wanted = new_file(batch, announced->format, title_of(*announced, is_draft));
        if (is_draft)
            wanted.mark = DRAFT;
        return listed(batch, announced->format, batch.folder.add(wanted, file));
    });
}

std::vector<Capability> export_capabilities(const AppContext& context)
{
    const bool can_scan = context.services.find<TextScanner>() != nullptr;
    return {
        {
            .id = "slides.export",
            .label = "Exportación de láminas",
            .availability = Availability::AVAILABLE,
            .note = "Imágenes PNG, un PDF y un PPTX con textos, tablas y gráficos que se pueden cambiar. "
                    "Todo se crea en este equipo.",
            .implementation = "Canvas 2D + pdf-lib + PptxGenJS",
        },
        {
            .id = "slides.privacy_preflight",
            .label = "Datos sensibles en láminas",
            .availability = can_scan ? Availability::AVAILABLE : Availability::MISSING_REQUIREMENT,
            .note = can_scan ? "Antes de exportar se buscan datos personales en el texto de las láminas. Si "
                               "hay alguno crítico, no se exporta. No garantiza el anonimato."
                             : "El detector de datos personales no está disponible: las láminas se exportan "
                               "sin buscarlos, y la exportación lo dice.",
        },
    };
}

UploadTicket begin_export_file(DeckExports& batches, Uploads& uploads, const ExportFileBeginArgs& args)
{
    constexpr std::size_t LONGEST_NAME = 200;
    if (args.format == ExportFormat::MANIFEST)
        throw AppError::invalid_input("El manifiesto lo escribe Vellamor al cerrar el lote.");
    ExportFileBeginArgs announced = args;
    announced.file_name = text::first_characters(args.file_name, LONGEST_NAME);
    return batches.use(args.batch_id,
                       [&](const DeckExport&) { return uploads.begin(MOST_BYTES, announced); });
}

ExportFinishResult finish_export(AppContext& context, DeckExports& batches, const ExportFinishArgs& args)
{
    return batches.close(args.batch_id,
                         [&](const DeckExport& batch) { return close(context, batch, args.preflight); });
}

std::vector<DeckExportFile> exports_of_deck(AppContext& context, const IdArg& args)
{
    return list(context, "deck_id", args.id, "created_at DESC, file_name");
}

void settle_unfinished_exports(AppContext& context)
{
    for (const auto& root : context.database.query<std::string>("SELECT root_dir FROM projects"))
        platform::try_at_start(context, [&] { finish_arrivals(context, RULES, root); });
    platform::try_at_start(context, [&] { mark_unfinished(context); });
}

}
