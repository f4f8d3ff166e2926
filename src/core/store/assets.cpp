#include "core/store/assets.h"

#include "core/error.h"

namespace vellamor::assets
{

Asset get(Queries& database, const std::string& id)
{
    auto asset = database.query_first<Asset>("SELECT * FROM assets WHERE id = ?", id);
    if (!asset)
        throw AppError::not_found("recurso");
    return std::move(*asset);
}

std::vector<Asset> list(Queries& database, const StoreListArgs& args)
{
    static constexpr std::string_view keys[] = {"kind", "class", "sha256", "project_id", "derived_from"};
    return list_rows<Asset>(database, {.table = "assets", .keys = keys, .time = "created_at"}, args.filter(),
                            args.usual_limit());
}

}
