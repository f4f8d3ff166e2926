#include "evidence/sources/deletion.h"

#include "core/store/store.h"
#include "domain/records/sources.h"
#include "evidence/guardian/watches.h"
#include "evidence/sources/library.h"

namespace vellamor::evidence
{

bool delete_source(AppContext& context, const std::string& id)
{
    return context.database.write([&](Transaction& transaction) {
        const auto claims =
            transaction
                .query_first<std::int64_t>("SELECT count(*) FROM claims WHERE EXISTS (SELECT 1 FROM "
                                           "json_each(data, '$.links') WHERE value ->> '$.source_id' = ?)",
                                           id)
                .value_or(0);
        if (claims > 0)
            throw AppError::conflict(fmt::format(
                "Esta fuente respalda {} afirmación(es). Desenlázala antes de eliminarla.", claims));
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
