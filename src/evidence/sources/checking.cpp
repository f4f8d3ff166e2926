#include "evidence/sources/checking.h"

#include "core/store/store.h"
#include "core/time.h"
#include "evidence/services/lookup.h"
#include "evidence/sources/declared.h"
#include "evidence/sources/library.h"
#include "evidence/sources/rules.h"

#include <algorithm>

namespace vellamor::evidence
{

namespace
{

AppError unknown_identifier_error(const identifiers::SourceIdentifier& identifier)
{
    return AppError(ErrorCode::NOT_FOUND,
                    fmt::format("Ningún proveedor oficial conoce el {}. No se ha creado ninguna referencia.",
                                identifier.label()))
        .with_recovery("Revisa el identificador. Si la fuente no tiene DOI ni PMID, añádela como referencia "
                       "manual: quedará marcada como no verificada.");
}

RevalidationOutcome compare(const SourceRecord& before, SourceRecord now, RevalidationResult outcome,
                            std::vector<SourceProvider> silent = {})
{
    RevalidationOutcome result = {.outcome = silent.empty() ? outcome : RevalidationResult::PARTIAL,
                                  .changed = now.version != before.version,
                                  .silent = std::move(silent)};
    for (const SourceNotice notice : now.notices)
        if (std::ranges::find(before.notices, notice) == before.notices.end())
            result.new_notices.push_back(notice);
    result.source = std::move(now);
    return result;
}

}

bool was_checked(const SourceRecord& source)
{
    return source.validation_status != SourceValidationStatus::PENDING &&
           source.validation_status != SourceValidationStatus::UNREACHABLE;
}

const std::string& consulted_at(const SourceRecord& source)
{
    return source.last_checked_at.empty() ? source.retrieved_at : source.last_checked_at;
}

SourceRecord resolve_source(Requests& requests, const std::string& text, const JobHandle& job,
                            Silence* silence)
{
    const auto identifier = identifiers::normalize_identifier(text);
    if (!identifier)
        throw AppError::invalid_input("Eso no es un DOI ni un PMID.")
            .with_recovery(
                "Escribe un DOI (10.xxxx/…) o un PMID (solo dígitos), o usa la búsqueda por texto.");
    AppContext& context = requests.context;
    const WorkIdentifiers known = identifiers_of(*identifier);
    Lookup lookup = find_work(requests, known, job, silence);
    if (lookup.is_unknown())
        throw unknown_identifier_error(*identifier);
    if (lookup.work)
        return context.database.write([&](Transaction& transaction) {
            return keep(context, transaction, *lookup.work,
                        {.told = lookup.told,
                         .is_complete = !lookup.failure,
                         .is_notice_unknown = !lookup.silent.empty()});
        });
    // What is in the library is there without a connection too.
    if (auto stored =
            stored_work(context, {.doi = known.doi, .pmid = known.pmid, .openalex_id = known.openalex_id}))
        return *std::move(stored);
    throw *lookup.failure;
}

RevalidationOutcome revalidate_source(Requests& requests, const std::string& id, const JobHandle& job,
                                      Silence* silence)
{
    AppContext& context = requests.context;
    const auto before = store::get<SourceRecord>(context, id);
    const WorkIdentifiers known = identifiers_of(before);
    if (known.empty()) {
        const auto identifier = declared_identifier(context, id);
        if (!identifier)
            return {.source = before, .outcome = RevalidationResult::SKIPPED};
        const auto now = check_declared_again(requests, before, *identifier, job);
        if (!now)
            return {.source = before, .outcome = RevalidationResult::OFFLINE};
        return compare(before, now->source,
                       now->source.validation_status == SourceValidationStatus::NOT_FOUND
                           ? RevalidationResult::NOT_FOUND
                           : RevalidationResult::OK,
                       now->silent);
    }

    Lookup lookup = find_work(requests, known, job, silence);
    if (lookup.is_unknown())
        return compare(before, context.database.write([&](Transaction& transaction) {
            return keep_as_unknown(context, transaction, id);
        }),
                       RevalidationResult::NOT_FOUND);
    if (!lookup.work)
        return {.source = before, .outcome = RevalidationResult::OFFLINE};
    const SourceRecord now = context.database.write([&](Transaction& transaction) {
        return keep(context, transaction, *lookup.work,
                    {.told = lookup.told,
                     .is_complete = !lookup.failure,
                     .is_notice_unknown = !lookup.silent.empty(),
                     .source_id = id});
    });
    return compare(before, now, RevalidationResult::OK, std::move(lookup.silent));
}

RevalidationSummary revalidate_all(Requests& requests, const JobHandle& job)
{
    AppContext& context = requests.context;
    const auto ids = context.database.query<std::string>(
        "SELECT id FROM sources ORDER BY json_extract(data, '$.last_checked_at'), id");
    RevalidationSummary summary;
    Silence silence;
    for (std::size_t index = 0; index < ids.size(); ++index) {
        job.check_cancelled();
        job.progress(static_cast<double>(index) / static_cast<double>(ids.size()), "Revalidando fuentes");
        RevalidationOutcome checked;
        try {
            checked = revalidate_source(requests, ids[index], job, &silence);
        } catch (const AppError& error) {
            // Somebody has deleted it meanwhile.
            if (error.code == ErrorCode::NOT_FOUND)
                continue;
            throw;
        }
        summary.changed += checked.changed ? 1 : 0;
        for (const SourceProvider service : checked.silent)
            if (std::ranges::find(summary.silent, service) == summary.silent.end())
                summary.silent.push_back(service);
        switch (checked.outcome) {
        case RevalidationResult::OFFLINE:
            ++summary.offline;
            break;
        case RevalidationResult::SKIPPED:
            ++summary.skipped;
            continue;
        case RevalidationResult::PARTIAL:
            ++summary.partial;
            break;
        default:
            ++summary.checked;
        }
        if (silence.is_total() || context.egress.is_offline()) {
            summary.offline += static_cast<std::uint32_t>(ids.size() - index - 1);
            break;
        }
    }
    return summary;
}

}
