#include "privacy/decisions.h"

#include "core/audit.h"
#include "core/store/store.h"
#include "core/text.h"
#include "core/time.h"
#include "domain/records/kinds.h"

namespace vellamor::privacy
{

namespace
{

constexpr std::size_t LONGEST_NOTE = 500;

struct DecisionRow {
    std::string fingerprint;
    std::string scope;
    FindingResolution resolution{};
    std::optional<std::string> note;
    std::string created_at;
};
RECORD(DecisionRow, fingerprint, scope, resolution, note, created_at)

std::optional<std::string> cleaned(const std::optional<std::string>& note)
{
    if (!note)
        return std::nullopt;
    const std::string_view text = text::first_characters(text::trim(*note), LONGEST_NOTE);
    return text.empty() ? std::nullopt : std::optional(std::string(text));
}

void require_allowed(const PrivacyFinding& finding, FindingResolution resolution, bool has_note)
{
    if (resolution != FindingResolution::ACCEPTED_RISK)
        return;
    if (finding.subject_type == "ai_request")
        throw AppError::invalid_input(
            "No se puede asumir el riesgo de enviar un dato personal a un proveedor externo: redáctalo o "
            "confirma que no es un dato personal.");
    if (!has_note)
        throw AppError::invalid_input("Para asumir el riesgo hay que indicar el motivo.");
}

// Reads what is stored while nobody writes: of two decisions made at once, the memory keeps the last one too.
void follow(Database& database, ResolutionMemory& memory, const ScanSubject& subject,
            const std::string& fingerprint)
{
    database.write([&](Transaction& transaction) {
        const auto decision = transaction.query_first<RememberedDecision>(
            "SELECT fingerprint, scope, resolution FROM privacy_memory WHERE " + HOLDS_FOR, fingerprint,
            subject.type + ":" + subject.id);
        memory.forget(subject, fingerprint);
        if (decision)
            memory.remember(*decision);
    });
}

void dismiss_elsewhere(AppContext& context, Transaction& transaction, const std::string& fingerprint,
                       PrivacySeverity severity)
{
    for (const auto& id : transaction.query<std::string>(
             "SELECT finding_id FROM privacy_finding_meta WHERE fingerprint = ?", fingerprint)) {
        auto finding = store::find<PrivacyFinding>(transaction, id);
        if (!finding || finding->resolution != FindingResolution::PENDING ||
            (finding->severity == PrivacySeverity::CRITICAL && severity != PrivacySeverity::CRITICAL))
            continue;
        finding->resolution = FindingResolution::DISMISSED_FALSE_POSITIVE;
        finding->resolved_at = now_rfc3339();
        store::save(context, transaction, *finding);
    }
}

PrivacyFinding resolve(AppContext& context, Transaction& transaction, ResolutionMemory& memory,
                       const FindingResolveArgs& args)
{
    auto finding = store::get<PrivacyFinding>(transaction, args.id);
    const auto note = cleaned(args.note);
    require_allowed(finding, args.resolution, note.has_value());
    const ScanSubject subject{finding.subject_type, finding.subject_id};
    const std::string now = now_rfc3339();
    finding.resolution = args.resolution;
    finding.resolved_at = args.resolution == FindingResolution::PENDING ? std::nullopt : std::optional(now);
    finding.resolution_note = note;

    const auto fingerprint =
        transaction
            .query_first<std::string>("SELECT fingerprint FROM privacy_finding_meta WHERE finding_id = ?",
                                      finding.id)
            .value_or("");
    if (!fingerprint.empty()) {
        // Before the changes are told, since who hears of them may scan again.
        transaction.after_commit([&context, &memory, subject, fingerprint] {
            follow(context.database, memory, subject, fingerprint);
        });
        // What was said of it where it is critical goes on holding when the same is said of a notice.
        const std::string widest = scope_of(subject, args.resolution, PrivacySeverity::CRITICAL);
        const bool is_known =
            transaction
                .query_first<int>("SELECT 1 FROM privacy_memory WHERE fingerprint = ? AND scope = ?",
                                  fingerprint, widest)
                .has_value();
        const std::string scope = is_known ? widest : scope_of(subject, args.resolution, finding.severity);
        transaction.execute("DELETE FROM privacy_memory WHERE " + HOLDS_FOR, fingerprint,
                            subject.type + ":" + subject.id);
        if (!scope.empty())
            transaction.insert("privacy_memory", DecisionRow{fingerprint, scope, args.resolution, note, now});
    }
    store::save(context, transaction, finding);
    if (args.resolution == FindingResolution::DISMISSED_FALSE_POSITIVE && !fingerprint.empty())
        dismiss_elsewhere(context, transaction, fingerprint, finding.severity);
    audit::record(transaction, {.kind = AuditKind::USER_APPROVED,
                                .subject = subject.type + ":" + subject.id,
                                .detail = {{"action", "privacy_finding_resolved"},
                                           {"finding_id", finding.id},
                                           {"resolution", to_text(finding.resolution)},
                                           {"category", to_text(finding.category)},
                                           {"severity", to_text(finding.severity)}}});
    return finding;
}

}

PrivacyFinding resolve_finding(AppContext& context, ResolutionMemory& memory, const FindingResolveArgs& args)
{
    return context.database.write(
        [&](Transaction& transaction) { return resolve(context, transaction, memory, args); });
}

std::vector<PrivacyFinding> resolve_findings(AppContext& context, ResolutionMemory& memory,
                                             const FindingsResolveArgs& args)
{
    return context.database.write([&](Transaction& transaction) {
        std::vector<PrivacyFinding> findings;
        for (const std::string& id : args.ids)
            findings.push_back(resolve(context, transaction, memory, {id, args.resolution, args.note}));
        return findings;
    });
}

}
