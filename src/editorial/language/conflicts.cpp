#include "editorial/language/conflicts.h"

#include "core/day.h"
#include "core/text.h"
#include "domain/interests.h"
#include "domain/projects.h"
#include "domain/script_text.h"

#include <fmt/format.h>

namespace vellamor::editorial
{

namespace
{

constexpr std::string_view SPONSORSHIP_NOTICE =
    "Posible contenido patrocinado: identifícalo de forma visible como publicidad o colaboración según las "
    "normas de la plataforma y la normativa aplicable. Vellamor no valora el cumplimiento legal.";

std::string examined_text(AppContext& context, const ConflictsMatchArgs& args)
{
    if (args.text)
        return *args.text;
    if (!args.script_id)
        throw AppError::invalid_input("Indica un texto o un guion.");
    const Script script = store::get<Script>(context, *args.script_id);
    return fmt::format("{}\n{}", script.title, scripts::text_with_titles(script));
}

}

ConflictsMatchResult match_terms(const std::vector<ConflictDisclosure>& disclosures, std::string_view text,
                                 std::string_view day)
{
    const interests::Search search(text);
    ConflictsMatchResult result;
    for (const ConflictDisclosure& disclosure : disclosures) {
        auto terms = search.named_terms(disclosure);
        if (terms.empty())
            continue;
        const bool in_period = interests::is_in_period(disclosure, day);
        if (in_period) {
            result.statements.push_back(disclosure.statement);
            result.sponsored = result.sponsored || disclosure.sponsored_content;
        }
        result.matches.push_back({disclosure, std::move(terms), in_period});
    }
    if (result.sponsored)
        result.sponsorship_notice = SPONSORSHIP_NOTICE;
    return result;
}

std::vector<ConflictDisclosure> disclosures_of(Queries& database, const Identity& author)
{
    return store::list_by<ConflictDisclosure>(database, "identity_id", author.id);
}

ConflictsMatchResult match_conflicts(Transaction& transaction, std::string_view text,
                                     const std::optional<std::string>& day)
{
    return match_terms(disclosures_of(transaction, projects::current_identity(transaction)), text,
                       day && is_day(*day) ? *day : today());
}

ConflictsMatchResult find_conflicts(AppContext& context, const ConflictsMatchArgs& args)
{
    const std::string text = examined_text(context, args);
    return context.database.write(
        [&](Transaction& transaction) { return match_conflicts(transaction, text, args.date); });
}

}
