#include "brand/sheets/sheets.h"

#include "brand/kit/derivation.h"
#include "brand/logos/import_checks.h"
#include "core/hash.h"
#include "core/platform.h"
#include "core/time.h"
#include "core/version.h"
#include "domain/projects.h"

#include <fcntl.h>
#include <fmt/format.h>
#include <spdlog/spdlog.h>

#include <algorithm>

namespace vellamor::brand
{

namespace
{

constexpr BatchRules RULES = {"brand_exports", "exportaciones/marca"};
constexpr std::uint64_t MIB = 1 << 20;

BrandExport add(const OpenSheet& sheet, BrandExportKind kind, std::string title, const auto& contents)
{
    constexpr std::string_view ENDINGS[] = {".pdf", ".svg", ".png", ".json", ".json"};
    BatchFile file = sheet.folder.add(
        NewBatchFile{.title = std::move(title),
                     .ending = entry_of(ENDINGS, kind),
                     .own_columns = {{"kit_revision", Json(sheet.revision)}, {"kind", Json(to_text(kind))}}},
        contents);
    return {.id = std::move(file.id),
            .batch_id = std::move(file.batch_id),
            .kit_revision = sheet.revision,
            .kind = kind,
            .file_name = std::move(file.file_name),
            .path = std::move(file.path),
            .size_bytes = file.size_bytes,
            .sha256 = std::move(file.sha256),
            .created_at = std::move(file.created_at),
            .present = true};
}

std::vector<BrandExport> files_of(Queries& database, const std::string& batch_id)
{
    auto files = database.query<BrandExport>(
        "SELECT *, 0 AS present FROM brand_exports WHERE batch_id = ? ORDER BY file_name", batch_id);
    for (BrandExport& file : files) {
        std::error_code unreachable;
        file.present = std::filesystem::is_regular_file(file.path, unreachable);
    }
    return files;
}

// The logo as others can use it in any size.
std::vector<std::pair<std::string, std::string>> vector_logos(const KitDerivation& derived)
{
    std::vector<std::pair<std::string, std::string>> logos;
    if (!derived.logos)
        return logos;
    for (const LogoVariant& variant : derived.logos->variants)
        logos.emplace_back(logo_name(variant.variant), variant.svg);
    logos.emplace_back("monograma", derived.logos->mark.svg);
    return logos;
}

void add_imported_logo(AppContext& context, const OpenSheet& sheet, const LogoAsset& logo,
                       std::vector<BrandExport>& files)
{
    if (logo.format != "SVG" && logo.format != "PNG")
        return;
    const CheckedLogo checked = check_logo(read_file(context.folders.open(logo.path, O_RDONLY)));
    files.push_back(add(sheet, checked.format == "SVG" ? BrandExportKind::SVG : BrandExportKind::PNG,
                        "logotipo", std::string_view(checked.contents)));
}

bool is_pdf(std::string_view contents)
{
    constexpr std::size_t END = 1024;
    return contents.starts_with("%PDF-") &&
           contents.substr(contents.size() - std::min(contents.size(), END)).find("%%EOF") != contents.npos;
}

void check_file(std::string_view contents, BrandExportKind kind)
{
    const auto is_png = [&] {
        try {
            return check_logo(contents).format == "PNG";
        } catch (const AppError&) {
            return false;
        }
    };
    if (!(kind == BrandExportKind::PDF ? is_pdf(contents) : is_png()))
        throw AppError(ErrorCode::INTEGRITY,
                       "El archivo recibido no corresponde al formato indicado y se ha descartado.")
            .with_detail(fmt::format("formato declarado: {}", to_text(kind)));
}

Json manifest_of(const OpenSheet& sheet, const std::vector<BrandExport>& files)
{
    using boost::json::object;
    boost::json::array listed;
    for (const BrandExport& file : files)
        listed.push_back(object{{"archivo", file.file_name},
                                {"bytes", file.size_bytes},
                                {"sha256", file.sha256},
                                {"tipo", to_text(file.kind)}});
    return object{{"archivos", listed},
                  {"avisos", {REGISTRY_NOTICE}},
                  {"esquema", 1},
                  {"generado_con", fmt::format("Vellamor {}", APP_VERSION)},
                  {"generado_el", now_rfc3339()},
                  {"marca", object{{"lema", sheet.kit.tagline},
                                   {"nombre", sheet.kit.public_name},
                                   {"revision", sheet.revision}}}};
}

SheetBatch finish(AppContext& context, const OpenSheet& sheet)
{
    const auto files = files_of(context, sheet.folder.id);
    if (std::ranges::find(files, BrandExportKind::PDF, &BrandExport::kind) == files.end())
        throw AppError::invalid_input("La hoja de marca en PDF no ha llegado: el lote no se cierra.")
            .with_recovery("Vuelve a exportar la hoja de marca.");
    if (const auto missing = std::ranges::find(files, false, &BrandExport::present); missing != files.end())
        throw AppError(ErrorCode::INTEGRITY,
                       fmt::format("Falta en disco «{}»: el lote no se cierra.", missing->file_name));
    add(sheet, BrandExportKind::MANIFEST, "manifiesto",
        std::string_view(to_indented_json(manifest_of(sheet, files))));
    return {sheet.folder.id, sheet.folder.path, files_of(context, sheet.folder.id)};
}

// Without its manifest an export shows half a brand: it failed, or the program ended in its midst.
void remove_unfinished(AppContext& context)
{
    const auto files = context.database.query<BrandExport>(
        "SELECT *, 0 AS present FROM brand_exports WHERE batch_id NOT IN (SELECT batch_id FROM brand_exports "
        "WHERE kind = 'MANIFEST')");
    for (const BrandExport& file : files)
        try {
            const std::filesystem::path path = context.folders.authorize_path(file.path);
            // Its disk may come back.
            if (!std::filesystem::exists(path.parent_path()))
                continue;
            // What somebody has changed since is his.
            if (std::filesystem::exists(path) && sha256_file(FileHandle(path, O_RDONLY)) == file.sha256)
                std::filesystem::remove(path);
            context.database.execute("DELETE FROM brand_exports WHERE id = ?", file.id);
        } catch (const std::exception& failure) {
            spdlog::warn("una hoja de marca a medias se queda hasta el próximo inicio: {}", failure.what());
        }
}

void remove_empty_folders(const std::filesystem::path& parent)
{
    std::error_code unreachable;
    std::vector<std::filesystem::path> folders;
    for (const auto& entry : std::filesystem::directory_iterator(parent, unreachable))
        if (entry.is_directory(unreachable))
            folders.push_back(entry.path());
    for (const std::filesystem::path& folder : folders) {
        std::error_code not_empty;
        std::filesystem::remove(folder, not_empty);
    }
}

}

SheetBatchOpened begin_sheet(AppContext& context, Sheets& sheets, const SheetBeginArgs& args)
{
    auto stored = stored_kit(context, projects::current_identity(context).id);
    if (!stored)
        throw AppError::invalid_input("Todavía no has guardado la marca: no hay nada que exportar.")
            .with_recovery("Guarda la marca y vuelve a exportar la hoja.");
    const Project project =
        args.project_id ? projects::get(context, *args.project_id) : projects::default_project(context);
    const KitDerivation derived = derive(context, stored->kit);
    if (std::holds_alternative<GeneratedLogo>(stored->kit.logo) && derived.logo_error)
        throw AppError::invalid_input("No se ha podido dibujar el logotipo.")
            .with_recovery(*derived.logo_error);
    const OpenSheet sheet = {.folder = {context, RULES, projects::folder_of(project),
                                        batch_name(static_cast<std::uint32_t>(stored->revision))},
                             .revision = stored->revision,
                             .kit = std::move(stored->kit)};
    SheetBatchOpened opened = {.batch_id = sheet.folder.id,
                               .kit_revision = sheet.revision,
                               .dir = sheet.folder.path,
                               .kit = sheet.kit};
    opened.files.push_back(
        add(sheet, BrandExportKind::TOKENS, "tokens", std::string_view(to_indented_json(derived.tokens))));
    for (const auto& [name, svg] : vector_logos(derived))
        opened.files.push_back(add(sheet, BrandExportKind::SVG, name, std::string_view(svg)));
    if (derived.imported_logo)
        add_imported_logo(context, sheet, *derived.imported_logo, opened.files);
    sheets.open(sheet.folder.id, sheet);
    return opened;
}

UploadTicket begin_sheet_file(Sheets& sheets, Uploads& uploads, const SheetFileBeginArgs& args)
{
    // Fails when it is closed.
    sheets.use(args.batch_id, [](const OpenSheet&) { return true; });
    if (args.kind != BrandExportKind::PDF && args.kind != BrandExportKind::PNG)
        throw AppError::invalid_input("Solo se reciben el PDF y los PNG; el resto lo escribe Vellamor.");
    return uploads.begin((args.kind == BrandExportKind::PDF ? 64 : 32) * MIB, args);
}

BrandExport receive_sheet_file(Sheets& sheets, const ReceivedFile& file)
{
    const auto* announced = std::any_cast<SheetFileBeginArgs>(&file.details);
    if (!announced)
        throw AppError::invalid_input("La transferencia no corresponde a la hoja de marca.");
    return sheets.use(announced->batch_id, [&](const OpenSheet& sheet) {
        check_file(read_file(file.path), announced->kind);
        const std::string stem = std::filesystem::path(announced->file_name).filename().stem();
        return add(sheet, announced->kind, stem.empty() ? "archivo" : projects::folder_name(stem), file);
    });
}

std::optional<SheetBatch> latest_sheet(AppContext& context)
{
    const auto manifest = context.database.query_first<BrandExport>(
        "SELECT *, 0 AS present FROM brand_exports WHERE kind = 'MANIFEST' ORDER BY created_at DESC, id DESC "
        "LIMIT 1");
    if (!manifest)
        return std::nullopt;
    return SheetBatch{manifest->batch_id, std::filesystem::path(manifest->path).parent_path(),
                      files_of(context, manifest->batch_id)};
}

SheetBatch finish_sheet(AppContext& context, Sheets& sheets, const SheetFinishArgs& args)
{
    return sheets.close(args.batch_id, [&](const OpenSheet& sheet) { return finish(context, sheet); });
}

void remove_unfinished_sheets(AppContext& context)
{
    const auto roots = context.database.query<std::string>("SELECT root_dir FROM projects");
    for (const auto& root : roots)
        platform::try_at_start(context, [&] { finish_arrivals(context, RULES, root); });
    platform::try_at_start(context, [&] { remove_unfinished(context); });
    for (const auto& root : roots)
        platform::try_at_start(context,
                               [&] { remove_empty_folders(std::filesystem::path(root) / RULES.folder); });
}

}
