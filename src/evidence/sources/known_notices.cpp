#include "evidence/sources/known_notices.h"

#include "core/store/store.h"
#include "domain/records/sources.h"
#include "evidence/sources/library.h"

#include <algorithm>

namespace vellamor::evidence
{

void keep_notices(AppContext& context, Queries& library)
{
    const auto warned = context.database.query<std::string>(
        "SELECT id FROM sources WHERE json_array_length(data, '$.notices') > 0");
    for (const std::string& id : warned) {
        const auto known = store::find<SourceRecord>(context, id);
        if (!known)
            continue;
        for (SourceRecord& source : stored_works(library, *known)) {
            if (source.last_checked_at >= known->last_checked_at)
                continue;
            const std::size_t before = source.notices.size();
            for (const SourceNotice notice : known->notices)
                if (std::ranges::find(source.notices, notice) == source.notices.end())
                    source.notices.push_back(notice);
            if (source.notices.size() == before)
                continue;
            std::ranges::sort(source.notices);
            // As when a service tells of it: who relies on the source learns of the change.
            source.version = std::max(source.version, known->version) + 1;
            source.last_checked_at = known->last_checked_at;
            library.execute("UPDATE sources SET data = ? WHERE id = ?", to_json(source), source.id);
        }
    }
}

}
