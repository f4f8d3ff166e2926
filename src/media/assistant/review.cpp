#include "media/assistant/review.h"

#include "core/text.h"
#include "media/assistant/reviewing.h"

#include <algorithm>
#include <cmath>

namespace vellamor::media
{

namespace
{

// In the order of the kinds.
constexpr AssistantProposal (*CHECKS[])(Reviewing&, const Operation&) = {
    check_chapter, check_transition, check_card,        check_emphasis,  check_citation,
    check_zoom,    check_cut,        check_lower_third, check_highlight, check_section_frame};

AssistantProposal check(Reviewing& review, const Operation& operation)
{
    const auto kinds = choices_of(static_cast<const AssistantOpKind*>(nullptr));
    const auto kind = std::ranges::find(kinds, std::string_view(operation.type));
    if (kind == kinds.end())
        throw Refusal{"UNKNOWN_KIND", fmt::format("«{}» no es un tipo de operación conocido.",
                                                  text::first_characters(operation.type, 40))};
    return CHECKS[kind - kinds.begin()](review, operation);
}

std::optional<TimeRange> told_range(const Operation& operation)
{
    if (!operation.start_ms || !operation.end_ms)
        return {};
    const auto start = to_time(*operation.start_ms);
    const auto end = to_time(*operation.end_ms);
    return start && end && *start >= 0 && *end >= *start ? std::optional(TimeRange{*start, *end})
                                                         : std::nullopt;
}

std::string what_it_names(const Operation& operation)
{
    if (operation.title)
        return *operation.title;
    if (operation.words)
        return text::join({operation.words->begin(), operation.words->end()}, ", ");
    for (const auto& reference : {operation.source_ref, operation.element_ref, operation.click_ref})
        if (reference)
            return *reference;
    return {};
}

}

AssistantRejection reject(const Operation& operation, std::string_view rule, std::string reason)
{
    return {.kind = std::string(text::first_characters(operation.type, 40)),
            .rule = std::string(rule),
            .reason = std::move(reason),
            .summary = clean(what_it_names(operation), 80),
            .range = told_range(operation)};
}

Reviewed review_operations(const KnownPiece& piece, const std::vector<Operation>& operations)
{
    Reviewing review(piece);
    std::vector<std::optional<AssistantProposal>> accepted(operations.size());
    std::vector<std::optional<AssistantRejection>> rejected(operations.size());
    // The chapters first: a transition may rely on one that comes later.
    for (const bool chapters : {true, false})
        for (std::size_t index = 0; index < operations.size(); ++index) {
            if ((operations[index].type == "CHAPTER") != chapters)
                continue;
            try {
                accepted[index] = check(review, operations[index]);
            } catch (const Refusal& refusal) {
                rejected[index] = reject(operations[index], refusal.rule, refusal.reason);
            }
        }

    Reviewed reviewed;
    for (auto& proposal : accepted)
        if (proposal)
            reviewed.proposals.push_back(std::move(*proposal));
    for (auto& rejection : rejected)
        if (rejection)
            reviewed.rejected.push_back(std::move(*rejection));
    std::ranges::stable_sort(reviewed.proposals, {},
                             [](const AssistantProposal& proposal) { return proposal.range.start_ns; });
    return reviewed;
}

}
