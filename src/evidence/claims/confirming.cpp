#include "evidence/claims/confirming.h"

#include "core/audit.h"
#include "core/store/store.h"
#include "core/text.h"
#include "core/time.h"
#include "domain/records/kinds.h"
#include "evidence/claims/judge.h"

#include <algorithm>

namespace vellamor::evidence
{

namespace
{

struct Confirmation {
    std::string claim_id;
    std::string fingerprint;
    std::string reviewer_name;
    std::string note;
    std::string confirmed_at;
};
RECORD(Confirmation, claim_id, fingerprint, reviewer_name, note, confirmed_at)

struct ReviewedClaim {
    ReviewStatus status{};
    ValidationLevel level{};
    std::string fingerprint;
};
RECORD(ReviewedClaim, status, level, fingerprint)

std::optional<AppError> refusal(const Claim& claim)
{
    const auto pending = obstacles(claim);
    if (pending.empty())
        return std::nullopt;
    return AppError(ErrorCode::REVIEW_REQUIRED, "No se puede confirmar: hay hallazgos pendientes.")
        .with_detail(fmt::format("{}", fmt::join(pending, " · ")))
        .with_recovery("Resuelve o corrige cada hallazgo antes de confirmar.");
}

}

AppError changed_claim()
{
    return AppError::conflict("La afirmación o una de sus fuentes ha cambiado desde que la leíste.")
        .with_recovery("Comprueba qué dice ahora y vuelve a confirmarla.");
}

std::optional<AppError> confirm(Transaction& transaction, Judge& judge, Claim& claim,
                                const ClaimConfirmArgs& args)
{
    const std::string name(text::trim(args.reviewer_name));
    if (name.empty())
        throw AppError::invalid_input("Indica quién confirma la afirmación.");
    // What stands in the way is kept, so that the reviewer sees it.
    judge.settle(claim, to_json(claim));
    if (auto refused = refusal(claim))
        return refused;
    if (args.seen_at && *args.seen_at != claim.updated_at)
        return changed_claim();
    const std::string confirmed = judge.fingerprint(claim);
    transaction.insert_or_update("evidence_claim_confirmations",
                                 Confirmation{.claim_id = claim.id,
                                              .fingerprint = confirmed,
                                              .reviewer_name = name,
                                              .note = std::string(text::trim(args.note)),
                                              .confirmed_at = now_rfc3339()},
                                 "claim_id");
    for (ClaimLink& link : claim.links)
        if (const KnownSource* const source = judge.source(link.source_id))
            link.source_version = source->record.version;
    judge.settle(claim);
    audit::record(transaction,
                  {.kind = AuditKind::CLAIM_REVIEWED,
                   .subject = "claim:" + claim.id,
                   .detail = parse_json(to_json(ReviewedClaim{
                       .status = claim.status, .level = claim.validation_level, .fingerprint = confirmed}))});
    return std::nullopt;
}

Claim confirm_claim(AppContext& context, const ClaimConfirmArgs& args)
{
    std::optional<AppError> refused;
    Claim decided = context.database.write([&](Transaction& transaction) {
        auto claim = store::get<Claim>(transaction, args.claim_id);
        Judge judge(context, transaction);
        if (args.confirmed) {
            refused = confirm(transaction, judge, claim, args);
        } else {
            transaction.execute("DELETE FROM evidence_claim_confirmations WHERE claim_id = ?", claim.id);
            judge.settle(claim);
        }
        return claim;
    });
    if (refused)
        throw *std::move(refused);
    return decided;
}

Claim resolve_finding(AppContext& context, const ClaimFindingResolveArgs& args)
{
    constexpr std::size_t SHORTEST_NOTE = 8;
    const std::string_view note = text::trim(args.note);
    return context.database.write([&](Transaction& transaction) {
        auto claim = store::get<Claim>(transaction, args.claim_id);
        const auto finding = std::ranges::find(claim.findings, args.finding_id, &ReviewFinding::id);
        if (finding == claim.findings.end())
            throw AppError::not_found("hallazgo");
        if (args.resolved && !can_be_dismissed(*finding))
            throw AppError(ErrorCode::REVIEW_REQUIRED, "Este hallazgo no se puede descartar con una nota.")
                .with_recovery("Corrige la frase o la fuente, o quita la frase del texto.");
        if (args.resolved && text::length(note) < SHORTEST_NOTE)
            throw AppError::invalid_input(
                "Explica brevemente por qué lo das por resuelto (queda registrado).");
        finding->resolved = args.resolved;
        finding->resolution_note = args.resolved ? std::optional<std::string>(note) : std::nullopt;
        Judge(context, transaction).settle(claim);
        return claim;
    });
}

}
