/*
 * Decides whether a publication may move to another status, and records the move. look_at gathers
 * the text, its check and the review's clearance as one consistent picture, outside the
 * transaction that later stores the status. set_publication_status then reopens the publication
 * through reopen_as, which refuses if the text or its settings have changed since, and applies the
 * requirements for review and approval. The piece is stored first and its script aligned
 * afterwards, in the same transaction.
 */
#include "editorial/publications/review.h"

#include "core/audit.h"
#include "domain/records/claims.h"
#include "domain/records/kinds.h"
#include "domain/services/export_hooks.h"
#include "editorial/publications/against_original.h"
#include "editorial/publications/companions.h"
#include "editorial/publications/platforms.h"
#include "editorial/publications/resting_sources.h"
#include "editorial/publications/units.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>

namespace vellamor::editorial
{

namespace
{

std::vector<std::string> blocking_messages(const VariantCheck& check)
{
    std::vector<std::string> messages;
    for (const VariantWarning& warning : check.warnings)
        if (warning.blocking)
            messages.push_back(warning.message);
    return messages;
}

// The look callback is handed on to review_clearance, so that the caller can compare what it finds
// with what the review has before it.
PublicationGate gate(AppContext& context, const ContentPiece& piece, const LookBeside& look)
{
    const ExportClearance clearance = review_clearance(context, piece, look);
    PublicationGate gate{.available = context.services.find<EvidenceExportHooks>() != nullptr,
                         .review_status = clearance.review_status,
                         .human_approved = clearance.human_approved,
                         .blocking = clearance.blocking,
                         .draft_only_reasons = clearance.draft_only_reasons};
    // draft_only_reasons doesn't count here by itself; it is carried along to explain a refusal.
    gate.can_approve = gate.available && gate.human_approved && gate.blocking.empty();
    return gate;
}

void require_text(const Units& units)
{
    // all_of is true for an empty list, so a publication without units is refused like one with
    // blank units.
    if (std::ranges::all_of(units, [](const PublicationUnit& unit) { return is_blank(unit); }))
        throw AppError::invalid_input("La publicación está vacía.")
            .with_recovery("Escribe el texto antes de enviarla a revisión.");
}

void require_same_certainty(Transaction& transaction, const StoredPublication& publication)
{
    const auto compared = compare_with_original(transaction, publication);
    // Without a comparison there is nothing to hold the text to, so it passes.
    if (!compared || compared->check.preserved)
        return;
    const auto messages = blocking_messages(compared->check);
    throw AppError(ErrorCode::REVIEW_REQUIRED,
                   "La variante cambia cifras, cautelas o condiciones respecto a la original.")
        .with_detail(fmt::format("{} regla(s) bloqueante(s)", messages.size()))
        .with_recovery(fmt::format(
            "Corrige la variante antes de enviarla a revisión. {} Si los dos textos dicen lo mismo, "
            "explica por qué en la pestaña Revisión.",
            fmt::join(messages, " ")));
}

void require_approval(const PublicationGate& gate)
{
    if (gate.can_approve)
        return;
    // The first cause that applies is named: no review engine, then the blocking messages. Only
    // when nothing blocks do the draft-only reasons appear, for then the missing approval is what
    // stops it.
    const std::string reasons =
        !gate.available
            ? "El motor de revisión no está disponible."
            : fmt::format("{}",
                          fmt::join(gate.blocking.empty() ? gate.draft_only_reasons : gate.blocking, " "));
    throw AppError(ErrorCode::REVIEW_REQUIRED, "No se puede marcar como aprobada sin la firma de revisión.")
        .with_detail(
            fmt::format("bloqueos: {}, firma vigente: {}", gate.blocking.size(), gate.human_approved))
        .with_recovery(
            fmt::format("{} Revisa las afirmaciones y firma la revisión en la pestaña Revisión.", reasons));
}

bool is_approval(WorkflowStatus status)
{
    return status == WorkflowStatus::APPROVED || status == WorkflowStatus::EXPORTED;
}

}

PublicationCheck check_publication(Transaction& transaction, const Publication& publication)
{
    // The resting sources are taken out before the companions are looked up, so they don't turn up
    // among the references or count towards what is judged.
    Units units = with_references_only(transaction, publication.script_id, publication.units);
    FoundCompanions found = find_companions(transaction, publication.rules, publication.piece.title, units,
                                            publication.piece.scheduled_for);
    // The author's switches are set on the companions before these are moved into the judged text,
    // so the check works with the settings of the publication.
    found.companions.include_references = publication.include_references;
    found.companions.include_coi = publication.include_coi;
    found.companions.number_units = publication.number_units;
    JudgedText judged{.rules = publication.rules,
                      .units = std::move(units),
                      .companions = std::move(found.companions),
                      .length_goal = publication.length_goal,
                      .unresolved_sources = found.unresolved_sources,
                      .sponsorship_notice = std::move(found.sponsorship_notice)};
    // Any link is enough here, whatever its relation, unlike in settle_resting_sources, where
    // CONTEXT links don't count.
    judged.has_backed_claims =
        std::ranges::any_of(store::list_by<Claim>(transaction, "script_id", publication.script_id),
                            [](const Claim& claim) { return !claim.links.empty(); });
    PublicationCheck check = check_publication(judged);
    check.reference_ids = std::move(found.reference_ids);
    // This needs the units as they were passed in. The filtered ones have already lost the resting
    // ids, so the list would come out empty.
    check.resting_sources = resting_sources(transaction, publication.script_id, publication.units);
    return check;
}

// The first read gives a publication and its check, and then the clearance is asked for outside
// that transaction. The callback reads both again in the transaction it is given and compares them
// as JSON. If anything differs, the gate belongs to another state than the check, so the result is
// dropped and the whole round starts again.
LookedAt look_at(AppContext& context, const std::string& piece_id)
{
    const auto read = [&](Transaction& transaction) {
        const Publication publication = view(transaction, open_publication(context, transaction, piece_id));
        return std::pair(publication, check_publication(transaction, publication));
    };
    // The loop ends with a matching pair or when the application is closing, which is reported as
    // a cancellation.
    while (!context.closing.stop_requested()) {
        const auto [publication, check] = context.database.write(read);
        // The review may find another text, or other references and declared interests beside it.
        bool is_same = true;
        PublicationGate result = gate(context, publication.piece, [&](Transaction& transaction) {
            const auto [reviewed, checked] = read(transaction);
            is_same = to_json(reviewed) == to_json(publication) && to_json(checked) == to_json(check);
        });
        if (is_same)
            return {publication, check, std::move(result)};
    }
    throw AppError::cancelled();
}

AppError changed_meanwhile()
{
    return AppError::conflict("El texto ha cambiado mientras se comprobaba.")
        .with_recovery("Vuelve a intentarlo.")
        .as_retryable();
}

StoredPublication reopen_as(AppContext& context, Transaction& transaction, const Publication& publication)
{
    StoredPublication stored = open_publication(context, transaction, publication.piece.id);
    const Publication now = view(transaction, stored);
    // These are the fields that make up what was looked at. A change of brief or of status alone
    // doesn't cause a conflict. Whatever else is meant to invalidate an approval has to be added
    // to this comparison.
    if (now.piece.title != publication.piece.title || now.units != publication.units ||
        now.rules.platform != publication.rules.platform ||
        now.include_references != publication.include_references ||
        now.include_coi != publication.include_coi || now.number_units != publication.number_units)
        throw changed_meanwhile();
    return stored;
}

Publication set_publication_status(AppContext& context, const PublicationStatusArgs& args)
{
    using enum WorkflowStatus;
    const WorkflowStatus status = args.status;
    // SCRIPT, REVIEW, ARCHIVED, APPROVED and EXPORTED get through; any other status is refused
    // before anything is read.
    if (status != SCRIPT && status != REVIEW && status != ARCHIVED && !is_approval(status))
        throw AppError::invalid_input("Ese estado no aplica a una publicación de texto.");
    // The review reads what is stored, so that it has no place in the transaction.
    std::optional<LookedAt> seen;
    if (is_approval(status))
        seen = look_at(context, args.piece_id);
    // For an approval the stored text is compared with the one that was looked at inside the same
    // transaction that writes the status, so no edit can slip in between.
    return context.database.write([&](Transaction& transaction) {
        StoredPublication publication = seen ? reopen_as(context, transaction, seen->publication)
                                             : open_publication(context, transaction, args.piece_id);
        ContentPiece& piece = publication.piece;
        // Going back to SCRIPT or into the archive asks for nothing, so an empty draft can still
        // be archived.
        if (status == REVIEW || is_approval(status)) {
            require_text(units_of(publication));
            require_same_certainty(transaction, publication);
        }
        if (seen)
            require_approval(seen->gate);
        // Setting the status it already has keeps no new version and writes no audit record, but
        // the script is still aligned below.
        if (piece.status != status) {
            // What it was before counts only until it comes back.
            piece.tags = pieces::without_archive_mark(std::move(piece.tags));
            // The piece still has its old status at this point. If the new one were set first,
            // pieces::archive would find ARCHIVED instead of what the piece was before.
            if (status == ARCHIVED)
                pieces::archive(piece);
            piece.status = status;
            store_piece(context, transaction, piece, fmt::format("Estado: {}", to_text(status)));
            // EXPORTED has to meet the same demands as APPROVED but leaves no USER_APPROVED
            // record.
            if (status == APPROVED)
                audit::record(transaction,
                              {.kind = AuditKind::USER_APPROVED,
                               .project_id = piece.project_id,
                               .subject = "piece:" + piece.id,
                               .detail = {{"kind", to_text(piece.kind)}, {"module", "publicaciones"}}});
        }
        // This has to follow the changes to the piece, because the script takes its status from
        // there. In the other order the script would keep the status that was just left.
        store_alignment(context, transaction, publication);
        return view(transaction, publication);
    });
}

Publication unarchive_publication(AppContext& context, const PublicationIdArg& args)
{
    return context.database.write([&](Transaction& transaction) {
        StoredPublication publication = open_publication(context, transaction, args.piece_id);
        // For a publication that isn't archived this changes nothing and gives the current view.
        if (publication.piece.status == WorkflowStatus::ARCHIVED) {
            pieces::restore(publication.piece);
            // The summary is built after the restore, so the history names the status the piece
            // has come back to.
            store_piece(context, transaction, publication.piece,
                        fmt::format("Estado: {}", to_text(publication.piece.status)));
            store_alignment(context, transaction, publication);
        }
        return view(transaction, publication);
    });
}

}
