#include "editorial/profile/disclosures.h"

#include "core/day.h"
#include "core/id.h"
#include "core/store/store.h"
#include "core/text.h"
#include "core/time.h"
#include "domain/projects.h"
#include "domain/spanish/prose.h"

#include <fmt/format.h>

namespace vellamor::editorial
{

namespace
{

std::string usual_statement(const ConflictDisclosure& disclosure)
{
    return fmt::format("Declaro relación con {}: {}.", disclosure.entity, disclosure.relationship);
}

std::optional<std::string> checked_day(const std::optional<std::string>& day)
{
    if (!day || text::trim(*day).empty())
        return std::nullopt;
    if (!is_day(*day))
        throw AppError::invalid_input("Las fechas del periodo deben tener el formato AAAA-MM-DD.");
    return day;
}

}

ConflictDisclosure save_disclosure(AppContext& context, const ConflictDisclosureInput& input)
{
    ConflictDisclosure wanted = {.entity = std::string(text::trim(input.entity)),
                                 .relationship = std::string(text::trim(input.relationship)),
                                 .products = input.products,
                                 .topics = input.topics,
                                 .statement = std::string(text::trim(input.statement)),
                                 .sponsored_content = input.sponsored_content};
    if (wanted.entity.empty() || wanted.relationship.empty())
        throw AppError::invalid_input(
            "Indica la entidad y el tipo de relación (honorarios, asesoría, financiación…).");
    wanted.period_start = checked_day(input.period_start);
    wanted.period_end = checked_day(input.period_end);
    if (wanted.period_start && wanted.period_end && *wanted.period_end < *wanted.period_start)
        throw AppError::invalid_input("El fin del periodo es anterior al inicio.");
    prose::clean_list(wanted.products);
    prose::clean_list(wanted.topics);
    return context.database.write([&](Transaction& transaction) {
        wanted.identity_id = projects::current_identity(transaction).id;
        wanted.updated_at = now_rfc3339();
        bool is_own = !wanted.statement.empty();
        std::optional<ConflictDisclosure> stored;
        if (input.id) {
            stored = store::get<ConflictDisclosure>(transaction, *input.id);
            wanted.id = stored->id;
            wanted.created_at = stored->created_at;
            is_own = is_own && wanted.statement != usual_statement(*stored);
        } else {
            wanted.id = new_id();
            wanted.created_at = wanted.updated_at;
        }
        if (!is_own)
            wanted.statement = usual_statement(wanted);
        // Signatures may hold as long as it is older than they are.
        if (stored) {
            const std::string now = std::exchange(wanted.updated_at, stored->updated_at);
            if (to_json(wanted) == to_json(*stored))
                return wanted;
            wanted.updated_at = now;
        }
        store::save(context, transaction, wanted);
        return wanted;
    });
}

}
