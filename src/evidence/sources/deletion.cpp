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
        if (const auto claims = count_claims(transaction, id); claims > 0)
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
