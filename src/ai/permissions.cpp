#include "ai/permissions.h"

#include "ai/judgement.h"
#include "core/audit.h"
#include "core/error.h"
#include "core/id.h"
#include "domain/records/kinds.h"

#include <fmt/format.h>

namespace vellamor::ai
{

namespace
{

void require_sendable(const AiRequestPreview& preview)
{
    if (!preview.sendable)
        throw AppError(ErrorCode::PRIVACY_BLOCKED, "Este texto todavía no se puede enviar.")
            .with_detail(fmt::format("{} motivo(s) de bloqueo", preview.block_reasons.size()))
            .with_recovery(fmt::format("{}", fmt::join(preview.block_reasons, " ")));
}

ConsentDecision decision_for(const PreparedRequest& prepared, const AiRequestPreview& preview,
                             ConsentScope scope)
{
    const bool is_standing = scope == ConsentScope::PROJECT;
    return {.id = new_id(),
            .scope = scope,
            .project_id = prepared.request.project_id,
            .task = std::string(to_text(prepared.request.task)),
            .provider = prepared.provider.id,
            .destination_host = preview.destination_host,
            .granted = true,
            .payload_sha256 = is_standing ? std::nullopt : std::optional(preview.payload_sha256),
            .payload_chars = preview.payload_chars,
            .decided_at = now_rfc3339()};
}

Json or_null(const std::optional<std::string>& text)
{
    return text ? Json(*text) : Json();
}

}

PendingAiRequest refresh(AppContext& context, Keys& keys, const PendingRequests& pending,
                         const std::string& token)
{
    return {token, judge(context, keys, token, pending.get(token)).preview};
}

ConsentDecision authorize(AppContext& context, Keys& keys, PendingRequests& pending,
                          const AuthorizeArgs& args)
{
    const PreparedRequest prepared = pending.get_to_change(args.token);
    const AiRequestPreview preview = judge(context, keys, args.token, prepared).preview;
    require_sendable(preview);
    if (args.scope == ConsentScope::PROJECT && !prepared.request.project_id)
        throw AppError::invalid_input(
            "Esta operación no pertenece a un proyecto: solo se puede autorizar este envío concreto.");
    const ConsentDecision decision = decision_for(prepared, preview, args.scope);
    context.database.write([&](Transaction& transaction) {
        transaction.insert("consent_decisions", decision);
        audit::record(transaction, {.kind = AuditKind::CONSENT_GRANTED,
                                    .project_id = decision.project_id,
                                    .subject = "consent:" + decision.id,
                                    .detail = {{"host", decision.destination_host},
                                               {"payload_chars", decision.payload_chars},
                                               {"payload_sha256", or_null(decision.payload_sha256)},
                                               {"scope", to_text(decision.scope)},
                                               {"task", decision.task}}});
        transaction.after_commit(
            [&context, id = decision.id] { entity_changed(context.events, EntityKind::CONSENT, id); });
    });
    // A text that has changed meanwhile has another digest, for which this doesn't count.
    pending.decide(args.token, [&](PreparedRequest& request) {
        request.authorisation = {decision.id, preview.payload_sha256};
    });
    return decision;
}

// Once something is hidden, what stood beside it may turn out to be a datum too.
static void mask(std::string& text, const std::function<TextScanReport(const std::string&)>& scan)
{
    constexpr int MOST_LOOKS = 4;
    for (int look = 0; look < MOST_LOOKS; ++look) {
        std::string masked = scan(text).redacted_text;
        if (masked == text)
            return;
        text = std::move(masked);
    }
}

PendingAiRequest redact(AppContext& context, Keys& keys, PendingRequests& pending, const std::string& token)
{
    const auto scanner = context.services.find<TextScanner>();
    if (!scanner)
        throw AppError(ErrorCode::UNSUPPORTED, "El análisis local de privacidad no está disponible.");
    AiRequest request = pending.get_to_change(token).request;
    const auto scan = [&](const std::string& text) { return scanner->scan({"ai_request", token}, text); };
    mask(request.user, scan);
    for (UntrustedSection& section : request.untrusted)
        mask(section.content, scan);
    if (request.instruction)
        mask(*request.instruction,
             [&](const std::string& text) { return scan_instruction(*scanner, token, text); });
    pending.change(token, [&](PreparedRequest& prepared) {
        prepared.request = std::move(request);
        prepared.authorisation.reset();
        prepared.override_sha256.reset();
    });
    return refresh(context, keys, pending, token);
}

PendingAiRequest override_findings(AppContext& context, Keys& keys, PendingRequests& pending,
                                   const std::string& token)
{
    const PreparedRequest prepared = pending.get_to_change(token);
    const AiRequestPreview preview = judge(context, keys, token, prepared).preview;
    if (preview.critical_findings_pending > 0) {
        audit::record(context.database, {.kind = AuditKind::USER_APPROVED,
                                         .project_id = prepared.request.project_id,
                                         .subject = "ai_request",
                                         .detail = {{"critical_pending", preview.critical_findings_pending},
                                                    {"decision", "send_despite_privacy_warning"},
                                                    {"host", preview.destination_host},
                                                    {"payload_sha256", preview.payload_sha256},
                                                    {"task", to_text(prepared.request.task)}}});
        pending.decide(token,
                       [&](PreparedRequest& request) { request.override_sha256 = preview.payload_sha256; });
    }
    return refresh(context, keys, pending, token);
}

std::vector<ConsentDecision> list_consents(Queries& database, const ConsentsArgs& args)
{
    return database.query<ConsentDecision>(
        "SELECT * FROM consent_decisions WHERE scope = 'PROJECT' AND granted = 1 AND revoked_at IS NULL "
        "AND (?1 IS NULL OR project_id = ?1) ORDER BY decided_at DESC LIMIT 500",
        args.project_id);
}

void revoke_consent(AppContext& context, const std::string& id)
{
    context.database.write([&](Transaction& transaction) {
        if (transaction.execute(
                "UPDATE consent_decisions SET revoked_at = ? WHERE id = ? AND revoked_at IS NULL",
                now_rfc3339(), id) == 0)
            throw AppError::not_found("autorización");
        audit::record(transaction, {.kind = AuditKind::CONSENT_REVOKED, .subject = "consent:" + id});
        transaction.after_commit([&context, id] { entity_changed(context.events, EntityKind::CONSENT, id); });
    });
}

}
