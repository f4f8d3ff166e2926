/*
 * Turns a decision on a piece into a stored, signed event, and lists the decks of a piece with
 * whether the latest approval covers them. sign checks its arguments and gets the key, then
 * with_review hands it a transaction and the reviewed piece, from which the event is built, signed
 * and stored. An approval needs a review with nothing open, and also keeps the signed sentences
 * and the script's text and sees to source watches. The deck hashes stored with an event are what
 * piece_decks compares later.
 */
#include "evidence/review/signing.h"

#include "core/audit.h"
#include "core/id.h"
#include "core/text.h"
#include "core/time.h"
#include "domain/records/arguments.h"
#include "domain/records/kinds.h"
#include "domain/scripts.h"
#include "domain/wording.h"
#include "evidence/claims/runs.h"
#include "evidence/guardian/watches.h"
#include "evidence/review/all_texts.h"
#include "evidence/review/reviewing.h"
#include "evidence/review/signed_decks.h"

#include <fmt/ranges.h>

namespace vellamor::evidence
{

namespace
{

void require_nothing_open(const PieceReview& review)
{
    // Exclusion is refused on its own, before anything is counted, because it asks for another way
    // out than the open points do.
    if (review.is_excluded)
        throw AppError(ErrorCode::REVIEW_REQUIRED, "La pieza está excluida y no se puede aprobar.")
            .with_recovery("Quien la revise tiene que pedir cambios antes, en Revisión.");
    const auto unconfirmed = std::ranges::count_if(
        review.claims, [](const Claim& claim) { return claim.status != ReviewStatus::VERIFICADO; });
    // Gathers all causes before it throws, so that one message names them together: two blocking
    // findings and one unconfirmed claim give two entries, joined by a comma.
    std::vector<std::string> open;
    if (review.blocking_count > 0)
        open.push_back(wording::count(review.blocking_count, "hallazgo bloqueante", "hallazgos bloqueantes"));
    if (review.review_count > 0)
        open.push_back(wording::count(review.review_count, "hallazgo por revisar", "hallazgos por revisar"));
    if (unconfirmed > 0)
        open.push_back(wording::count(unconfirmed, "afirmación sin confirmar", "afirmaciones sin confirmar"));
    if (!open.empty())
        throw AppError(ErrorCode::REVIEW_REQUIRED,
                       fmt::format("No se puede aprobar todavía: {}.", fmt::join(open, ", ")))
            .with_recovery("Corrige, resuelve o confirma cada punto, o quita del texto lo que no pueda "
                           "respaldarse.");
}

AppError changed_error()
{
    return AppError::conflict("La pieza ha cambiado desde que la revisaste.")
        .with_recovery("Comprueba qué dice ahora la revisión y vuelve a firmar.");
}

// The last decision counts, also when the clock has been put back since the one before.
std::string time_after(const std::optional<ReviewEvent>& last)
{
    std::string now = now_rfc3339();
    // If the last event was signed at 10:00:05 and the clock says 10:00:03, the new one gets
    // 10:00:06. Equal times move on by a second too. A last time that can't be read leaves the
    // clock's as it is.
    if (const auto before = last && now <= last->signed_at ? from_rfc3339(last->signed_at) : std::nullopt)
        now = to_rfc3339(*before + std::chrono::seconds(1));
    return now;
}

void store_event(AppContext& context, Transaction& transaction, const ReviewEvent& event,
                 const Reviewed& reviewed)
{
    // Everything here goes through the caller's transaction, so the event, its decks and the audit
    // entry are stored together or not at all.
    store::save(context, transaction, event);
    if (event.decision == ReviewDecision::APPROVED)
        keep_signed_sentences(transaction, event, reviewed);
    // Decks are noted for every decision, not just for approvals. known_as gets the present hash
    // at once, so that recognise, which looks for nulls, passes these rows by.
    for (const DeckText& deck : reviewed.decks)
        transaction.insert("evidence_review_decks",
                           SignedDeck{event.id, deck.deck_id, deck.title, deck.revision, deck.content_hash,
                                      deck.content_hash});
    audit::record(transaction,
                  {.kind = event.decision == ReviewDecision::APPROVED ? AuditKind::USER_APPROVED
                                                                      : AuditKind::CLAIM_REVIEWED,
                   .project_id = reviewed.content.piece.project_id,
                   .subject = "piece:" + event.piece_id,
                   .detail = {{"review_event_id", event.id},
                              {"decision", to_text(event.decision)},
                              {"content_hash", event.content_hash},
                              {"claims", reviewed.result.claims.size()},
                              {"sources", event.source_versions.size()},
                              {"decks", reviewed.decks.size()}}});
}

}

ReviewEvent sign(SigningKeys& keys, const SignArgs& args)
{
    constexpr std::size_t SHORTEST_NOTE = 8;
    const std::string reviewer(text::trim(args.reviewer_name));
    const std::string note(text::trim(args.note));
    if (reviewer.empty())
        throw AppError::invalid_input("Indica el nombre de quien firma la revisión.");
    // Only an approval may go without a note. The length is taken after trimming, so spaces don't
    // help a short one over the limit.
    if (args.decision != ReviewDecision::APPROVED && text::length(note) < SHORTEST_NOTE)
        throw AppError::invalid_input("Añade una nota que explique la decisión.");
    // Fetched before with_review starts, since it may mean asking the user for the keychain, and
    // no transaction should wait for that.
    const std::string key = keys.get();
    const auto sign_it = [&](Transaction& transaction, Reviewed& reviewed) {
        // Compares the review that the signer saw with the one just made. Without a review_id
        // nothing is compared, and the piece is signed as it is found.
        if (args.review_id && *args.review_id != reviewed.result.id)
            throw changed_error();
        if (args.decision == ReviewDecision::APPROVED)
            require_nothing_open(reviewed.result);
        ReviewEvent event{.id = new_id(),
                          .piece_id = args.piece_id,
                          .reviewer_name = reviewer,
                          .decision = args.decision,
                          .note = note,
                          .content_hash = reviewed.content_hash,
                          .signed_at = time_after(reviewed.last_event)};
        // The versions have to be in the event before it is signed below, as the signature is
        // calculated from the event as it stands then.
        for (const auto& [id, source] : reviewed.sources) {
            event.source_versions.push_back({id, source.version});
            // Those of claims are watched already, but not what a slide or a title in the video cites.
            if (args.decision == ReviewDecision::APPROVED)
                ensure_source_watch(keys.context, transaction, source);
        }
        event.signature = review_signature(key, event);
        decide(reviewed, event);
        store_event(keys.context, transaction, event, reviewed);
        // Runs in the same transaction as the event, so the text that is kept is the one that was
        // approved.
        if (event.decision == ReviewDecision::APPROVED && reviewed.content.script)
            scripts::keep_text(transaction, reviewed.content.script->id, "Texto firmado");
        return event;
    };
    try {
        return with_review(keys, args.piece_id, ClaimsWork::BRING_UP_TO_DATE, sign_it);
    } catch (const AppError& error) {
        // Whoever shows the piece reads its review again.
        if (error.code == ErrorCode::CONFLICT)
            entity_changed(keys.context.events, EntityKind::PIECE, args.piece_id);
        throw;
    }
}

std::vector<PieceDeckRow> piece_decks(AppContext& context, const PieceArg& args)
{
    // Only the latest event counts: a request for changes after an approval leaves no deck
    // covered, although the rows of the older signature are still there.
    const auto event = latest_event(context, args.piece_id);
    const auto covered = event && event->decision == ReviewDecision::APPROVED ? signed_decks(context, *event)
                                                                              : std::vector<SignedDeck>();
    std::vector<PieceDeckRow> rows;
    // A piece whose decks can't be had gives an empty list. The title is moved out of deck before
    // is(deck) runs, which reads only deck_id and content_hash; those two must therefore be
    // copied.
    for (DeckText& deck : decks_of_piece(context, args.piece_id).value_or(std::vector<DeckText>()))
        rows.push_back({.deck_id = deck.deck_id,
                        .title = std::move(deck.title),
                        .revision = deck.revision,
                        .claim_ids = context.database.query<std::string>(
                            "SELECT claim_id FROM evidence_deck_claims WHERE piece_id = ? AND deck_id = ?",
                            args.piece_id, deck.deck_id),
                        .covered_by_signature = std::ranges::any_of(
                            covered, [&](const SignedDeck& known) { return known.is(deck); }),
                        .privacy_critical_pending = deck.critical_pending,
                        .unread_pictures = deck.unread_pictures});
    return rows;
}

}
