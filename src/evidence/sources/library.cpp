#include "evidence/sources/library.h"

#include "core/audit.h"
#include "core/store/store.h"
#include "core/time.h"
#include "domain/records/kinds.h"
#include "evidence/sources/rules.h"

#include <algorithm>

namespace vellamor::evidence
{

namespace
{

struct Validation {
    SourceProvider provider{};
    std::vector<SourceProvider> confirmed_by;
    SourceValidationStatus status{};
    std::uint32_t version = 0;
    std::vector<SourceNotice> notices;
};
RECORD(Validation, provider, confirmed_by, status, version, notices)

// A refresh changes neither what the source is nor what others have added to it.
SourceRecord replaced(const SourceRecord& stored, SourceRecord found)
{
    found.id = stored.id;
    found.retrieved_at = stored.retrieved_at;
    for (const auto member :
         {&SourceRecord::doi, &SourceRecord::pmid, &SourceRecord::pmcid, &SourceRecord::openalex_id})
        if (!(found.*member))
            found.*member = stored.*member;
    if (stored.text_availability == TextAvailability::FULL_TEXT)
        found.text_availability = TextAvailability::FULL_TEXT;
    for (const SourceProvider provider : stored.confirmed_by)
        if (provider != found.provider &&
            std::ranges::find(found.confirmed_by, provider) == found.confirmed_by.end())
            found.confirmed_by.push_back(provider);
    return found;
}

// A service that has told of the work and doesn't know it now has taken nothing back by that, least of all a
// retraction.
bool is_anybody_silent(const SourceRecord& stored, const SourceRecord& found)
{
    std::vector<SourceProvider> told = stored.confirmed_by;
    told.push_back(stored.provider);
    return std::ranges::any_of(told, [&](SourceProvider provider) {
        return provider != SourceProvider::ORCID && provider != found.provider &&
               std::ranges::find(found.confirmed_by, provider) == found.confirmed_by.end();
    });
}

SourceRecord completed(const SourceRecord& stored, const SourceRecord& found)
{
    SourceRecord source = stored;
    merge_from(source, found);
    source.validation_status = found.validation_status;
    source.validation_level = std::max(source.validation_level, found.validation_level);
    return source;
}

}

std::optional<SourceRecord> stored_work(Queries& database, const SourceRecord& work)
{
    for (const auto& [key, value] :
         {std::pair("doi", work.doi), {"pmid", work.pmid}, {"openalex_id", work.openalex_id}}) {
        if (!value)
            continue;
        for (SourceRecord& source : store::list_by<SourceRecord>(database, key, *value))
            if (!contradicts(source, work))
                return std::move(source);
    }
    return std::nullopt;
}

std::int64_t count_claims(Queries& database, const std::string& source_id)
{
    return database
        .query_first<std::int64_t>("SELECT count(*) FROM claims WHERE EXISTS (SELECT 1 FROM json_each(data, "
                                   "'$.links') WHERE value ->> '$.source_id' = ?)",
                                   source_id)
        .value_or(0);
}

SourceRecord keep(AppContext& context, Transaction& transaction, SourceRecord found, const Keeping& keeping)
{
    const auto stored = keeping.source_id
                            ? std::optional(store::get<SourceRecord>(transaction, *keeping.source_id))
                            : stored_work(transaction, found);
    std::ranges::sort(found.notices);
    SourceRecord source = std::move(found);
    if (stored) {
        // What was typed by hand is no word of a service.
        const bool is_replaced = (keeping.is_complete && !is_anybody_silent(*stored, source)) ||
                                 stored->provider == SourceProvider::MANUAL;
        source = is_replaced ? replaced(*stored, std::move(source)) : completed(*stored, source);
        source.version = stored->version + (differs_materially(source, *stored) ? 1 : 0);
    }
    source.last_checked_at = now_rfc3339();
    store::save(context, transaction, source);
    audit::record(transaction, {.kind = AuditKind::SOURCE_VALIDATED,
                                .subject = "source:" + source.id,
                                .detail = parse_json(to_json(Validation{.provider = source.provider,
                                                                        .confirmed_by = source.confirmed_by,
                                                                        .status = source.validation_status,
                                                                        .version = source.version,
                                                                        .notices = source.notices}))});
    return source;
}

}
