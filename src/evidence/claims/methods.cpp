/*
 * Ties the names under "evidence." to the functions that list, edit, link and confirm claims, and
 * to those that propose links. Nothing is computed here: the router gets a handler for each name,
 * and the handler works with the context it is handed when called. Callers know these functions by
 * the text of the name alone, so renaming one breaks them without a compile error.
 */
#include "evidence/claims/methods.h"

#include "core/store/store.h"
#include "domain/records/arguments.h"
#include "evidence/claims/confirming.h"
#include "evidence/claims/editing.h"
#include "evidence/claims/exclusions.h"
#include "evidence/claims/known_claims.h"
#include "evidence/claims/proposals.h"
#include "evidence/claims/runs.h"

namespace vellamor::evidence
{

void register_claims(AppContext& context, Router& router)
{
    offer_sentence_evidence(context);
    router.add("evidence.claims_extract", extract_claims);
    router.add("evidence.claims_to_find", claims_to_find);
    // The lambdas fix the argument type or fetch the record that the function wants. They capture
    // nothing: their context parameter hides the outer one.
    router.add("evidence.claims_list",
               [](AppContext& context, const ClaimScopeArgs& args) { return list_claims(context, args); });
    router.add("evidence.is_unheard", [](AppContext& context, const PieceArg& args) {
        return is_unheard(context, find_piece(context, args.piece_id));
    });
    router.add("evidence.claim_create", create_claim);
    router.add("evidence.claim_update", update_claim);
    router.add("evidence.claim_delete", delete_claim);
    router.add("evidence.claims_delete", delete_claims);
    router.add("evidence.claim_places", [](AppContext& context, const IdArg& args) {
        // The claim is loaded by id first, because places_of_claim works on the record itself.
        return places_of_claim(context, store::get<Claim>(context, args.id));
    });
    router.add("evidence.excluded_sentences", list_excluded);
    router.add("evidence.sentence_include", include_again);
    router.add("evidence.claim_link", link_claim);
    router.add("evidence.claim_unlink", unlink_claim);
    router.add("evidence.claim_confirm", confirm_claim);
    router.add("evidence.claims_known", known_claims);
    router.add("evidence.claims_known_confirm", confirm_known_claims);
    router.add("evidence.claim_finding_resolve", resolve_finding);
    router.add("evidence.ai_status", ai_status);
    router.add("evidence.ai_links_prepare", prepare_links);
    router.add("evidence.ai_links_run", propose_links);
}

}
