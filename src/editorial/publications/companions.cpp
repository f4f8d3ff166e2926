#include "editorial/publications/companions.h"

#include "core/day.h"
#include "core/store/store.h"
#include "domain/projects.h"
#include "domain/services/publication_texts.h"
#include "editorial/documents/references.h"
#include "editorial/language/conflicts.h"
#include "editorial/publications/against_original.h"
#include "editorial/publications/editing.h"
#include "editorial/publications/platforms.h"
#include "editorial/publications/review.h"
#include "editorial/publications/units.h"

#include <fmt/format.h>

#include <algorithm>

namespace vellamor::editorial
{

namespace
{

class Texts final : public PublicationTexts
{
public:
    explicit Texts(AppContext& context) : context(context) {}

    std::optional<TextCompanions> companions(Transaction& transaction, const std::string& piece_id) override
    {
        const auto stored = find_publication(transaction, piece_id);
        if (!stored)
            return std::nullopt;
        const Publication publication = view(transaction, *stored);
        const PublicationCheck check = check_publication(transaction, publication);
        TextCompanions companions;
        if (publication.include_references)
            for (std::size_t index = 0; index < check.references.size(); ++index)
                companions.references.push_back({check.reference_ids[index], check.references[index]});
        if (publication.include_coi)
            companions.interests = check.coi_statements;
        for (const PublicationCheckItem& warning : check.warnings)
            if (warning.blocking)
                companions.blocking.push_back(warning.message);
        if (const auto variant = compare_with_original(transaction, *stored))
            for (const VariantWarning& warning : variant->check.warnings)
                if (warning.blocking)
                    companions.blocking.push_back(fmt::format("Variante: {}", warning.message));
        return companions;
    }

    void cite(Transaction& transaction, const std::string& piece_id,
              const std::vector<NewReference>& references) override
    {
        add_references(context, transaction, piece_id, references);
    }

private:
    AppContext& context;
};

}

CompanionSearch::CompanionSearch(Queries& database, const Identity& author)
    : database(database), disclosures(disclosures_of(database, author))
{
}

FoundCompanions CompanionSearch::find(const PublicationRules& rules, std::string_view title,
                                      const Units& units, const std::optional<std::string>& day)
{
    FoundCompanions found;
    const bool is_reply = !rules.references_inline && !rules.multi_unit;
    const std::size_t room = reference_room(is_reply                          ? rules.max_chars
                                            : rules.kind == PieceKind::THREAD ? rules.unit_max_chars
                                                                              : 0);
    for (const std::string& id : cited_ids(units)) {
        const auto [source, is_new] = sources.try_emplace(id);
        if (is_new)
            source->second = store::find<SourceRecord>(database, id);
        if (!source->second) {
            ++found.unresolved_sources;
            continue;
        }
        found.companions.references.push_back(format_reference(*source->second, room));
        found.reference_ids.push_back(id);
    }
    if (disclosures.empty())
        return found;
    ConflictsMatchResult conflicts = match_terms(
        disclosures, fmt::format("{}\n{}", title, joined_text(units)), day && is_day(*day) ? *day : today());
    found.companions.coi_statements = std::move(conflicts.statements);
    found.sponsorship_notice = std::move(conflicts.sponsorship_notice);
    return found;
}

FoundCompanions find_companions(Transaction& transaction, const PublicationRules& rules,
                                std::string_view title, const Units& units,
                                const std::optional<std::string>& day)
{
    return CompanionSearch(transaction, projects::current_identity(transaction))
        .find(rules, title, units, day);
}

void offer_publication_texts(AppContext& context)
{
    context.services.provide<PublicationTexts>(std::make_shared<Texts>(context));
}

}
