/*
 * Stores the named series that belong to editorial lines. Creating and updating pass the name
 * through one check before the transaction opens, so a blank one reaches no table. Updating and
 * deleting learn from the number of changed rows whether the series exists: on zero the one
 * throws, the other returns false. Changes are announced through a callback handed to the
 * transaction.
 */
#include "library/archive/series.h"

#include "core/id.h"
#include "core/records/events.h"
#include "core/store/store.h"
#include "core/text.h"
#include "core/time.h"
#include "domain/records/kinds.h"
#include "domain/records/lines.h"

namespace vellamor::library
{

namespace
{

std::string checked_name(std::string_view typed)
{
    const std::string_view name = text::trim(typed);
    if (name.empty())
        throw AppError::invalid_input("La serie necesita un nombre.");
    return std::string(name);
}

void announce(AppContext& context, Transaction& transaction, EntityKind entity, const std::string& id)
{
    // Entity and id are captured by value, as the callback runs after this call has returned.
    transaction.after_commit([&context, entity, id] { entity_changed(context.events, entity, id); });
}

}

Series create_series(AppContext& context, const SeriesCreateArgs& args)
{
    const Series series = {.id = new_id(),
                           .line_id = args.line_id,
                           .name = checked_name(args.name),
                           .description = args.description,
                           .created_at = now_rfc3339()};
    context.database.write([&](Transaction& transaction) {
        if (!store::find(transaction, store::kind_of<EditorialLine>(), series.line_id))
            throw AppError::not_found("línea editorial");
        transaction.insert("series", series);
        announce(context, transaction, EntityKind::SERIES, series.id);
    });
    return series;
}

Series update_series(AppContext& context, const SeriesUpdateArgs& args)
{
    const std::string name = checked_name(args.name);
    return context.database.write([&](Transaction& transaction) {
        if (transaction.execute("UPDATE series SET name = ?, description = ? WHERE id = ?", name,
                                args.description, args.id) == 0)
            throw AppError::not_found("serie");
        announce(context, transaction, EntityKind::SERIES, args.id);
        // The update above has matched this id in the same transaction, so there is a row to take.
        return transaction.query_first<Series>("SELECT * FROM series WHERE id = ?", args.id).value();
    });
}

bool delete_series(AppContext& context, const IdArg& args)
{
    return context.database.write([&](Transaction& transaction) {
        if (transaction.execute("DELETE FROM series WHERE id = ?", args.id) == 0)
            return false;
        announce(context, transaction, EntityKind::SERIES, args.id);
        announce(context, transaction, EntityKind::PROJECT, args.id);
        return true;
    });
}

std::vector<Series> list_series(Queries& database, const std::optional<std::string>& line_id)
{
    // Without a line the first half holds for every row. NOCASE folds ASCII letters alone, so
    // «Ágora» comes after «Zoo».
    return database.query<Series>(
        "SELECT * FROM series WHERE ?1 IS NULL OR line_id = ?1 ORDER BY name COLLATE NOCASE", line_id);
}

}
