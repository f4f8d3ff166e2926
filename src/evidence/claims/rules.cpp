#include "evidence/claims/rules.h"

#include "core/hash.h"
#include "core/id.h"
#include "evidence/claims/examination.h"
#include "evidence/claims/findings.h"
#include "evidence/claims/sentences.h"

#include <algorithm>
#include <span>

namespace vellamor::evidence
{

namespace
{

using enum ReviewSeverity;

constexpr std::string_view CONFIRMATION_PENDING = "HUMAN_CONFIRMATION_PENDING";

// Every confirmation that is stored rests on these names and their order.
std::string_view fingerprint_name(ClaimKind kind)
{
    switch (kind) {
    case ClaimKind::FACTUAL:
        return "Factual";
    case ClaimKind::INTERPRETATION:
        return "Interpretation";
    case ClaimKind::OPINION:
        return "Opinion";
    case ClaimKind::RECOMMENDATION:
        break;
    }
    return "Recommendation";
}

std::string_view fingerprint_name(EvidenceRelation relation)
{
    switch (relation) {
    case EvidenceRelation::SUPPORTS:
        return "Supports";
    case EvidenceRelation::PARTIALLY_SUPPORTS:
        return "PartiallySupports";
    case EvidenceRelation::CONTRADICTS:
        return "Contradicts";
    case EvidenceRelation::CONTEXT:
        break;
    }
    return "Context";
}

// A finding that was there before keeps its id, and what was decided about it. Each is taken over once, so
// that nobody's note about children passes for one about pregnancy.
void take_over(std::vector<ReviewFinding>& findings, std::vector<ReviewFinding> earlier)
{
    for (ReviewFinding& finding : findings) {
        const auto same = std::ranges::find_if(
            earlier, [&](const ReviewFinding& known) { return is_same_finding(known, finding); });
        if (same == earlier.end())
            continue;
        finding.id = same->id;
        if (can_be_dismissed(finding)) {
            finding.resolved = same->resolved;
            finding.resolution_note = same->resolution_note;
        }
        earlier.erase(same);
    }
}

// Somebody has confirmed this sentence with these sources. What was not said to him then comes from better
// rules, and is a hint until one of them changes.
void soften_new(std::span<ReviewFinding> findings, const std::vector<ReviewFinding>& earlier)
{
    for (ReviewFinding& finding : findings)
        if (finding.severity == REVIEW && std::ranges::none_of(earlier, [&](const ReviewFinding& known) {
                return known.severity == REVIEW && is_same_finding(known, finding);
            }))
            finding.severity = INFO;
}

bool has_open(const std::vector<ReviewFinding>& findings, ReviewSeverity severity)
{
    return std::ranges::any_of(findings, [&](const ReviewFinding& finding) {
        return !finding.resolved && finding.severity == severity;
    });
}

bool has_rule(const std::vector<ReviewFinding>& findings, std::string_view rule)
{
    return std::ranges::find(findings, rule, &ReviewFinding::rule) != findings.end();
}

bool quotes_from(const Examination& examination, std::initializer_list<SpanLocation> locations)
{
    const auto& sources = examination.evidence.sources;
    const auto& spans = examination.evidence.spans;
    return std::ranges::any_of(examination.claim.links, [&](const ClaimLink& link) {
        const auto source = sources.find(link.source_id);
        const auto span = spans.find(link.evidence_span_id.value_or(""));
        return backs(link) && source != sources.end() && span != spans.end() &&
               std::ranges::find(locations, span->second.location) != locations.end() &&
               source->second.contains(span->second.location, span->second.quote);
    });
}

ValidationLevel level_of(const Examination& examination)
{
    const auto& supporting = examination.supporting;
    if (std::ranges::none_of(supporting, [](const KnownSource* source) {
            return source->record.validation_status == SourceValidationStatus::VALIDATED;
        }))
        return ValidationLevel::NONE;
    const bool is_in_fulltext =
        examination.figures_confirmed && std::ranges::any_of(supporting, [&](const KnownSource* source) {
            return std::ranges::all_of(examination.reading->figures, [&](const Figure& figure) {
                return source->fulltext_figures.has(figure);
            });
        });
    if (is_in_fulltext || quotes_from(examination, {SpanLocation::FULL_TEXT}))
        return ValidationLevel::FULL_TEXT;
    if (quotes_from(examination, {SpanLocation::TITLE, SpanLocation::ABSTRACT}) ||
        ((examination.figures_confirmed || examination.reading->figures.empty()) && examination.shares_terms))
        return ValidationLevel::TITLE_ABSTRACT;
    return ValidationLevel::EXISTENCE_METADATA;
}

EvidenceType type_of(const Claim& claim, const Evidence& evidence)
{
    for (const ClaimLink& link : claim.links)
        if (const auto source = evidence.sources.find(link.source_id);
            backs(link) && source != evidence.sources.end())
            return source->second.design;
    return EvidenceType::UNKNOWN;
}

}

Examination::Examination(const Claim& claim, const Evidence& evidence)
    : claim(claim), evidence(evidence), reading(read_claim(claim.text)), sentence(reading->sentence)
{
}

void Examination::report(std::string_view rule, ReviewSeverity severity, std::string message,
                         std::string_view suggestion, const KnownSource* source)
{
    findings.push_back(
        {.id = new_id(),
         .rule = std::string(rule),
         .severity = severity,
         .message = std::move(message),
         .claim_id = claim.id,
         .source_id = source ? std::optional(source->record.id) : std::nullopt,
         .sentence = claim.text,
         .suggestion = suggestion.empty() ? std::nullopt : std::optional<std::string>(suggestion),
         .detector = "rules",
         .resolved = false,
         .resolution_note = {}});
}

bool Examination::has_fulltext() const
{
    return std::ranges::any_of(supporting, &KnownSource::has_fulltext);
}

std::string claim_fingerprint(const Claim& claim, const Evidence& evidence)
{
    std::vector<std::string> links;
    for (const ClaimLink& link : claim.links) {
        const auto source = evidence.sources.find(link.source_id);
        links.push_back(fmt::format("{}@{}:{}:{}", link.source_id,
                                    source == evidence.sources.end() ? 0 : source->second.record.version,
                                    fingerprint_name(link.relation), link.evidence_span_id.value_or("")));
    }
    std::ranges::sort(links);
    return sha256(fmt::format("{}|{}|{}", sentence_key(claim.text), fingerprint_name(claim.kind),
                              fmt::join(links, ";")));
}

void apply_rules(Claim& claim, const Evidence& evidence)
{
    Examination examination(claim, evidence);
    const bool is_confirmed = evidence.confirmed_fingerprint == claim_fingerprint(claim, evidence);
    check_links(examination);
    const auto first_read = static_cast<std::ptrdiff_t>(examination.findings.size());
    check_figures(examination);
    check_quotations(examination);
    check_wording(examination);
    check_meaning(examination);
    if (is_confirmed)
        soften_new({examination.findings.begin() + first_read, examination.findings.end()}, claim.findings);
    check_interests(examination);
    const bool has_changed = evidence.confirmed_fingerprint && !is_confirmed;
    if (has_changed)
        examination.report(DEPENDENCY_CHANGED, REVIEW,
                           "La frase o alguna de sus fuentes ha cambiado desde que la confirmaste.",
                           "Vuelve a revisarla y confírmala de nuevo.");
    examination.report(
        CONFIRMATION_PENDING, INFO,
        examination.findings.empty()
            ? "Las comprobaciones automáticas no han encontrado problemas. Falta tu confirmación."
            : "Falta tu confirmación.");

    std::vector<ReviewFinding>& findings = examination.findings;
    take_over(findings, claim.findings);
    // Only the run that finds the sentence again, or whoever edits it, takes this one away.
    std::ranges::copy_if(claim.findings, std::back_inserter(findings), is_text_change);
    const bool is_gone = has_rule(findings, TEXT_CHANGED);
    const bool has_no_problem = !has_open(findings, BLOCKING) && !has_open(findings, REVIEW);
    if (!has_no_problem || is_confirmed)
        std::erase_if(findings,
                      [](const ReviewFinding& finding) { return finding.rule == CONFIRMATION_PENDING; });

    claim.status = is_gone                           ? ReviewStatus::REVISAR
                   : has_open(findings, BLOCKING)    ? ReviewStatus::BLOQUEADO
                   : has_rule(findings, NO_EVIDENCE) ? ReviewStatus::EVIDENCIA_INSUFICIENTE
                   : has_no_problem && is_confirmed  ? ReviewStatus::VERIFICADO
                                                     : ReviewStatus::REVISAR;
    claim.validation_level =
        claim.status == ReviewStatus::VERIFICADO ? ValidationLevel::HUMAN_EDITORIAL : level_of(examination);
    claim.evidence_type = type_of(claim, evidence);
    claim.needs_rereview = has_changed || is_gone;
    claim.reviewed_fingerprint = evidence.confirmed_fingerprint;
    claim.findings = std::move(findings);
}

std::vector<std::string> obstacles(const Claim& claim)
{
    std::vector<std::string> messages;
    for (const ReviewFinding& finding : claim.findings)
        if (is_obstacle(finding))
            messages.push_back(finding.message);
    return messages;
}

bool can_be_dismissed(const ReviewFinding& finding)
{
    return finding.severity != BLOCKING && finding.rule != DEPENDENCY_CHANGED &&
           finding.rule != TEXT_CHANGED && finding.rule != NO_EVIDENCE;
}

bool is_text_change(const ReviewFinding& finding)
{
    return finding.rule == TEXT_CHANGED;
}

}
