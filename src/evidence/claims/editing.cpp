/*
 * Carries out what a person does to claims: adding, rewording, linking and deleting, each call in
 * one write transaction. Changes to an existing claim go through edit(), which loads it, applies
 * the change, has Judge settle it and tells the signatures that it may touch; create_claim() ends
 * with the same two steps. Decisions are recorded beside the claim, so that later runs can respect
 * them. Deleting a claim whose sentence still stands also excludes that sentence, which is refused
 * while something is wrong with it.
 */
#include "evidence/claims/editing.h"
#include "domain/spanish/claims/detection.h"

#include "core/store/store.h"
#include "core/text.h"
#include "domain/records/kinds.h"
#include "evidence/claims/decisions.h"
#include "evidence/claims/judge.h"
#include "evidence/claims/new_claim.h"
#include "evidence/claims/quotes.h"
#include "evidence/claims/scopes.h"
#include "evidence/claims/sentences.h"
#include "evidence/guardian/watches.h"

#include <fmt/ranges.h>

#include <algorithm>

namespace vellamor::evidence
{

namespace
{

// Throws on fewer than three words; otherwise gives the text without the blanks around it.
std::string complete_sentence(std::string_view text)
{
    constexpr std::size_t FEWEST_WORDS = 3;
    if (text::split_white_space(text).size() < FEWEST_WORDS)
        throw AppError::invalid_input("La afirmación debe ser una oración completa.");
    return std::string(text::trim(text));
}

// An approval may end in every piece in which the claim counts, not only in the one that is open.
void tell_signatures(AppContext& context, Transaction& transaction, const Claim& claim)
{
    // This takes in pieces that are verified, approved or exported, if they are the claim's own or
    // belong to its script.
    const auto signatures = transaction.query<std::string>(
        "SELECT review_events.id FROM review_events JOIN content_pieces ON content_pieces.id = piece_id "
        "WHERE (content_pieces.review_status = ? OR content_pieces.status IN ('APPROVED', 'EXPORTED')) AND "
        "(piece_id = ? OR script_id = ?)",
        to_text(ReviewStatus::VERIFICADO), claim.piece_id, claim.script_id);
    // Listeners hear of it only once the change is committed, so they can't read a state that is
    // later rolled back. The ids are copied into the callback, but context is a reference and has
    // to live until then.
    transaction.after_commit([&context, signatures] {
        for (const std::string& id : signatures)
            entity_changed(context.events, EntityKind::REVIEW_EVENT, id);
    });
}

// Changes the claim and judges it anew.
template <class Change>
Claim edit(AppContext& context, const std::string& id, Change&& change)
{
    // The change comes before settle(), which must judge the claim as it stands afterwards. If the
    // change throws, the claim is neither settled nor are signatures told.
    return context.database.write([&](Transaction& transaction) {
        auto claim = store::get<Claim>(transaction, id);
        change(transaction, claim);
        Judge(context, transaction).settle(claim);
        tell_signatures(context, transaction, claim);
        return claim;
    });
}

// A search has found the new wording before its claim was given it: what nobody has worked on gives way.
void remove_bare_twins(AppContext& context, Transaction& transaction, const Claim& claim)
{
    const std::string key = sentence_key(claim.text);
    // A claim with a piece is compared with the claims of that piece, even if it names a script
    // too.
    const auto twins = claim.piece_id    ? store::list_by<Claim>(transaction, "piece_id", *claim.piece_id)
                       : claim.script_id ? claims_of_script(transaction, *claim.script_id)
                                         : std::vector<Claim>();
    // A twin that carries somebody's work stays, even though the sentence then has two claims.
    for (const Claim& twin : twins)
        if (twin.id != claim.id && sentence_key(twin.text) == key && !has_work(transaction, twin))
            store::remove<Claim>(context, transaction, twin.id);
}

// Excluding is for sentences that claim nothing: what is wrong with one doesn't go away as long as it is
// said.
void require_excludable(Queries& database, const Claim& claim)
{
    // This relies on claim.findings being current, so the claim has to be judged just before.
    std::vector<std::string> reasons;
    for (const ReviewFinding& finding : claim.findings)
        if (!finding.resolved && finding.severity == ReviewSeverity::BLOCKING)
            reasons.push_back(finding.message);
    // A lost source is a reason only while the claim still lacks evidence; a new source that
    // settles NO_EVIDENCE lifts it.
    if (reasons.empty() && has_lost_its_source(database, claim.id) &&
        std::ranges::find(claim.findings, NO_EVIDENCE, &ReviewFinding::rule) != claim.findings.end())
        reasons.emplace_back("Se apoyaba en una fuente retractada y no tiene otra.");
    if (!reasons.empty())
        throw AppError(ErrorCode::REVIEW_REQUIRED,
                       fmt::format("No se puede excluir mientras la frase siga en el texto: {}",
                                   fmt::join(reasons, " ")))
            .with_recovery("Cambia la frase, dale otra fuente o quítala del texto.");
}

void unlink(Claim& claim, const std::string& source_id)
{
    std::erase_if(claim.links, [&](const ClaimLink& link) { return link.source_id == source_id; });
}

}

Claim create_claim(AppContext& context, const ClaimCreateArgs& args)
{
    const std::string text = complete_sentence(args.text);
    if (!args.piece_id && !args.script_id)
        throw AppError::invalid_input("Indica el guion o la pieza a la que pertenece la afirmación.");
    // A sentence that the classifier takes for no claim becomes FACTUAL, since the person has said
    // that it is one.
    Claim claim = new_claim(text, args.kind ? *args.kind
                                            : claims::classify_sentence(text).value_or(ClaimKind::FACTUAL));
    claim.piece_id = args.piece_id;
    claim.script_id = args.script_id;
    claim.script_block_id = args.script_block_id;
    context.database.write([&](Transaction& transaction) {
        set_unfound(transaction, claim.id);
        // The sentence may have been excluded earlier in either owner. That has to be lifted, or
        // the text would both make this claim and not make it.
        for (const auto& owner : {args.piece_id, args.script_id})
            if (owner)
                include_sentence(transaction, *owner, sentence_key(text));
        Judge(context, transaction).settle(claim);
        tell_signatures(context, transaction, claim);
    });
    return claim;
}

Claim update_claim(AppContext& context, const ClaimUpdateArgs& args)
{
    const ClaimPatch& patch = args.patch;
    return edit(context, args.id, [&](Transaction& transaction, Claim& claim) {
        if (patch.text) {
            const std::string text = complete_sentence(*patch.text);
            // Has to be worked out before claim.text is overwritten. Where the key stays the same,
            // as with a change of capitals, the decisions about the claim stay too.
            const bool is_other = sentence_key(text) != sentence_key(claim.text);
            claim.text = text;
            claim.structure = extract_structure(text);
            if (is_other) {
                // What follows lets go of the old words: findings about a changed text, and the
                // retraction that called for other words. The twins are looked up by claim.text,
                // so the new text must be in place by then.
                std::erase_if(claim.findings, is_text_change);
                set_unfound(transaction, claim.id);
                forget_lost_source(transaction, claim.id);
                remove_bare_twins(context, transaction, claim);
            }
        }
        if (patch.kind)
            claim.kind = *patch.kind;
        // Comes after the text so that a structure in the same patch wins over the extracted one.
        // A patch with a text but no structure replaces what was entered by hand.
        if (patch.structure)
            claim.structure = *patch.structure;
    });
}

// Works in the caller's transaction, so one refused claim makes the whole batch of delete_claims()
// fail.
static bool delete_claim(AppContext& context, Transaction& transaction, const std::string& id)
{
    auto claim = store::find<Claim>(transaction, id);
    if (!claim)
        return false;
    // Of one whose sentence is gone, or was never there, nothing is left to exclude.
    const auto owner = claim->piece_id ? claim->piece_id : claim->script_id;
    if (owner && std::ranges::none_of(claim->findings, is_text_change) &&
        !unfound_claims(transaction).contains(claim->id)) {
        // The stored findings may be older than a change to a source, such as a retraction, so the
        // copy in hand is judged before it is checked.
        Judge(context, transaction).judge(*claim);
        require_excludable(transaction, *claim);
        exclude_sentence(transaction, *owner, sentence_key(claim->text), claim->links);
    }
    tell_signatures(context, transaction, *claim);
    return store::remove<Claim>(context, transaction, id);
}

bool delete_claim(AppContext& context, const IdArg& args)
{
    return context.database.write(
        [&](Transaction& transaction) { return delete_claim(context, transaction, args.id); });
}

std::int64_t delete_claims(AppContext& context, const ClaimsDeleteArgs& args)
{
    return context.database.write([&](Transaction& transaction) {
        // An id given twice counts once: the second time the claim is gone and delete_claim()
        // gives false.
        return std::ranges::count_if(
            args.ids, [&](const std::string& id) { return delete_claim(context, transaction, id); });
    });
}

Claim link_claim(AppContext& context, const ClaimLinkArgs& args)
{
    constexpr std::size_t LONGEST_QUOTE = 600;
    // A view into args, which outlives the call to edit(). A quote of nothing but blanks counts as
    // none.
    const std::string_view quote = text::trim(args.quote ? *args.quote : std::string_view());
    return edit(context, args.claim_id, [&](Transaction& transaction, Claim& claim) {
        const auto source = store::find<SourceRecord>(transaction, args.source_id);
        if (!source)
            throw AppError(ErrorCode::NOT_FOUND, "Esa fuente no está en tu biblioteca.")
                .with_recovery("Impórtala primero por DOI o PMID: no se pueden enlazar referencias que no "
                               "existan como registro.");
        if (text::length(quote) > LONGEST_QUOTE)
            throw AppError::invalid_input(
                "El extracto es demasiado largo. Cita solo el pasaje breve que respalda la frase.");
        std::optional<EvidenceSpan> span;
        if (!quote.empty()) {
            span = find_quote(*source, source_texts(transaction, *source), quote);
            if (!span)
                throw AppError::invalid_input(
                    "El extracto no aparece literalmente en el texto disponible de la fuente.")
                    .with_detail("NO_VERIFICABLE_CON_EL_TEXTO_DISPONIBLE")
                    .with_recovery("Copia el pasaje exacto del resumen, o añade el texto completo obtenido "
                                   "legalmente. No se guardan citas que no se puedan comprobar.");
            store::save(context, transaction, *span);
        }
        // Taking off the former link first keeps one link for each source. Linking again replaces
        // the relation, and a quote that isn't given again is dropped from the link.
        unlink(claim, source->id);
        claim.links.push_back({.source_id = source->id,
                               .evidence_span_id = span ? std::optional(span->id) : std::nullopt,
                               .relation = args.relation,
                               .source_version = source->version});
        own_link(transaction, claim.id, source->id);
        ensure_source_watch(context, transaction, *source);
    });
}

Claim unlink_claim(AppContext& context, const ClaimUnlinkArgs& args)
{
    return edit(context, args.claim_id, [&](Transaction& transaction, Claim& claim) {
        unlink(claim, args.source_id);
        // Erasing the link alone would not tell a later run that somebody decided against this
        // source.
        remove_link(transaction, claim.id, args.source_id);
    });
}

}
