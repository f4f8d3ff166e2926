#include "evidence/sources/deletion.h"

#include "core/store/store.h"
#include "domain/records/sources.h"
#include "domain/wording.h"
#include "evidence/guardian/watches.h"
#include "evidence/sources/library.h"

namespace vellamor::evidence
{

// What names it beside the claims: a text, an edit or a deck, which would point at nothing.
static std::optional<std::string> citing_title(Queries& database, const std::string& id)
{
    return database.query_first<std::string>("SELECT coalesce(data ->> 'title', '') FROM (SELECT data FROM "
                                             "scripts UNION ALL SELECT data FROM edls "
                                             "UNION ALL SELECT data FROM decks) WHERE instr(data, ?)",
                                             fmt::format("\"{}\"", id));
}

bool delete_source(AppContext& context, const std::string& id)
{
    return context.database.write([&](Transaction& transaction) {
        if (const auto claims = count_claims(transaction, id); claims > 0)
            throw AppError::conflict(fmt::format("Esta fuente respalda {}. Desenlázala antes de eliminarla.",
                                                 wording::count(claims, "afirmación", "afirmaciones")));
        if (const auto title = citing_title(transaction, id))
            throw AppError::conflict(fmt::format("«{}» cita esta fuente.", *title))
                .with_recovery(
                    "Quítala de allí antes de eliminarla. Puede estar archivado o en la papelera.");
        const auto source = store::find<SourceRecord>(transaction, id);
        if (!source)
            return false;
        store::remove<SourceRecord>(context, transaction, id);
        if (!stored_work(transaction, *source))
            stop_watching(context, transaction, *source);
        return true;
    });
}

}
