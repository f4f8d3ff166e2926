#include "slides/images/images.h"

#include "core/hash.h"
#include "core/id.h"
#include "core/platform.h"
#include "core/store/store.h"
#include "core/taken_name.h"
#include "core/text.h"
#include "core/time.h"
#include "core/unfinished_folder.h"
#include "core/whole_picture.h"
#include "domain/projects.h"
#include "domain/records/decks.h"
#include "slides/images/picture_size.h"

#include <fmt/format.h>

#include <fcntl.h>

namespace vellamor::slides
{

namespace
{

constexpr std::uint64_t MOST_BYTES = 25 << 20;

constexpr std::string_view COLUMNS = "SELECT *, 0 AS present FROM deck_images WHERE project_id = ?";

bool is_present(const DeckImage& image)
{
    std::error_code unreachable;
    return std::filesystem::is_regular_file(image.path, unreachable);
}

// What is said of a picture before its file comes.
struct ImageOrigin {
    std::string project_id;
    std::string original_name;
    std::string license;
    std::optional<std::string> source_url;
};

std::optional<std::string> checked_address(const std::optional<std::string>& typed)
{
    constexpr std::size_t LONGEST = 2000;
    const std::string address(text::trim(typed.value_or("")));
    if (address.empty())
        return std::nullopt;
    if (!(address.starts_with("https://") || address.starts_with("http://")) ||
        text::length(address) > LONGEST)
        throw AppError::invalid_input("La dirección de origen de la imagen no es válida.");
    return address;
}

ImageOrigin origin_of(AppContext& context, const ImageUploadBeginArgs& args)
{
    constexpr std::size_t LONGEST_NAME = 200;
    const std::string license(text::trim(args.license));
    if (license.empty())
        throw AppError::invalid_input("Indica la licencia o el origen del derecho de uso de la imagen.")
            .with_recovery("Por ejemplo: «Elaboración propia», «CC BY 4.0» o «Cedida por…».");
    return {.project_id = store::get<Deck>(context, args.deck_id).project_id,
            .original_name = std::string(text::first_characters(args.original_name, LONGEST_NAME)),
            .license = license,
            .source_url = checked_address(args.source_url)};
}

std::filesystem::path folder_in(const std::filesystem::path& project)
{
    return project / "documentos" / "laminas" / "imagenes";
}

std::optional<DeckImage> find_image(Queries& database, const std::string& project_id,
                                    const std::string& sha256)
{
    return database.query_first<DeckImage>(fmt::format("{} AND sha256 = ?", COLUMNS), project_id, sha256);
}

// Decks name a picture by its path, so it goes back to where it was.
void put_back(AppContext& context, const DeckImage& image, std::string_view bytes)
{
    const std::filesystem::path path = context.folders.authorize_path(image.path);
    const std::string ending = path.extension();
    const TakenName name(path.parent_path(), path.stem().string(), "", {ending});
    PendingFile file(path, name.hidden_file(ending));
    file.write(bytes);
    file.put_in_place();
}

// Says which one the project has now: somebody may have imported the same picture meanwhile.
DeckImage add_image(Transaction& transaction, const DeckImage& image)
{
    if (auto first = find_image(transaction, image.project_id, image.sha256))
        return std::move(*first);
    transaction.execute(
        "INSERT INTO deck_images (id, project_id, path, sha256, mime, size_bytes, width, height, "
        "original_name, license, source_url, created_at) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)",
        image.id, image.project_id, image.path, image.sha256, image.mime, image.size_bytes, image.width,
        image.height, image.original_name, image.license, image.source_url, image.created_at);
    return image;
}

// The file and its row come together or not at all.
DeckImage add_with_file(AppContext& context, DeckImage image, std::string_view bytes)
{
    const auto folder =
        context.folders.authorize_path(folder_in(folder_of_project(context, image.project_id)));
    const std::string stem = std::filesystem::path(image.original_name).stem();
    const std::string name = fmt::format("{} [{}]", projects::folder_name(stem.empty() ? "imagen" : stem),
                                         image.sha256.substr(0, 8));
    const std::string_view ending = image.mime == "image/jpeg" ? ".jpg" : ".png";
    while (true) {
        const TakenName taken(folder, name, "", {ending});
        UnfinishedFolder unstored(context, taken.file(ending));
        PendingFile file(taken.file(ending), taken.hidden_file(ending));
        file.write(bytes);
        const bool is_placed = file.put_in_place_if_free();
        image.path = taken.file(ending);
        const auto stored = context.database.write([&](Transaction& transaction) {
            const auto stored = is_placed ? std::optional(add_image(transaction, image)) : std::nullopt;
            // What has taken the name meanwhile is somebody else's.
            if (!stored || stored->path == image.path)
                unstored.keep(transaction);
            return stored;
        });
        if (stored)
            return *stored;
    }
}

}

std::filesystem::path folder_of_project(Queries& database, const std::string& project_id)
{
    const auto project = database.query_first<Project>("SELECT * FROM projects WHERE id = ?", project_id);
    if (!project)
        throw AppError::not_found("proyecto");
    return projects::folder_of(*project);
}

DeckImage import_image(AppContext& context, const ReceivedFile& file)
{
    const auto* origin = std::any_cast<ImageOrigin>(&file.details);
    if (!origin)
        throw AppError::invalid_input("La transferencia no corresponde a una imagen.");
    const std::string bytes = still_picture(read_file(file.path));
    const PictureSize size = picture_size(bytes);
    require_whole_picture(bytes);
    const std::string hash = bytes.size() == file.size ? file.sha256 : sha256(bytes);
    if (auto known = find_image(context, origin->project_id, hash)) {
        if (!is_present(*known))
            put_back(context, *known, bytes);
        known->present = true;
        return std::move(*known);
    }
    DeckImage image = {.id = new_id(),
                       .project_id = origin->project_id,
                       .sha256 = hash,
                       .mime = size.is_jpeg ? "image/jpeg" : "image/png",
                       .size_bytes = bytes.size(),
                       .width = size.width,
                       .height = size.height,
                       .original_name = origin->original_name,
                       .license = origin->license,
                       .source_url = origin->source_url,
                       .created_at = now_rfc3339()};
    DeckImage stored = add_with_file(context, std::move(image), bytes);
    stored.present = true;
    return stored;
}

DeckImage copy_image(AppContext& context, const DeckImage& image, const std::string& project_id)
{
    const bool is_here = is_present(image);
    const auto bytes = [&] { return read_file(context.folders.open(image.path, O_RDONLY)); };
    if (auto known = find_image(context, project_id, image.sha256)) {
        if (is_here && !is_present(*known))
            put_back(context, *known, bytes());
        return *std::move(known);
    }
    DeckImage copy = image;
    copy.id = new_id();
    copy.project_id = project_id;
    if (is_here)
        return add_with_file(context, std::move(copy), bytes());
    // Whoever imports it again puts it there.
    copy.path =
        folder_in(folder_of_project(context, project_id)) / std::filesystem::path(image.path).filename();
    return context.database.write([&](Transaction& transaction) { return add_image(transaction, copy); });
}

std::vector<DeckImage> list_images(AppContext& context, const ProjectIdArg& args)
{
    auto images = context.database.query<DeckImage>(
        fmt::format("{} ORDER BY created_at DESC, id DESC", COLUMNS), args.project_id);
    for (DeckImage& image : images)
        image.present = is_present(image);
    return images;
}

void remove_half_written_images(AppContext& context)
{
    for (const auto& root : context.database.query<std::string>("SELECT root_dir FROM projects"))
        platform::try_at_start(context, [&] {
            std::error_code unreachable;
            if (const auto folder = folder_in(root); std::filesystem::is_directory(folder, unreachable))
                remove_hidden_files(folder);
        });
}

UploadTicket begin_image(AppContext& context, Uploads& uploads, const ImageUploadBeginArgs& args)
{
    return uploads.begin(MOST_BYTES, origin_of(context, args));
}

}
