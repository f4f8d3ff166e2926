#include "brand/imports.h"

#include "brand/logos/import_checks.h"
#include "core/hash.h"
#include "core/text.h"
#include "core/time.h"
#include "core/whole_picture.h"
#include "domain/projects.h"
#include "domain/records/kinds.h"

#include <fmt/format.h>

namespace vellamor::brand
{

namespace
{

constexpr std::uint64_t MOST_FONT_BYTES = 16 << 20;
constexpr std::uint64_t MOST_LOGO_BYTES = 5 << 20;

// What is said of a file before it comes.
struct Terms {
    std::string original_name;
    std::string license;
    std::optional<std::string> source_url;
};

struct FontTerms : Terms {
};

struct LogoTerms : Terms {
};

std::optional<std::string> checked_address(const std::optional<std::string>& typed)
{
    constexpr std::size_t LONGEST = 500;
    const std::string address(text::trim(typed.value_or("")));
    if (address.empty())
        return std::nullopt;
    if (!(address.starts_with("https://") || address.starts_with("http://")) ||
        text::length(address) > LONGEST)
        throw AppError::invalid_input("El enlace de origen debe empezar por https:// o http://.");
    return address;
}

Terms checked_terms(const ImportBeginArgs& args, std::string_view of_what)
{
    constexpr std::size_t LONGEST_LICENSE = 200;
    const std::string license(text::trim(args.license));
    if (license.empty())
        throw AppError::invalid_input(fmt::format(
            "Indica la licencia o la titularidad {} (por ejemplo «Propio» o «SIL OFL 1.1»).", of_what));
    if (text::length(license) > LONGEST_LICENSE)
        throw AppError::invalid_input("La licencia declarada no puede pasar de 200 caracteres.");
    return {projects::folder_name(args.original_name), license, checked_address(args.source_url)};
}

// Kits name a file by the id of its row, so it goes back to where it was.
void put_back(AppContext& context, const std::string& path, std::string_view bytes)
{
    ArrivingFile(context, path, bytes).put_in_place();
}

void enter_font(Transaction& transaction, const std::string& id, const std::string& path,
                const FontFacts& facts, const ReceivedFile& file, const Terms& terms)
{
    transaction.execute(
        "INSERT INTO brand_fonts (id, family, style, display_name, weight, italic, format, path, sha256, "
        "size_bytes, original_name, license, source_url, embedding, subsetting, missing_glyphs, created_at) "
        "VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)",
        id, facts.family, facts.style, facts.display_name, facts.weight, facts.italic, facts.format, path,
        file.sha256, file.size, terms.original_name, terms.license, terms.source_url, facts.embedding,
        facts.subsetting, facts.missing_glyphs, now_rfc3339());
}

}

ImportedFont import_font(AppContext& context, BrandChanges& changes, const ReceivedFile& file)
{
    const auto* terms = std::any_cast<FontTerms>(&file.details);
    if (!terms)
        throw AppError::invalid_input("La transferencia no corresponde a una tipografía.");
    const std::string bytes = read_file(file.path);
    const FontFacts facts = inspect_font(bytes);
    const WriterQueue::Turn turn(changes.queue);
    if (const auto known = find_font(context, "sha256", file.sha256)) {
        if (!known->present)
            put_back(context, known->path, bytes);
        entity_changed(context.events, EntityKind::BRAND_FONT, known->id);
        return get_font(context, known->id);
    }
    const std::string id = id_of(file.sha256);
    const auto folder = facts.format == FontFormat::WOFF2 ? web_fonts_folder(context) : fonts_folder(context);
    const auto path = folder / fmt::format("{}.{}", id, text::lower(to_text(facts.format)));
    ArrivingFile arriving(context, path, bytes);
    context.database.write([&](Transaction& transaction) {
        enter_font(transaction, id, path, facts, file, *terms);
        transaction.after_commit(
            [&context, id] { entity_changed(context.events, EntityKind::BRAND_FONT, id); });
    });
    arriving.put_in_place();
    return get_font(context, id);
}

bool delete_font(AppContext& context, BrandChanges& changes, const IdArg& args)
{
    const WriterQueue::Turn turn(changes.queue);
    const ImportedFont font = get_font(context, args.id);
    const auto stored = stored_kit(context, projects::current_identity(context).id);
    if (stored && uses(stored->kit.typography, font.id))
        throw AppError::conflict("La marca guardada usa esta tipografía.")
            .with_recovery("Elige otra tipografía, guarda la marca y vuelve a quitarla.");
    DepartingFile file(context, font.path);
    context.database.write([&](Transaction& transaction) {
        transaction.execute("DELETE FROM brand_fonts WHERE id = ?", font.id);
        remember_removed_font(transaction, font);
        transaction.after_commit(
            [&context, id = font.id] { entity_changed(context.events, EntityKind::BRAND_FONT, id); });
    });
    file.remove();
    return true;
}

LogoAsset import_logo(AppContext& context, BrandChanges& changes, const ReceivedFile& file)
{
    const auto* terms = std::any_cast<LogoTerms>(&file.details);
    if (!terms)
        throw AppError::invalid_input("La transferencia no corresponde a un logotipo.");
    CheckedLogo checked = check_logo(read_file(file.path));
    require_whole_picture(checked.contents);
    const std::string hash = sha256(checked.contents);
    const std::string id = id_of(hash);
    const WriterQueue::Turn turn(changes.queue);
    if (const auto known = find_logo(context, id)) {
        if (!known->present)
            put_back(context, known->path, checked.contents);
    } else {
        const NewLogo logo = {.id = id,
                              .origin = "IMPORTED",
                              .format = checked.format,
                              .path = logos_folder(context) /
                                      fmt::format("{}.{}", id, text::lower(checked.format)),
                              .sha256 = hash,
                              .size_bytes = checked.contents.size(),
                              .width = checked.width,
                              .height = checked.height,
                              .original_name = terms->original_name,
                              .license = terms->license,
                              .source_url = terms->source_url,
                              .notes = std::move(checked.notes)};
        ArrivingFile arriving(context, logo.path, checked.contents);
        context.database.write([&](Transaction& transaction) { enter_logo(context, transaction, logo); });
        arriving.put_in_place();
    }
    entity_changed(context.events, EntityKind::BRAND_LOGO, id);
    return *find_logo(context, id);
}

UploadTicket begin_font(Uploads& uploads, const ImportBeginArgs& args)
{
    return uploads.begin(MOST_FONT_BYTES, FontTerms{checked_terms(args, "de la tipografía")});
}

UploadTicket begin_logo(Uploads& uploads, const ImportBeginArgs& args)
{
    return uploads.begin(MOST_LOGO_BYTES, LogoTerms{checked_terms(args, "del logotipo")});
}

}
