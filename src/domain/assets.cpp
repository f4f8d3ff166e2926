#include "domain/assets.h"

#include "core/error.h"
#include "core/id.h"
#include "core/time.h"

namespace vellamor::assets
{

Asset save(AppContext& context, Transaction& transaction, Asset asset)
{
    if (asset.id.empty())
        asset.id = new_id();
    if (asset.created_at.empty())
        asset.created_at = now_rfc3339();
    transaction.insert_or_update("assets", asset);
    transaction.after_commit(
        [&context, id = asset.id] { entity_changed(context.events, EntityKind::ASSET, id); });
    return asset;
}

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
