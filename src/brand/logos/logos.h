#pragma once

#include "brand/files.h"
#include "brand/kit/rules.h"
#include "brand/logos/drawing.h"

namespace vellamor::brand
{

struct LogoAsset {
    std::string asset_id;
    std::string format;
    std::string path;
    std::string sha256;
    std::uint32_t width = 0;
    std::uint32_t height = 0;
    std::string original_name;
    std::string license;
    std::optional<std::string> source_url;
    // What importing it has left out.
    std::vector<std::string> notes;
    // Whether its file is still there, and can be drawn.
    bool present = false;
    // Why it can't be shown.
    std::optional<std::string> problem;
};
RECORD(LogoAsset, asset_id, format, path, sha256, width, height, original_name, license, source_url, notes,
       present, problem)

// Also one that only the profile knows.
std::optional<LogoAsset> find_logo(Queries& database, const std::string& id);
// Those that the author has imported, the newest first, and that of his profile.
std::vector<LogoAsset> list_logos(Queries& database, const std::optional<std::string>& of_profile);

// A new file as it is stored: in the table of logos, and among all files of the system.
struct NewLogo {
    std::string id;
    std::string_view origin;
    std::string_view format;
    std::filesystem::path path;
    std::string sha256;
    std::size_t size_bytes = 0;
    std::uint32_t width = 0;
    std::uint32_t height = 0;
    std::string original_name;
    std::string license;
    std::optional<std::string> source_url;
    std::vector<std::string> notes;
};

void enter_logo(AppContext& context, Transaction& transaction, const NewLogo& logo);

// The logo of a kit as the profile names it. For a generated one, its files are part of it.
class KitLogo
{
public:
    // Fails when the kit's logo can't be used any more. Writes nothing yet.
    KitLogo(AppContext& context, const BrandKit& kit, const KitFonts& fonts);

    const ChosenLogo& chosen() const { return logo; }

    // Of a generated one.
    std::optional<LogoSet> drawing;

    void write_files();
    // Also takes out those that earlier kits had.
    void enter(Transaction& transaction);
    // After the transaction.
    void put_in_place();

private:
    void use_imported(const std::string& id);

    AppContext& context;
    ChosenLogo logo;
    std::vector<std::pair<NewLogo, std::string>> drawn;
    std::vector<ArrivingFile> arriving;
    std::vector<std::string> replaced;
};

}
