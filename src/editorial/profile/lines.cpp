#include "editorial/profile/lines.h"

#include "core/id.h"
#include "core/store/history.h"
#include "core/store/store.h"
#include "core/text.h"
#include "core/time.h"
#include "domain/merge.h"
#include "domain/projects.h"
#include "domain/records/ideas.h"
#include "domain/services/outside_questions.h"
#include "domain/spanish/prose.h"

#include <fmt/ranges.h>

#include <algorithm>

namespace vellamor::editorial
{

namespace
{

constexpr std::uint16_t LONGEST_CADENCE = 365;

void check_free(Transaction& transaction, const EditorialLine& line)
{
    const std::string name = prose::lower_plain_vowels(line.name);
    for (const EditorialLine& other :
         store::list_by<EditorialLine>(transaction, "identity_id", line.identity_id))
        if (other.id != line.id && prose::lower_plain_vowels(other.name) == name)
            throw AppError::conflict("Ya existe una línea editorial con ese nombre.");
}

EditorialLine with_newer_changes(Transaction& transaction, const EditorialLine& mine,
                                 const EditorialLine& stored, const std::optional<std::string>& read_at)
{
    const auto base = read_at && *read_at != stored.updated_at
                          ? store::replaced_state<EditorialLine>(transaction, mine.id, *read_at)
                          : std::nullopt;
    return base ? join_changes(*base, mine, stored) : mine;
}

}

EditorialLine save_line(AppContext& context, const EditorialLineInput& input)
{
    const std::string name(text::trim(input.name));
    if (name.empty())
        throw AppError::invalid_input("La línea editorial necesita un nombre.");
    // Ideas are looked for with them again and again, and nobody is asked then.
    require_question_allowed(context, fmt::format("{}\n{}", fmt::join(input.keywords, " "),
                                                  fmt::join(input.pubmed_queries, "\n")));
    return context.database.write([&](Transaction& transaction) {
        const std::string now = now_rfc3339();
        const auto stored =
            input.id ? std::optional(store::get<EditorialLine>(transaction, *input.id)) : std::nullopt;
        EditorialLine line = stored.value_or(EditorialLine{.id = new_id(), .created_at = now});
        line.identity_id = projects::current_identity(transaction).id;
        line.name = name;
        line.audience = input.audience;
        line.keywords = input.keywords;
        line.pubmed_queries = input.pubmed_queries;
        line.cadence_days = std::min(input.cadence_days, LONGEST_CADENCE);
        line.exclusions = input.exclusions;
        line.evidence_types = input.evidence_types;
        line.language_notes = std::string(text::trim(input.language_notes));
        line.archived = input.archived;
        if (stored) {
            line = with_newer_changes(transaction, line, *stored, input.updated_at);
            store::remember_replaced(transaction, store::kind_of<EditorialLine>(), line.id);
        }
        check_free(transaction, line);
        line.updated_at = now;
        for (auto* list : {&line.keywords, &line.pubmed_queries, &line.exclusions})
            prose::clean_list(*list);
        const auto repeated = std::ranges::unique(line.evidence_types);
        line.evidence_types.erase(repeated.begin(), repeated.end());
        store::save(context, transaction, line);
        return line;
    });
}

LineDeleteResult delete_line(AppContext& context, const IdArg& args)
{
    return context.database.write([&](Transaction& transaction) {
        EditorialLine line = store::get<EditorialLine>(transaction, args.id);
        const auto uses = transaction.query_first<std::uint32_t>(
            "SELECT (SELECT count(*) FROM scripts WHERE line_id = ?1) + "
            "(SELECT count(*) FROM series WHERE line_id = ?1) + "
            "(SELECT count(*) FROM projects WHERE line_id = ?1)",
            line.id);
        if (*uses == 0) {
            // What is written about them later would be filed under a line that is gone.
            for (const Idea& idea : store::list_by<Idea>(transaction, "line_id", line.id))
                store::update<Idea>(context, transaction, idea.id, [](Idea& kept) { kept.line_id.reset(); });
            store::remove<EditorialLine>(context, transaction, line.id);
            return LineDeleteResult{.deleted = true};
        }
        line.archived = true;
        line.updated_at = now_rfc3339();
        store::save(context, transaction, line);
        return LineDeleteResult{.archived = true, .in_use_by = *uses};
    });
}

}
